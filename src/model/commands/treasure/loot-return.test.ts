/*
 * Checks how a character's items and coins go back to a party fund or its treasure pool. The tests
 * build a small campaign with left, make a command for it with returning, apply it, and then read
 * holdings, coins, claims and messages. They cover what is moved, what the party may read about
 * it, how a stale review is noticed, and which requests are refused. The listing of returnable
 * goods and the moving of coins are also tested directly, without a command.
 */
import { describe, expect, test } from 'vitest'
import { seenHash } from '../../base/as-seen.ts'
import type { Coins } from '../../base/money/coins.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { allDistinct } from '../../records/fields.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { LootClaims } from '../../records/treasure/loot-claims.ts'
import type { CharacterPosition } from '../../records/party/character-position.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import {
  lootReturnFingerprint,
  returnableItems,
  returnableSummary,
  returnTerms,
} from '../../rules/treasure/loot-return.ts'
import { moveReturnedCoins } from '../../rules/treasure/move-returned-coins.ts'
import { campaign, dm, holding, money, player, position, purse } from '../../testing/campaign.ts'
import { playerView } from '../../view/player-view.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'

const uses = { current: 1, max: 3, whenEmpty: 'keep' } as const
/**
 * Five at 50 copper, of which the one in use has 1 of 3 charges left; the charge test below
 * depends on both numbers.
 */
const potions = holding({ id: 'potion', name: 'Potion', quantity: 5, unitCopper: 50, uses })
/**
 * Its true name and value must stay out of what players read, where it is an Old ring. It is
 * attuned and equipped so that a test can see both marks end with the return.
 */
const ring = holding({
  id: 'ring',
  name: 'Ring of Doom',
  unitCopper: 90_000,
  requiresAttunement: 'Requires attunement',
  attuned: true,
  equipped: true,
  unidentified: { name: 'Old ring', requiresAttunement: 'Requires attunement' },
})
/**
 * It lies in the fund's pool from the start, so that Ana can have an open claim on something she
 * doesn't hold.
 */
const orb = holding({ id: 'orb', name: 'Orb', purseId: 'fund', pool: { at: 1, source: 'dm' } })
const claim = { holdingId: 'orb', purseId: 'ana', choice: 'need', at: 1, by: 'dm', commandId: 'k' } as const

/**
 * What a test changes in the usual campaign. A given part replaces its default whole: { placed: {}
 * } drops inParty: false, which puts Ana back with the party, and goods replaces both the potions
 * and the ring.
 */
interface Left {
  placed?: Partial<CharacterPosition>
  ana?: Partial<Purse> & { copper?: number }
  goods?: Holding[]
  claims?: LootClaims['claims']
}

/** Ana has left the party, with her things. */
const left = ({ placed = { inParty: false }, ana = {}, goods = [potions, ring], claims = [] }: Left = {}) =>
  campaign({
    purses: [purse({ id: 'fund', name: 'Fund', kind: 'party', copper: 0 }), purse(ana), purse({ id: 'ben' })],
    holdings: [...goods, orb],
    journal: {
      world: { ...emptyWorld(), characterPositions: [position({ sheetVisible: false, ...placed })] },
      lootClaims: { claims },
    },
  })

/**
 * The expected fingerprint is taken from the table given here. A test of a stale review gives this
 * one table and applies the command to another.
 */
const returning = (table: CampaignTable, fields: object = {}) =>
  ({
    id: 'c',
    kind: 'loot-return',
    purseId: 'ana',
    to: { fundId: 'fund', pool: false },
    items: [],
    copper: 0,
    expect: lootReturnFingerprint(table, 'ana', 'fund'),
    ...fields,
  }) satisfies CommandInput
/**
 * Review and return use the same table, so the fingerprint fits unless the fields override it.
 */
const run = (table: CampaignTable, fields: object) => applyCommand(table, dm, returning(table, fields))
const found = ({ holdings }: CampaignTable, id: string) => holdings.find((one) => one.id === id)

/** All that this command wrote about one purse. */
const told = ({ ledger, notes, journal }: CampaignTable, purseId: string) =>
  [...ledger, ...journal.events, ...notes].flatMap((record) => {
    // Ledger lines come first, then events, then notes, and the expected lists below rely on that
    // order. Records for the DM alone are left out.
    if (record.purseId !== purseId || ('dmOnly' in record && record.dmOnly)) return []
    return 'text' in record ? record.text : record.summary
  })

