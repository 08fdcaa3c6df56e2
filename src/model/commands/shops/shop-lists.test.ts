/*
 * These tests write, capture, delete and swap shop lists through `applyCommand`, and read the
 * results back from the campaign it returns. The `save` and `swap` helpers take their fingerprints
 * from the table they are given, so a command is up to date for that table and stale for one that
 * has moved on. Most cases start from `winter`, a campaign with one list. A long random run at the
 * end checks that swapping, buying and voiding together neither raise stock above its list nor
 * lose goods.
 */
import { describe, expect, test } from 'vitest'
import { canonicalJson } from '../../base/canonical-json.ts'
import { Refusal } from '../../base/refusal.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { emptyPropertyOperations } from '../../records/estates/property-operations.ts'
import { readShopLists, type ShopListItem } from '../../records/shops/shop-lists.ts'
import { swapSavedName } from '../../rules/market/plan-shop-list-swap.ts'
import {
  activeShopList,
  shopListFingerprint,
  shopListItemFromStock,
  shopStockFingerprint,
} from '../../rules/market/shop-lists.ts'
import { campaign, dm, holding, player, purse, shop, stockLine } from '../../testing/campaign.ts'
import { Chance } from '../../testing/random/chance.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { unchecked } from '../../testing/unchecked.ts'

/**
 * Without its `lineId` the item remembers no stock line, so a swap must give it a new id. `furs`
 * is built on it and has none either.
 */
const { lineId: _, ...lantern } = shopListItemFromStock(stockLine())
const furs: ShopListItem = { ...lantern, name: 'Furs', quantity: 5 }

const lists = (table: CampaignTable) => readShopLists(table.journal.shopLists).lists
/**
 * Null for a list that isn't there, which is what saving a new list expects as its `before`.
 */
const seen = (table: CampaignTable, listId: string) => {
  const list = lists(table).find(({ id }) => id === listId)
  return list ? shopListFingerprint(list) : null
}
const told = ({ journal }: CampaignTable) => journal.events.at(-1)

const save = (table: CampaignTable, name: string, items: ShopListItem[], listId = 'winter') => ({
  id: `save-${name}`,
  kind: 'shop-list-save' as const,
  listId,
  before: seen(table, listId),
  list: { name, items },
})

/**
 * `listBefore` can't be null in a swap, so a missing list gets a filler text.
 */
const swap = (table: CampaignTable, listId: string, id = `to-${listId}`, shopId = 'shop') =>
  ({
    id,
    kind: 'shop-list-swap',
    shopId,
    listId,
    before: shopStockFingerprint(table, shopId),
    listBefore: seen(table, listId) ?? 'none',
    savedName: 'Old goods',
  }) satisfies CommandInput

/**
 * Shared by many tests: `applyCommand` gives back a new campaign, so each of them starts from the
 * same one.
 */
const winter = applyCommand(campaign(), dm, save(campaign(), 'Winter goods', [furs]))

describe('a list of goods', () => {
  test('is written, renamed and thrown away, and only the DM reads of it', () => {
    expect(told(winter)).toMatchObject({ summary: 'Shop list created: Winter goods (1 item)', dmOnly: true })
    // Only the case of the name changes. This must pass although names are compared without regard
    // to case, because a list isn't compared with itself.
    const renamed = applyCommand(winter, dm, save(winter, 'WINTER GOODS', [furs, lantern]))
    expect(told(renamed)?.summary).toBe('Shop list renamed: Winter goods → WINTER GOODS (2 items)')
    const remove = { id: 'r', kind: 'shop-list-delete' as const, listId: 'winter', before: seen(renamed, 'winter') }
    const without = applyCommand(renamed, dm, unchecked(remove))
    // With the last list gone the whole section leaves the journal; no empty library stays behind.
    expect(without.journal.shopLists).toBeUndefined()
    // A second deletion under a new command id finds no list and gives back the very same table,
    // hence `toBe`.
    expect(applyCommand(without, dm, unchecked({ ...remove, id: 's' }))).toBe(without)
  })

  test('is kept from a shop, once', () => {
    const before = shopStockFingerprint(winter, 'shop')
    const capture = {
      id: 'kept',
      kind: 'shop-list-capture',
      shopId: 'shop',
      before,
      name: 'Usual goods',
    } satisfies CommandInput
    const after = applyCommand(winter, dm, capture)
    // The new list takes the command's id, and its item remembers the stock line it came from, so
    // a later swap can restore that line.
    expect(lists(after)[1]).toEqual({ id: 'kept', name: 'Usual goods', items: [{ ...lantern, lineId: 'lantern' }] })
    // The capture left the stock alone, so its fingerprint still fits, and the repeat changes
    // nothing.
    expect(applyCommand(after, dm, capture)).toBe(after)
  })

  // Each case spoils an otherwise valid save by replacing some of its fields. The last has only 60
  // items, but their notes come to 240,000 characters, over the 200,000 allowed for the library.
  test.each([
    ['Only the DM can manage shop lists.', player('ana'), {}],
    ['This shop list changed elsewhere.', dm, { before: null }],
    ['Another shop list is already called "winter goods".', dm, { listId: 'new', before: null }],
    ['Give the list a name.', dm, { list: { name: ' ', items: [] } }],
    ['Every item needs a name.', dm, { list: { name: 'x', items: [{ ...furs, name: ' ' }] } }],
    ['A shop list holds at most 200 items.', dm, { list: { name: 'x', items: Array(201).fill(furs) } }],
    [
      'The shop list library is full.',
      dm,
      { list: { name: 'x', items: Array(60).fill({ ...furs, notes: 'x'.repeat(4000) }) } },
    ],
  ])('isn’t saved: %s', (sentence, actor, fields) => {
    expect(() => applyCommand(winter, actor, { ...save(winter, 'winter goods', [furs]), ...fields })).toThrow(sentence)
  })

  test('is refused where the library would hold too many', () => {
    const stored = (count: number, size: number) =>
      Array.from({ length: count }, (__, n) => ({
        id: `${n}`,
        name: `${n}`,
        items: Array<ShopListItem>(size).fill(furs),
      }))
    // It returns a function, so that the refusal happens inside `expect` and not while the case is
    // being set up.
    const add = (count: number, size: number) => {
      const table = campaign({ journal: { shopLists: { lists: stored(count, size) } } })
      return () => applyCommand(table, dm, save(table, 'Winter goods', [furs]))
    }
    // The save adds one list of one item: 59 lists become 60 and pass, 60 become 61 and fail. Ten
    // lists of 200 items become 2001 items, too many although there are only eleven lists.
    expect(add(59, 1)).not.toThrow()
    expect(add(60, 1)).toThrow('at most 60 lists.')
    expect(add(10, 200)).toThrow('at most 2000 items.')
  })
})

