/*
 * Tests the patch command through applyCommand: first that a patch made from the difference
 * between two tables brings another device to the same state, then how single changes by hand are
 * merged, refused or completed. Most cases send a change with the record as the sender saw it
 * (`before`) and as it should become (`after`), to a table that may have moved on since.
 */
import { describe, expect, test } from 'vitest'
import { isAsSeen } from '../../base/as-seen.ts'
import { canonicalJson } from '../../base/canonical-json.ts'
import { Refusal } from '../../base/refusal.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { blankCharacterSheet } from '../../records/characters/blank-sheet.ts'
import { debtFromLoanRequest } from '../../records/finance/finance-loan.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { CharacterPosition } from '../../records/party/character-position.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { diffToPatch } from '../../rules/patch/diff-to-patch.ts'
import { campaign, dm, holding, player, position, purse, shop, stockLine } from '../../testing/campaign.ts'
import { byOtherClock } from '../../testing/other-clock.ts'
import { Chance } from '../../testing/random/chance.ts'
import { randomCampaign } from '../../testing/random/random-campaign.ts'
import { randomCommands } from '../../testing/random/random-commands.ts'
import { unchecked } from '../../testing/unchecked.ts'

/**
 * Goes around the command's type, so that malformed changes can be sent as well. The DM sends
 * them, as a player may not.
 */
const send = (table: CampaignTable, changes: object[]) =>
  applyCommand(table, dm, unchecked({ id: 'p', kind: 'patch', changes }))

/** What travels by patch: all but messages. */
const patched = ({ notes: _, ...table }: CampaignTable) => canonicalJson(table)

/** Attuning, identifying and the treasure pool have no other way than their commands. */
const ownWaysOnly = /^item-(?:attune|identify)$|^loot-/

// Plays random commands on one table and sends each result as a patch to a copy of the table from
// before it, then compares both, messages aside. The next round goes on from the table that the
// command itself made.
test('whatever happened on one device happens on another by its patch', () => {
  // A fixed seed makes the same choices on each run, so a failure can be repeated.
  const chance = new Chance(4711)
  let here = randomCampaign()
  let sent = 0
  for (let round = 0; round < 900; round += 1) {
    const before = here
    try {
      const command: { kind?: string } = { ...randomCommands[round % randomCommands.length]?.(here, chance) }
      if (ownWaysOnly.test(command.kind ?? '')) continue
      here = applyCommand(before, dm, unchecked({ ...command, id: `r${round}` }), { source: 'local' })
    } catch (error) {
      // A refused command is no failure here: `here` keeps its value, the patch comes out empty
      // and the round is skipped.
      if (!(error instanceof Refusal)) throw error
    }
    const patch = diffToPatch(before, here)
    // Only its own command writes a trade's receipt.
    if (patch.changes.length === 0 || canonicalJson(patch.changes).includes('"trade')) continue
    const there = applyCommand(byOtherClock(before), dm, { id: `p${round}`, ...patch })
    expect(isAsSeen(patched(there), patched(here))).toBe(true)
    sent += 1
  }
  // Keeps the test from passing on skipped rounds alone: of 900, more than 200 have to have sent a
  // patch.
  expect(sent).toBeGreaterThan(200)
})