describe('what a character returns', () => {
  // The 4200 copper are 42 gp out of Ana's 10,000 copper. Two of five potions split a stack, while
  // the ring goes whole.
  const all = {
    to: { fundId: 'fund', pool: true },
    items: [
      { holdingId: 'potion', quantity: 2 },
      { holdingId: 'ring', quantity: 1 },
    ],
    copper: 4200,
  }

  test('goes to the pool and the fund, and everybody reads what they may know', () => {
    const after = run(left({ claims: [claim] }), all)
    // 10,000 less 4200 leaves Ana 5800, and the fund began with nothing.
    expect([money(after, 'ana'), money(after, 'fund')]).toEqual([5800, 4200])
    expect(after.journal.lootClaims?.claims).toEqual([])
    // The new id is made of the command's id and the place in items, counted from 0, so the ring
    // as second item is c-item-1.
    expect(found(after, 'c-item-1')).toMatchObject({ purseId: 'fund', name: 'Ring of Doom', pool: { receiptId: 'c' } })
    expect(found(after, 'c-item-1')).not.toHaveProperty('attuned')
    expect(found(after, 'c-item-1')).not.toHaveProperty('equipped')
    // Two potions and one ring make 2 items but 3 in all. Even Ana's own lines say Old ring, since
    // she doesn't know its true name either.
    expect(told(after, 'ana')).toEqual([
      'Returned to the party: 42 gp (to Fund)',
      'Returned to the party: Potion × 2 (to the treasure pool (Fund))',
      'Returned to the party: Old ring × 1 (to the treasure pool (Fund))',
      "Withdrawn: Ana's Need claim on Orb (Ana left the party).",
      'Ana returned to the party: 2 items (3 in all) and 42 gp to the treasure pool (Fund); 1 open claim withdrawn.',
      'Attunement ended: Old ring (Ana) left the character; attuned 0/3',
    ])
    expect(told(after, 'fund')).toEqual([
      'Returned by Ana: 42 gp',
      'Returned by Ana: Potion × 2 (treasure pool)',
      'Returned by Ana: Old ring × 1 (treasure pool)',
      'Put in the treasure pool (returned by Ana): Potion × 2',
      'Put in the treasure pool (returned by Ana): Old ring × 1',
      '2 items are back in the treasure pool from Ana. Mark Need, Greed or Pass on Party → Pool.',
    ])
    expect(after.journal.news).toMatchObject([
      { purseId: 'ana', text: 'Ana returned this to the party', lines: ['2 × Potion', 'an Old ring', '42 gp'] },
      { purseId: 'fund', text: 'Fund got this back from Ana', lines: ['42 gp'] },
    ])
    // The potion is recorded at 50, but the unidentified ring at 0: its 90,000 would give away
    // that it is special.
    expect(after.ledger.flatMap(({ loot }) => loot?.unitCopper ?? [])).toEqual([50, 0])
    expect(allDistinct(after.journal.events.map(({ id }) => id))).toBe(true)
  })

  test.each<[string, Left]>([
    ['a character whom the DM hides', { placed: { visible: false } }],
    ['one of the DM’s', { ana: { control: 'npc' } }],
  ])('doesn’t name %s to the party', (_, who) => {
    // The potions alone are returned, which also tries the singular wording of the note. The lines
    // for the fund must do without the name that they have in the test above.
    const after = run(left(who), { ...all, items: all.items.slice(0, 1) })
    expect(told(after, 'fund')).toEqual([
      'Returned to the party: 42 gp',
      'Returned to the party: Potion × 2 (treasure pool)',
      'Put in the treasure pool: Potion × 2',
      'An item is back in the treasure pool. Mark Need, Greed or Pass on Party → Pool.',
    ])
  })

  test('shows a player neither who is hidden nor what is unidentified', () => {
    const after = run(left({ placed: { visible: false }, ana: { name: 'Shade' } }), all)
    // Searching the whole view as text finds a leak in whatever field it sits. The number is
    // searched for as well, since a value can betray an item as much as its name.
    const view = JSON.stringify(playerView(after, player('ben', 'fund'), { directory: true }))
    expect(view).toContain('Put in the treasure pool: Old ring × 1')
    expect(view).not.toMatch(/Shade|Doom|90000/)
  })

  // Returning 2 of 5 leaves the used potion with Ana, so the returned ones have 3 charges and 3
  // potions stay. Returning all 5 takes the used one along with its 1 charge, and the old holding
  // is gone.
  test.each([
    [2, 3, 3],
    [5, 1, undefined],
  ])('%i of 5 potions have %i charges in the one in use', (quantity, current, stays) => {
    const after = run(left(), { items: [{ holdingId: 'potion', quantity }] })
    expect(found(after, 'c-item-0')).toMatchObject({ quantity, uses: { current } })
    expect(found(after, 'c-item-0')).not.toHaveProperty('pool')
    expect(found(after, 'potion')?.quantity).toBe(stays)
  })

  // Coins go to the fund even when the pool was asked for, so the summary names Fund and not its
  // pool. No note is written either, as nothing new can be claimed.
  test.each([
    ['only claims', {}, 'no items or coins to Fund; 1 open claim withdrawn.'],
    ['only coins, which no pool takes', { copper: 5, to: all.to }, '5 cp to Fund; 1 open claim withdrawn.'],
  ])('may be %s', (_, fields, summary) => {
    const after = run(left({ claims: [claim] }), fields)
    expect(after.journal.events.at(-1)?.summary).toBe(`Ana returned to the party: ${summary}`)
    expect([after.journal.lootClaims?.claims, after.notes]).toEqual([[], []])
  })
})

