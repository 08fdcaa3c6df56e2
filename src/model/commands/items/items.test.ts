/*
 * Runs item commands through applyCommand on small campaigns and checks the resulting table, the
 * last journal event or the refusal. The groups cover attunement and its limit, the counting down
 * of charges and lots, and what may be told of an unidentified item. A last set of cases starts
 * from campaigns that already hold invalid items and shows that even an unrelated command is
 * refused there. Each result is a table of its own, so several commands can be tried from the same
 * start or chained one after another.
 */
import { describe, expect, test } from 'vitest'
import { mendedGoods } from '../../checks/mended-goods.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { Holding } from '../../records/items/holding.ts'
import { characterSheetView } from '../../rules/characters/character-sheet-view.ts'
import { unidentifiedIndex } from '../../rules/items/identity-index.ts'
import { campaign, dm, holding, player, purse, shop } from '../../testing/campaign.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'

/**
 * The fields come last, so a test can override the id or anything else of the standard ring.
 */
const ring = (fields: Partial<Holding> = {}) =>
  holding({ id: 'ring', name: 'Ring', requiresAttunement: 'Requires attunement', ...fields })
const worn = (id: string) => ring({ id, attuned: true })
const lastEvent = (table: { journal: { events: readonly { summary: string }[] } }) =>
  table.journal.events.at(-1)?.summary

describe('attunement', () => {
  // Ana wears three rings, which is the usual limit, and carries a fourth that isn't attuned. That
  // makes the next attunement the first one past the limit.
  const full = campaign({
    holdings: [worn('a'), worn('b'), worn('c'), ring()],
    purses: [purse(), purse({ id: 'ben' })],
  })
  const attune = {
    id: 'c',
    kind: 'item-attune',
    holdingId: 'ring',
    attuned: true,
    expect: { purseId: 'ana', attuned: false },
  } satisfies CommandInput

  // The same command is tried three ways: a player without the override is told of the limit, a
  // player with it is refused for not being the DM, and the DM with it gets 4 of 3.
  test('stops at the limit, past which only the DM goes', () => {
    expect(() => applyCommand(full, player('ana'), attune)).toThrow(
      'already attuned to 3 of 3 items. End an attunement first, or ask the DM',
    )
    expect(() => applyCommand(full, player('ana'), { ...attune, override: true })).toThrow(
      'Only the DM can attune past the limit.',
    )
    expect(lastEvent(applyCommand(full, dm, { ...attune, override: true }))).toBe(
      'Attuned Ana to Ring: attuned 4/3 (DM override past the limit of 3)',
    )
  })

  // Lowering the limit to 1 leaves all three rings attuned. Setting it back to 3 removes the field
  // from the purse instead of storing 3, and a limit of null then counts as 3 too, so asking for
  // it changes nothing and is refused.
  test('a lower limit ends nothing, and the usual one is never stored', () => {
    const limit = { id: 'c', kind: 'attunement-limit', purseId: 'ana', limit: 1, expect: null } satisfies CommandInput
    const lowered = applyCommand(full, dm, limit)
    expect(lastEvent(lowered)).toBe('Attunement limit for Ana: 3 → 1 (attuned to 3; nothing ends automatically)')
    expect(lowered.holdings).toEqual(full.holdings)
    const reset = applyCommand(lowered, dm, { ...limit, id: 'd', limit: 3, expect: 1 })
    expect(reset.purses[0]).not.toHaveProperty('attunementLimit')
    expect(() => applyCommand(reset, dm, { ...limit, limit: null })).toThrow("Ana's attunement limit is already 3.")
  })

  // No attunement command is sent here. Giving ring a to Ben must end its attunement by itself,
  // leaving b and c, and the journal must say so with the new count, 2 of 3.
  test('ends when the item goes, whatever took it', () => {
    const given = applyCommand(full, dm, {
      id: 'g',
      kind: 'give',
      fromId: 'ana',
      toId: 'ben',
      copper: 0,
      holdingId: 'a',
      quantity: 1,
    })
    expect(given.holdings.filter((item) => item.attuned).map((item) => item.id)).toEqual(['b', 'c'])
    expect(lastEvent(given)).toBe('Attunement ended: Ring (Ana) left the character; attuned 2/3')
  })
})