describe('a change by hand', () => {
  // Sends one change whose `before` is just what is stored, so nothing here fails for being
  // outdated.
  const edit = (stored: Holding, after: Partial<Holding>) => {
    const table = campaign({ purses: [purse(), purse({ id: 'fund', kind: 'party' })], holdings: [stored] })
    const change = { store: 'holdings', id: stored.id, before: stored, after: { ...stored, ...after } }
    return send(table, [change]).holdings[0]
  }
  const pool = { at: 1, source: 'dm' } as const

  // Leaving the pool and the cover out of `after` doesn't remove them, while the new notes are
  // saved. Moving the same item to another purse is refused, because it is still in the pool.
  test('can’t take away what it doesn’t know', () => {
    const cover = { name: 'A stick' }
    const pooled = holding({ purseId: 'fund', pool, unidentified: cover })
    expect(edit(pooled, { notes: 'Wet', pool: undefined, unidentified: undefined })).toMatchObject({
      notes: 'Wet',
      pool,
      unidentified: cover,
    })
    expect(() => edit(pooled, { purseId: 'ana' })).toThrow('This item is in the treasure pool.')
  })

  test.each([
    ['leaves the record out', undefined, "Settle this account's loans before removing it."],
    ['sends a text for it', 'Ana', 'Only a record can be saved here.'],
  ])('that %s removes no purse in debt', (_, after, sentence) => {
    // The debt belongs to the purse that the change would remove. A missing record meets the check
    // for loans; a text is refused for not being a record.
    const debt = debtFromLoanRequest({ id: 'l', purseId: 'ana', copper: 100, note: 'Boat' })
    const table = campaign({ journal: { finance: { ...emptyFinance(), loans: [debt] } } })
    expect(() => send(table, [{ store: 'purses', id: 'ana', before: purse(), after }])).toThrow(sentence)
  })

  test('that removes a purse leaves its character nowhere, unless it is expected back', () => {
    // Only the second case has this downtime, with a return to the party. Without it the position
    // goes away together with the purse; with it the removal is refused.
    const study = { id: 's', name: 'Study', startedMinute: 0, finishMinute: 9, returnInParty: true }
    const removed = (fields: Partial<CharacterPosition>) => {
      const world = { ...emptyWorld(), characterPositions: [position({ inParty: false, ...fields })] }
      return send(campaign({ journal: { world } }), [{ store: 'purses', id: 'ana', before: purse(), after: null }])
    }
    expect(removed({}).journal.world?.characterPositions).toEqual([])
    expect(() => removed({ downtime: { ...study, returnLocationId: null } })).toThrow('Cancel')
  })

  test('without experience neither conflicts nor erases it', () => {
    const sheet = blankCharacterSheet()
    const table = campaign({ purses: [purse({ sheet: { ...sheet, xp: 900 } })] })
    // The sender's copy is built from the blank sheet, while the stored one has 900 experience.
    // That difference counts as no conflict: the new name is saved and the 900 stay.
    const seen = purse({ sheet })
    const after = { ...seen, name: 'Anna' }
    const changed = send(table, [{ store: 'purses', id: 'ana', before: seen, after }])
    expect(changed.purses[0]).toMatchObject({ name: 'Anna', sheet: { xp: 900 } })
  })

  const unreadable = 'invalid or missing data. The current campaign was not changed.'
  test.each([
    ['sheets', { purseId: 'ana', edition: '1974' }, unreadable],
    ['loans', { id: 'new', copper: 5 }, unreadable],
    ['handouts', { id: 'new', title: 'A letter' }, unreadable],
    ['ledger', { id: 'new', summary: 5 }, unreadable],
    ['purses', { id: 'new', sheet: 5 }, unreadable],
    ['holdings', { id: 'new', purseId: 'ana' }, unreadable],
    ['shops', { id: 'new' }, unreadable],
    ['stock', { id: 'new', shopId: 'shop' }, unreadable],
    ['listings', { id: 'new' }, 'is missing.'],
  ])('that nothing can read is refused in %s', (store, after, sentence) => {
    // A sheet goes by the id of its purse, the other records by their own.
    const id = store === 'sheets' ? 'ana' : 'new'
    const write = () => send(campaign(), [{ store, id, before: null, after }])
    // The change is sent twice, each time to a fresh campaign: once to check the kind of error,
    // once its words.
    expect(write).toThrow(Refusal)
    expect(write).toThrow(sentence)
  })

  test('of an imported sheet fills in what it lacks, so that prices can still be told', () => {
    // This sheet has nothing but its purse and edition. Buying afterwards shows that what was
    // filled in is enough to work out a price.
    const sheet = { purseId: 'ana', edition: '2014' }
    const table = send(campaign(), [{ store: 'sheets', id: 'ana', before: null, after: sheet }])
    const bought = applyCommand(table, dm, { id: 'b', kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 1 })
    expect(bought.holdings).toHaveLength(1)
  })

  // The stored line differs from what the sender saw in one respect per case. A changed quantity
  // or price is named with its present value, 700 copper as 7 gp; changed notes give only the
  // general sentence, and a line that is gone has its own.
  test.each([
    [stockLine({ quantity: 1 }), 'Lantern changed while you were editing: quantity is now 1. Nothing was saved'],
    [stockLine({ copper: 700 }), 'price is now 7 gp'],
    [stockLine({ notes: 'Tin' }), 'Lantern was changed elsewhere meanwhile.'],
    [undefined, 'This item was removed from the shop elsewhere. Nothing was saved.'],
  ])('of stock that changed meanwhile says what did', (now, sentence) => {
    // The edit touches quantity, price and notes at once, so it collides with whichever of them
    // changed in the table.
    const after = stockLine({ quantity: 90, copper: 90, notes: 'Brass' })
    const change = { store: 'stock', id: 'lantern', before: stockLine(), after }
    expect(() => send(campaign({ stock: now ? [now] : [] }), [change])).toThrow(sentence)
  })

  // The edit is worked out from the table before the purchase but sent to the one after it. Notes,
  // price and name come from the edit; all else, the coins and quantities among it, has to stay as
  // the purchase left it.
  test('of a shop, its stock and a purse keeps what was traded meanwhile', () => {
    const before = campaign({ shops: [shop({ merchantPurse: 60 })], purses: [purse({ copper: 900 })] })
    const after = {
      ...before,
      shops: [shop({ merchantPurse: 60, notes: 'Run by two sisters' })],
      stock: [stockLine({ copper: 700 })],
      purses: [purse({ copper: 900, name: 'Anna' })],
    }
    const bought = applyCommand(before, dm, { id: 'b', kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 1 })
    const { shops, stock, purses } = send(bought, diffToPatch(before, after).changes)
    expect([shops, stock, purses]).toEqual([
      [{ ...bought.shops[0], notes: 'Run by two sisters' }],
      [{ ...bought.stock[0], copper: 700 }],
      [{ ...bought.purses[0], name: 'Anna' }],
    ])

    // A purchase in between doesn't stop the removal of the shop and its stock, and the buyer's
    // purse stays as it was after paying.
    const removal = diffToPatch(before, { ...before, shops: [], stock: [] }).changes
    expect(send(bought, removal)).toMatchObject({ shops: [], stock: [], purses: bought.purses })
    // A new name does stop it. The refusal calls the shop by the name that the remover saw, though
    // the table has it as Ashes by then.
    const renamed = { ...bought, shops: [{ ...shop({ merchantPurse: 60 }), name: 'Ashes' }] }
    expect(() => send(renamed, removal)).toThrow('The Full Sack was changed elsewhere meanwhile.')
  })

  test.each([
    ['journal:["__proto__"]', null, 'Invalid journal change.'],
    ['journal:["events",{"id":"e"},"summary"]', 'x', 'Activity changed elsewhere.'],
    ['journal:["coinSplit"]', { remainderRule: 'source' }, 'Activity changed elsewhere.'],
  ])('of the journal at %s is refused', (id, before, sentence) =>
    expect(() => send(campaign(), [{ store: 'journal', id, before, after: null }])).toThrow(sentence),
  )

  test.each([
    ['an item without its account', 'purses', 'ana'],
    ['an item for sale without its shop', 'shops', 'shop'],
  ] as const)('can’t leave %s', (what, store, id) => {
    // The table holds an item and a line of stock, so each removal would leave something behind.
    const table = campaign({ holdings: [holding()] })
    const before = table[store][0]
    const removal = { store, id, before, after: null }
    expect(() => send(table, [removal])).toThrow(`This change would leave ${what}.`)
    // Both goods are sent along in either case, though only one of them hangs on the record that
    // is removed. With them in the same patch, the order of changes doesn't matter here: the owner
    // goes first.
    const goods = [table.holdings[0], table.stock[0]].map((record, index) => ({
      store: ['holdings', 'stock'][index],
      id: record?.id,
      before: record,
      after: null,
    }))
    expect(send(table, [removal, ...goods])[store]).toEqual([])
  })

  const trade = { receiptId: 'r', leg: 'owner' } as const
  const line = { id: 'sold', purseId: 'ana', shopId: null, summary: 'Sold wool', copper: 9, at: 1, trade }
  // The type decides before the text does: a payment may have (void:sold) in its note and is
  // saved. The older reversal has no type and is known by its summary, where the mark for this
  // line counts although another stands before it.
  test.each([
    ['a reversal', { transactionType: 'void', reversalOf: 'sold' }, false],
    ['an older reversal', { summary: 'Voided Ale (void:x) (void:sold)' }, false],
    ['a payment whose note reads like one', { transactionType: 'payment', summary: 'Ale (void:sold)' }, true],
  ])('of a market trade’s money by %s', (_, fields, isTaken) => {
    // The new line carries no trade of its own, so a refusal can only come from the line that it
    // reverses.
    const { trade: _trade, ...plain } = line
    const after = { ...plain, id: 'new', ...fields }
    const add = () => send(campaign({ ledger: [line] }), [{ store: 'ledger', id: 'new', before: null, after }])
    if (isTaken) expect(add().ledger).toHaveLength(2)
    else expect(add).toThrow('Use the reviewed ledger or market trade reversal action')
  })

  // There are no changes in this patch, so the refusal rests on who sends it.
  test('is the DM’s', () =>
    expect(() => applyCommand(campaign(), player('ana'), { id: 'p', kind: 'patch', changes: [] })).toThrow(
      'Only the DM',
    ))
})