test('only goods that are at hand can be returned, by the names that players read', () => {
  // The first two are at hand; the others are a property, a service, something stored in a
  // property, and an empty stack. Torch 9 must come before Torch 10, which needs both the name
  // that players read instead of Zither and an order by number instead of by character.
  const goods = [
    holding({ id: 'a', name: 'Torch 10' }),
    holding({ id: 'b', name: 'Zither', unidentified: { name: 'Torch 9' } }),
    holding({ id: 'house', kind: 'property' as const }),
    holding({ id: 'bed', notes: 'Service' }),
    holding({ id: 'stored', custody: { kind: 'property' as const, propertyId: 'house' } }),
    holding({ id: 'none', quantity: 0 }),
  ]
  const table = { ...left(), holdings: goods }
  expect(returnableItems(table, 'ana').map(({ id }) => id)).toEqual(['b', 'a'])
  expect(returnableSummary(table, purse({ copper: 4200 }))).toBe('2 items and 42 gp')
  // Without goods and coins there is nothing to sum up, which is told by null and not by an empty
  // sentence.
  expect(returnableSummary(table, purse({ id: 'ben', copper: 0 }))).toBeNull()
})

// The columns are the coins at first, the copper to move, what Ana keeps and what the fund gets.
// For 34 copper, 3 sp and 4 cp fit exactly, so the platinum stays. 2050 is 2 pp and 1 ep. Taking 5
// from 1 gp breaks it: 5 cp go, and the other 95 stay as 9 sp and 5 cp.
test.each<[string, Partial<Coins>, number, Partial<Coins>, Partial<Coins>]>([
  ['the very coins', { sp: 3, cp: 4, pp: 1 }, 34, { pp: 1 }, { sp: 3, cp: 4 }],
  ['platinum as platinum', { pp: 2, ep: 1 }, 2050, {}, { pp: 2, ep: 1 }],
  ['change of a coin that had to be broken', { gp: 1 }, 5, { sp: 9, cp: 5 }, { cp: 5 }],
])('the fund receives %s', (_, had, copper, kept, received) => {
  const none = { cp: 0, sp: 0, ep: 0, gp: 0, pp: 0 }
  const [ana, fund] = [purse({ coins: { ...none, ...had } }), purse({ copper: 0 })]
  // Both purses are changed in place, so the check reads the same objects again.
  moveReturnedCoins(ana, fund, copper)
  expect([ana.coins, fund.coins]).toEqual([
    { ...none, ...kept },
    { ...none, ...received },
  ])
})

const changed = "Ana's items, coins or claims changed. Nothing moved. Review the return again."