describe('charges', () => {
  // Without uses the wand is an ordinary lot that counts no charges, which is how the tests below
  // also stand in for arrows.
  const wand = (uses: Holding['uses'], quantity = 1) =>
    campaign({ holdings: [holding({ id: 'wand', name: 'Wand', quantity, uses })] })
  const use = (current: number, quantity = 1) =>
    ({
      id: 'u',
      kind: 'item-use',
      holdingId: 'wand',
      expect: { current, quantity },
    }) satisfies CommandInput

  // Each row gives a name, the uses, the quantity, what must be left of the holding and a part of
  // the event's text. Where undefined stands for what is left, the holding must be gone.
  test.each([
    [
      'one of several',
      { current: 3, max: 5, whenEmpty: 'keep' } as const,
      1,
      { quantity: 1, uses: { current: 2 } },
      '2 of 5 uses left',
    ],
    [
      'the last one that stays',
      { current: 1, max: 5, whenEmpty: 'keep' } as const,
      1,
      { uses: { current: 0 } },
      'kept until recharged',
    ],
    [
      'the last one of a lot',
      { current: 1, max: 5, whenEmpty: 'remove' } as const,
      3,
      { quantity: 2, uses: { current: 5 } },
      'removed; 2 left, the next at 5 of 5 uses',
    ],
    [
      'the last one of all',
      { current: 1, max: 5, whenEmpty: 'remove' } as const,
      1,
      undefined,
      'removed from the inventory',
    ],
    ['one of many that count no charges', undefined, 5, { quantity: 4, uses: undefined }, 'removed; 4 left'],
    ['the last one that counts no charges', undefined, 1, undefined, 'removed from the inventory'],
  ])('using %s', (_, uses, quantity, left, told) => {
    // An item that stores no charges is sent with an expected count of 1, as if each piece were a
    // single use.
    const after = applyCommand(wand(uses, quantity), player('ana'), use(uses?.current ?? 1, quantity))
    if (left) expect(after.holdings[0]).toMatchObject(left)
    else expect(after.holdings).toEqual([])
    expect(lastEvent(after)).toContain(told)
  })

  // Of 20 pieces 7 leave 13, of 7 none remain and the holding goes, and of 6 the command is
  // refused whole. The wand with a maximum of 1 shows that storing charges at all is what forbids
  // several at once, not how many there are.
  test('a fight’s arrows go at once, never more than there are, and charges one by one', () => {
    const seven = { ...use(1, 20), units: 7 }
    const after = applyCommand(wand(undefined, 20), player('ana'), seven)
    expect(after.holdings[0]?.quantity).toBe(13)
    expect(lastEvent(after)).toContain('Used up 7 Wand (Ana): removed; 13 left')
    expect(applyCommand(wand(undefined, 7), player('ana'), seven).holdings).toEqual([])
    expect(() => applyCommand(wand(undefined, 6), player('ana'), seven)).toThrow('Only 6 left of Wand.')
    const charged = wand({ current: 1, max: 1, whenEmpty: 'remove' }, 20)
    expect(() => applyCommand(charged, player('ana'), seven)).toThrow('one at a time')
  })

  test('two who share a wand use it at the same moment, as long as it has uses left', () => {
    const shared = wand({ current: 2, max: 5, whenEmpty: 'keep' })
    // The second seat has Ana's rights under another id, so the two uses come from different
    // people who hold the same purse.
    const [ana, ben] = [player('ana'), { ...player('ana'), id: 'ben-seat' }]
    // Both commands expect 2 charges although the second finds only 1. It must still pass, giving
    // 2, 1 and 0; only the third use has nothing left to take.
    const both = applyCommand(applyCommand(shared, ana, use(2)), ben, use(2))
    expect(both.holdings[0]?.uses?.current).toBe(0)
    expect(() => applyCommand(both, ben, use(2))).toThrow('Wand has no uses left.')
  })

  // Since the wand is kept when empty, a use at 0 is refused and doesn't remove it. The recharge
  // then fails for a player, fails at 6 of 5 for the DM, and succeeds at exactly 5.
  test('an empty wand waits for the DM', () => {
    const empty = wand({ current: 0, max: 5, whenEmpty: 'keep' })
    expect(() => applyCommand(empty, player('ana'), use(0))).toThrow('Wand has no uses left. The DM can recharge it.')
    const recharge = {
      id: 'r',
      kind: 'item-recharge',
      holdingId: 'wand',
      expect: { current: 0, quantity: 1 },
      current: 5,
    } satisfies CommandInput
    expect(() => applyCommand(empty, player('ana'), recharge)).toThrow('Only the DM')
    expect(() => applyCommand(empty, dm, { ...recharge, current: 6 })).toThrow('Choose 0 to 5 uses.')
    expect(applyCommand(empty, dm, recharge).holdings[0]?.uses?.current).toBe(5)
  })
})