describe('a shop whose stock is swapped', () => {
  test('has the list’s goods, and back again all of its own, with their ids', () => {
    const swapped = applyCommand(winter, dm, swap(winter, 'winter'))
    // The furs have no remembered id, so theirs is made from the command's id and their place in
    // the list.
    expect(swapped.stock).toEqual([{ ...furs, id: 'to-winter-0', shopId: 'shop' }])
    expect(told(swapped)).toMatchObject({
      summary: 'The Full Sack: stock swapped to Winter goods (1 item); previous stock saved as Old goods (1 item)',
      dmOnly: true,
    })
    // The first swap saved the lantern under this id, and its `lineId` brings back the same line,
    // equal in every field.
    const back = applyCommand(swapped, dm, swap(swapped, 'to-winter-saved'))
    expect(back.stock).toEqual(winter.stock)
    // The shelves held exactly what Winter goods lists, so no third list is made.
    expect(told(back)?.summary).toMatch(/; previous stock is already saved as Winter goods$/)
    expect(lists(back)).toHaveLength(2)
  })

  test('shares no line with another shop, and forgets goods of an exchange that is gone', () => {
    // Shop `shop` already holds the line `lantern`, and no exchange `gone` exists. So the item
    // must come to shop `b` under a new id and without its trade fields.
    const items = [{ ...furs, lineId: 'lantern', commodityId: 'fur', tradeExchangeId: 'gone' }]
    const table = campaign({ shops: [shop(), shop({ id: 'b', name: 'B' })] })
    const saved = applyCommand(table, dm, save(table, 'Winter goods', items))
    const after = applyCommand(saved, dm, swap(saved, 'winter', 'c', 'b'))
    // Compared as sets, since the order of the stock lines doesn't matter here.
    expect(new Set(after.stock)).toEqual(new Set([...table.stock, { ...furs, id: 'c-0', shopId: 'b' }]))
    expect(told(after)?.summary).toMatch(/; the shop had no stock$/)
  })

  // One lantern is sold after the DM looked, so a swap built from `winter` carries an outdated
  // stock fingerprint.
  const sold = applyCommand(winter, dm, { id: 'b', kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 1 })
  const supplier = {
    id: 's',
    propertyId: 'inn',
    stockId: 'lantern',
    materialKey: 'oil',
    deliveryDays: 1,
    deliveryCopper: 0,
    weight: 1,
  }
  const supplied = campaign({
    journal: { ...winter.journal, propertyOperations: { ...emptyPropertyOperations(), suppliers: [supplier] } },
  })
  // One character over the 4000 that notes in a list may have.
  const wordy = campaign({ stock: [stockLine({ notes: 'x'.repeat(4001) })], journal: winter.journal })
  // In the cases with the id `x` the fingerprints are those of the real list or shop. The refusal
  // still says that it is gone, not that it changed.
  test.each([
    ["This shop's stock changed elsewhere.", sold, swap(winter, 'winter')],
    ['This shop list changed elsewhere.', winter, { ...swap(winter, 'winter'), listBefore: 'other' }],
    ['This shop list no longer exists.', winter, { ...swap(winter, 'winter'), listId: 'x' }],
    ['This shop no longer exists.', winter, { ...swap(winter, 'winter'), shopId: 'x' }],
    ["Lantern's notes are too long to save in a list", wordy, swap(wordy, 'winter')],
    ['A property supplier buys Lantern from The Full Sack.', supplied, swap(supplied, 'winter')],
  ])('keeps its own: %s', (sentence, table, command) => {
    expect(() => applyCommand(table, dm, command)).toThrow(sentence)
  })

  // The same swap that was refused while the supplier bought the lantern goes through once that
  // supplier is removed.
  test('follows the list once the supplier who bought there is removed', () => {
    const inn = holding({ id: 'inn', name: 'Inn', kind: 'property' })
    const table = campaign({ holdings: [inn], journal: supplied.journal })
    const free = applyCommand(table, dm, { id: 'r', kind: 'estate-supplier', before: supplier, supplier: null })
    expect(applyCommand(free, dm, swap(free, 'winter')).stock).toMatchObject([{ name: 'Furs' }])
  })

  test('is told apart by day, in a name that is never too long', () => {
    expect(swapSavedName('Rope & Tallow', 'Winter goods', '3 Jan 2026')).toBe(
      'Rope & Tallow stock before Winter goods, 3 Jan 2026',
    )
    // First the shop's name alone is over the limit of 80, then the list's name fills all of it,
    // so the result must be shortened either way.
    for (const [name, list] of [
      ['x'.repeat(90), 'Furs'],
      ['', 'x'.repeat(80)],
    ] as const)
      expect(swapSavedName(name, list, '3 Jan 2026').length).toBeLessThanOrEqual(80)
  })
})