test('what was reviewed goes back, whatever happened beside it', () => {
  const items = [{ holdingId: 'potion', quantity: 1 }]
  // This hash covers the terms of the chosen items, unlike the wider fingerprint that returning
  // fills in by default.
  const review = { copper: 1, items, expect: seenHash(returnTerms(left(), 'ana', items)) }
  const agrees = (now: Left) => applyCommand(left(now), dm, returning(left(), review))
  // Ana has spent a copper, used up a potion and ended an attunement since the review. One potion
  // and one copper can still be returned, so none of this gets in the way.
  const played = {
    ana: { copper: 9999 },
    goods: [
      { ...potions, quantity: 4 },
      { ...ring, attuned: undefined },
    ],
  }
  expect(found(agrees(played), 'c-item-0')).toMatchObject({ purseId: 'fund', quantity: 1 })
  expect(() => agrees({ claims: [claim] })).toThrow(changed)
  // The chosen item itself has another name now, so the DM would be returning something else than
  // was reviewed.
  expect(() => agrees({ goods: [{ ...potions, name: 'Poison' }] })).toThrow(changed)
})

// With the wider fingerprint a change to something that isn't being returned is enough. The
// command moves 1 copper, yet 4 potions instead of 5 already make it fail.
test.each<[string, Left]>([
  ['coins', { ana: { copper: 9999 } }],
  ['place', { placed: { inParty: false, locationId: 'port' } }],
  ['number of items', { goods: [{ ...potions, quantity: 4 }, ring] }],
  ['value of items', { goods: [{ ...potions, unitCopper: 51 }, ring] }],
  ['attunement', { goods: [potions, { ...ring, attuned: undefined }] }],
  ['equipment', { goods: [potions, { ...ring, equipped: false }] }],
  ['charges', { goods: [{ ...potions, uses: { ...uses, current: 2 } }, ring] }],
  ['claims', { claims: [claim] }],
])('nothing moves when the %s changed after a review by an older client', (_, now) =>
  expect(() => applyCommand(left(now), dm, returning(left(), { copper: 1 }))).toThrow(changed),
)

describe('nothing moves', () => {
  const potion = (quantity: number) => ({ holdingId: 'potion', quantity })
  const stored = { ...potions, custody: { kind: 'transit', propertyId: 'house' } } as const
  // The columns are the title, the changes to the campaign, the changes to the command and the
  // message. A string given to toThrow need only be part of the message, so some are cut short.
  // 10,001 is one copper more than Ana has, and the orb named c-item-0 occupies the id that the
  // first returned item would get.
  test.each<[string, Left, object, string]>([
    [
      'from a companion who is there',
      { placed: {} },
      { copper: 1 },
      'Ana is travelling with the party. Take them out of the party (or hide them) in Character locations first.',
    ],
    ['from a fund', {}, { purseId: 'fund' }, "Only a character's items and coins can be returned to the party."],
    ['from nobody', {}, { purseId: 'eve' }, 'This character no longer exists.'],
    ['to a character', {}, { to: { fundId: 'ben', pool: false } }, 'Choose an existing party fund.'],
    ['twice', {}, { items: [potion(1), potion(1)] }, 'List each item once.'],
    ['when nothing is chosen', {}, {}, 'Choose items or coins to return.'],
    ['that isn’t there', {}, { copper: 10_001 }, 'Ana holds only 100 gp.'],
    ['that others have', {}, { items: [{ holdingId: 'orb', quantity: 1 }] }, 'An item is no longer with Ana.'],
    [
      'that there are too few of',
      {},
      { items: [potion(1), { holdingId: 'ring', quantity: 2 }] },
      'Ana has only 1 × Old',
    ],
    ['that is on its way', { goods: [stored] }, { items: [potion(1)] }, 'Retrieve Potion from its property first;'],
    [
      'that can’t be carried',
      { goods: [{ ...potions, service: true }] },
      { items: [potion(1)] },
      'Potion is not a phys',
    ],
    [
      'that was recorded already',
      { goods: [potions, { ...orb, id: 'c-item-0' }] },
      { items: [potion(1)] },
      'This return was already recorded.',
    ],
  ])('%s', (_, who, fields, sentence) => expect(() => run(left(who), fields)).toThrow(sentence))

  // The command is otherwise a valid one, so the refusal comes from who sends it, even though the
  // player goes by the same id as the purse.
  test('at a player’s word', () =>
    expect(() => applyCommand(left(), player('ana'), returning(left(), { copper: 1 }))).toThrow(
      'Only the DM can return',
    ))
})