describe('an item nobody knows', () => {
  // The true name and price differ from the covering ones, so a leak can be found in the text by
  // looking for Fear or 90000.
  const wand = holding({
    id: 'wand',
    name: 'Wand of Fear',
    unitCopper: 90_000,
    quantity: 2,
    unidentified: { name: 'A stick', value: 10 },
  })

  test('stays covered in what is written of it, by parts and after it is gone', () => {
    const start = campaign({ holdings: [wand], purses: [purse(), purse({ id: 'ben' })], shops: [shop()] })
    const parted = applyCommand(start, dm, {
      id: 'g',
      kind: 'give',
      fromId: 'ana',
      toId: 'ben',
      copper: 0,
      holdingId: 'wand',
      quantity: 1,
    })
    // The part that Ben got is a new holding. Its cover keeps the old id, so that records written
    // about the wand before it was parted can still be covered.
    expect(parted.holdings.find((item) => item.purseId === 'ben')?.unidentified?.ids).toEqual(['wand'])
    const sold = applyCommand(parted, player('ana'), {
      id: 's',
      kind: 'sell',
      holdingId: 'wand',
      shopId: 'shop',
      quantity: 1,
    })
    // Selling Ana's last piece removes the holding and its cover with it. An event for the DM
    // alone must carry on what is needed to keep older records covered: the id, the true price and
    // the told value.
    expect(sold.journal.events.at(-1)).toMatchObject({
      dmOnly: true,
      identityEnded: { holdingIds: ['wand'], unitCopper: 90_000, value: 10 },
    })
    // Gathers what isn't reserved for the DM and searches it as one text, so a leak in any field
    // of these records is caught.
    const told = [sold.ledger, sold.notes, sold.journal.events.filter((event) => !event.dmOnly)]
    expect(JSON.stringify(told)).not.toMatch(/Fear|90000/)
  })

  // The holding starts at quantity 0 and the command only changes the sheet's temporary hit
  // points, yet afterwards the holding is gone. The index must answer 10, the covering value, both
  // while the spent holding is still there and after it has left.
  test('stays covered when it was used up long ago and goes with the next change of the sheet', () => {
    const spent = { ...wand, quantity: 0 }
    const start = mendedGoods(campaign({ holdings: [spent], purses: [purse()] }))
    const before = characterSheetView(purse(), [], undefined)
    const sheet = { ...before, tempHp: 3 }
    const after = applyCommand(start, player('ana'), { id: 'c', kind: 'character', purseId: 'ana', before, sheet })
    expect(after.holdings).toEqual([])
    for (const table of [start, after]) expect(unidentifiedIndex(table).get('wand')?.shown.unitCopper).toBe(10)
  })
})

// The command is a plain message that touches no holding, so the refusal can only come from the
// state of the campaign itself.
test.each([
  [
    'charges past the maximum',
    { uses: { current: 6, max: 5, whenEmpty: 'keep' } as const },
    'Rope: Uses must be whole numbers',
  ],
  ['a blank attunement', { requiresAttunement: ' ' }, 'Rope: Attunement text must be 1 to 200 characters.'],
  ['a deed of somebody else', { kind: 'property' as const, deed: { ownerId: 'ben' } }, 'The holdings contain invalid'],
  ['an unknown service', { service: true, unidentified: { name: 'Odd' } }, 'Only an item can be unidentified.'],
])('a campaign with %s refuses every command', (_, fields, sentence) => {
  const table = campaign({ holdings: [holding(fields as Partial<Holding>)] })
  expect(() => applyCommand(table, dm, { id: 'm', kind: 'message', to: 'party', purseId: '', text: 'Hi' })).toThrow(
    sentence,
  )
})