test('two windows that swap, buy and take back never lift stock above its list, and lose no goods', () => {
  const shops = [shop(), shop({ id: 'b', name: 'B' })]
  const stock = [
    stockLine(),
    stockLine({ id: 'rope', name: 'Rope', quantity: 8 }),
    stockLine({ id: 'oil', shopId: 'b' }),
  ]
  // The purse is large so that purchases aren't refused for want of money.
  let table = campaign({ purses: [purse({ copper: 10 ** 9 })], shops, stock })
  // Lantern is listed at 2, so its quantity can tell whether a voided purchase puts back more than
  // the list allows.
  table = applyCommand(table, dm, save(table, 'Winter goods', [furs, { ...lantern, quantity: 2 }]))
  const chance = new Chance(27)
  /** The other window shows an older campaign. */
  let older = table
  let swaps = 0
  for (let round = 0; round < 600; round += 1) {
    // When the draw is 0 the command is built from an older campaign, as a window that wasn't
    // refreshed would build it.
    const shown = chance.below(4) ? table : older
    // One of the four latest purchases, or undefined while there are none; the void below then has
    // an empty id and is refused.
    const line = chance.pick(shown.ledger.filter(({ purchase }) => purchase).slice(-4))
    // Only the chosen function is called, so just one command is built in a round.
    const command = [
      () => swap(shown, chance.pick(lists(shown))?.id ?? '', `s${round}`, chance.pick(shops)?.id),
      () => ({
        id: `b${round}`,
        kind: 'buy' as const,
        stockId: chance.pick(shown.stock)?.id,
        purseId: 'ana',
        quantity: 1,
      }),
      () =>
        ({
          id: `v${round}`,
          kind: 'ledger-void',
          target: { kind: 'ledger', id: line?.id ?? '' },
          before: canonicalJson(line),
          reason: 'A slip',
        }) satisfies CommandInput,
    ][chance.below(3)]?.()
    try {
      // The command always meets the current `table`, even if it was built from `older`; that is
      // how stale fingerprints and vanished ids arise.
      const after = applyCommand(table, dm, unchecked(command))
      if (command?.kind === 'shop-list-swap') swaps += 1
      // Now and then the table as it was before this command becomes the older view, so it trails
      // by a varying number of steps.
      older = chance.below(3) ? older : table
      table = after
    } catch (error) {
      // A refusal is a normal outcome for a stale command and leaves `table` as it was; any other
      // error fails the test.
      if (!(error instanceof Refusal)) throw error
    }
    // Checked after every round. A shop with no active list has nothing to be measured against and
    // is passed over.
    for (const { id } of shops) {
      const listed = activeShopList(table.journal, id)?.items
      // A line may hold at most the largest quantity its list gives for that name. If the list
      // lacks the name, `Math.max` of nothing is -Infinity and the check fails.
      for (const { name, quantity } of table.stock.filter(({ shopId }) => listed && shopId === id))
        expect(quantity).toBeLessThanOrEqual(
          Math.max(...(listed ?? []).flatMap((item) => (item.name === name ? [item.quantity ?? 0] : []))),
        )
    }
  }
  // Without this, a run in which nearly every swap was refused would pass and prove little.
  expect(swaps).toBeGreaterThan(50)
  // Goods may lie on a shelf or wait in a saved list; either counts as kept.
  const kept = JSON.stringify([table.stock, lists(table)])
  for (const name of ['Lantern', 'Rope', 'Furs']) expect(kept).toContain(name)
})
