/*
 * Runs edits to shops, stock, market offers and prices through applyEdit, on campaigns built in
 * memory and without a database. Functions such as saveShop or editStockLine only build an edit;
 * applyEdit carries it out as a given actor and gives the new table with the edit's own result, or
 * throws. Several tests share one table and rely on applyEdit leaving it as it was. Where edits
 * build on each other, the table that one returns is the start of the next.
 */
import { describe, expect, test } from 'vitest'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { emptyPropertyOperations } from '#model/records/estates/property-operations.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { defaultSmithProfile } from '#model/rules/smithing/default-forge.ts'
import { campaign, dm, player, shop, stockLine } from '#model/testing/campaign.ts'
import { applyEdit, type CampaignEdit } from '../rules/apply-edit.ts'
import type { CatalogItem } from '../rules/catalog-item.ts'
import { printedStockLine } from '../rules/printed-price.ts'
import { starterCatalogItems } from '../rules/starter-catalog.ts'
import { postListing, withdrawListing } from './market-edits.ts'
import { applyShopPrices, repriceAllShops, saveRealm } from './price-edits.ts'
import { duplicateShop, newShopTemplate, openShopWithStock, removeShop, saveShop } from './shop-edits.ts'
import { addCatalogStockLines, addPrintedStock, addStockLine, editStockLine, removeStockLine } from './stock-edits.ts'

const table = campaign({ shops: [shop({ merchantPurse: 500 })] })
const { id: _, shopId: _shop, ...goods } = stockLine({ name: 'Rope' })
const lastEvent = ({ journal }: typeof table) => journal.events.at(-1)

describe('a shop', () => {
  test('keeps what a form left alone: its purse may have changed meanwhile', () => {
    // The form still shows a purse of 900 while 500 is stored. As it sends back the same 900 it
    // was shown, only the name counts as changed and the 500 stays.
    const shown = shop({ merchantPurse: 900 })
    const { shops } = applyEdit(table, dm, saveShop({ ...shown, name: 'The Sack' }, shown)).table
    expect(shops).toEqual([shop({ name: 'The Sack', merchantPurse: 500 })])
    expect(() => applyEdit(campaign({ shops: [], stock: [] }), dm, saveShop(shown, shown))).toThrow('no longer exists')
    // Here the name itself has moved: the form began with The Full Sack, the table now has The
    // Purse, and the form wants The Sack. Neither may silently win, so the edit is refused.
    const renamed = campaign({ shops: [shop({ name: 'The Purse' })] })
    expect(() => applyEdit(renamed, dm, saveShop({ ...shown, name: 'The Sack' }, shown))).toThrow('changed the same')
  })

  test('goes with its stock, its pins and its post office, but not while it hosts a service or a forge', () => {
    const pin = { id: 'p', x: 0, y: 0, record: { kind: 'shop', id: 'shop' }, visibility: 'party' } as const
    const map = { id: 'm', name: 'Town', image: '/art/map.webp', locationId: null, visible: true, anchors: [] }
    const world = { ...emptyWorld(), maps: [{ ...map, markers: [], connected: { links: [], placements: [pin] } }] }
    const propertyOperations = emptyPropertyOperations()
    propertyOperations.postal.offices.push({ shopId: 'shop', allowTown: true })
    const start = campaign({ journal: { world, propertyOperations } })
    const { shops, stock, journal } = applyEdit(start, dm, removeShop('shop')).table
    expect([shops, stock, journal.world?.maps[0]?.connected?.placements]).toEqual([[], [], []])
    expect(journal.propertyOperations?.postal.offices).toEqual([])

    const provider = { id: 's', kind: 'inn', preset: 'blank', shopId: 'shop', npcId: 'n', name: 'Inn', description: '' }
    // An inn without a single offer is enough to keep the shop from being removed, as is a smith's
    // profile without orders further down.
    const services = readServices({ providers: [{ ...provider, offers: [] }] })
    expect(() => applyEdit(campaign({ journal: { services } }), dm, removeShop('shop'))).toThrow('Remove the services')
    const blacksmith = { profiles: [defaultSmithProfile('shop', 'n')], orders: [] }
    expect(() => applyEdit(campaign({ journal: { blacksmith } }), dm, removeShop('shop'))).toThrow(
      'Resolve commissions',
    )
  })

  test('is copied whole in one step: a hidden vendor hides from the start, and keeps no hours', () => {
    const schedule = { cycleDays: 7, openDays: [0], restockEveryDays: 0, restockQuantity: 1, lastRestockDay: 0 }
    const hidden = campaign({ shops: [shop({ blackMarket: true, merchantPurse: 500, schedule })] })
    const { table: after, result } = applyEdit(hidden, dm, duplicateShop('shop', 'Twin'))
    // The schedule is taken out of what is expected, while blackMarket stays in: a copy hidden
    // only by a second edit would be open to players in between.
    const { schedule: _schedule, ...source } = hidden.shops[0] ?? shop()
    expect(after.shops.find(({ id }) => id === result)).toEqual({ ...source, id: result, name: 'Twin' })
    expect(after.stock.filter(({ shopId }) => shopId === result)).toMatchObject([{ name: 'Lantern', quantity: 3 }])
  })

  test('opens with what was planned for it', () => {
    const { id: _id, ...plan } = shop({ name: ' ', keeper: ' Ada ', merchantPurseRefill: 5 })
    const { table: after, result } = applyEdit(table, dm, openShopWithStock({ ...plan, lines: [goods] }, []))
    const opened = after.shops.find(({ id }) => id === result)
    expect(opened).toMatchObject({ name: 'New shop', keeper: 'Ada' })
    expect(opened).not.toHaveProperty('merchantPurseRefill')
    expect(after.stock.filter(({ shopId }) => shopId === result)).toMatchObject([{ name: 'Rope' }])
  })
})

describe('stock', () => {
  const edit = (shown: number, value: number) =>
    applyEdit(table, dm, editStockLine('lantern', { field: 'copper', shown, value }, [])).table

  test('is edited field by field, unless somebody was quicker', () => {
    expect(edit(500, 600).stock[0]?.copper).toBe(600)
    expect(lastEvent(edit(500, 600))).toMatchObject({ kind: 'prices', summary: 'Lantern: 500 cp → 600 cp' })
    // The very same object comes back, not an equal copy, so a caller can tell by identity that
    // nothing changed.
    expect(edit(500, 500)).toBe(table)
    expect(() => edit(400, 600)).toThrow('Lantern changed while you were editing: price is now 5 gp. Nothing was saved')
  })

  test('from the catalog comes once by name, from a price list as it is printed', () => {
    const lines = [goods, { ...goods, name: ' rope ' }, { ...goods, name: 'LANTERN' }]
    // Trimmed and without regard to case, the second line is the first again and the third is the
    // Lantern already in stock, so one is added.
    expect(applyEdit(table, dm, addCatalogStockLines('shop', lines)).result).toBe(1)
    const printed = applyEdit(table, dm, addPrintedStock('shop', lines, []))
    expect(printed.result).toBe(2)
    const printedGem = addPrintedStock('shop', [{ name: 'Gem', copper: 5000, notes: '' }], [])
    expect(applyEdit(campaign({ stock: [] }), dm, printedGem).table.stock).toMatchObject([{ rarity: 'rare' }])
  })
})

test('the market offers what the DM posts, until it is withdrawn', () => {
  const offer = { name: ' Cart ', kind: 'item', copper: 9.6, quantity: 2.5, notes: '' } as const
  const { listings } = applyEdit(table, dm, postListing(offer)).table
  // The name is trimmed, 9.6 cp is rounded to 10 and 2.5 carts are cut down to 2. The offer added
  // next has the same name, so the withdrawal has to go by id.
  expect(listings).toMatchObject([{ name: 'Cart', copper: 10, quantity: 2 }])
  const offered = campaign({ listings: [...listings, { ...offer, id: 'other', copper: 1, quantity: null }] })
  expect(applyEdit(offered, dm, withdrawListing('other')).table.listings).toEqual(listings)
})

// The actor is checked before the record is looked up: this table has no offer with the id cart,
// yet the withdrawal fails with the message about the DM.
test.each<[string, CampaignEdit<unknown>]>([
  ['new stock', addStockLine(stockLine(), [])],
  ['a price', editStockLine('lantern', { field: 'copper', shown: 500, value: 1 }, [])],
  ['less stock', removeStockLine('lantern')],
  ['goods of the catalog', addCatalogStockLines('shop', [goods])],
  ['goods of a price list', addPrintedStock('shop', [goods], [])],
  ['an offer', postListing({ name: 'Cart', kind: 'item', copper: 1, quantity: 1, notes: '' })],
  ['a withdrawal', withdrawListing('cart')],
])('players can’t write %s', (_, edit) =>
  expect(() => applyEdit(table, player('ana'), edit)).toThrow(/^Only the DM can/),
)

describe('prices', () => {
  const item: CatalogItem = {
    id: 'cat:iron-pot',
    name: 'Iron pot',
    category: 'smith',
    rarity: 'common',
    baseCopper: 40,
    notes: '',
    origin: 'stock',
    service: false,
  }

  test('follow the shop, the realm and the good of the same name', () => {
    const pot = stockLine({ id: 'pot', name: 'IRON POT', copper: 80, baseCopper: 80 })
    const gift = stockLine({ id: 'gift', name: 'Iron pot', copper: 0, baseCopper: 0 })
    const start = campaign({ stock: [gift, stockLine(), pot] })
    const rich = applyEdit(start, dm, applyShopPrices(shop({ wealth: 'rich' }), [item])).table
    // Rich comes to a factor of 1.65 here. Both pots take the catalog's base of 40 by name,
    // whatever its case, and cost 66. The Lantern is not in this catalog, so it keeps its base of
    // 500 and costs 825.
    expect(rich.stock.map(({ copper, baseCopper }) => [copper, baseCopper])).toEqual([
      [66, 40],
      [825, 500],
      [66, 40],
    ])
    expect(lastEvent(rich)).toMatchObject({ summary: 'The Full Sack: IRON POT: 80 cp → 66 cp', shopId: 'shop' })

    // Both edits run on one context, the realm first, so that the repricing already reads the
    // doubled inflation: 66 becomes 132 and 825 becomes 1650.
    const dear = applyEdit(rich, dm, (context) => {
      saveRealm({ ...rich.realm, inflation: 2 })(context)
      return repriceAllShops([item])(context)
    })
    expect(dear.result).toBe(1)
    expect(dear.table.stock.map(({ copper }) => copper)).toEqual([132, 1650, 132])

    // A little plague makes general goods 5 cp in 10 gp dearer.
    const ill = campaign({
      stock: [stockLine({ copper: 1000, baseCopper: 1000 })],
      realm: { ...table.realm, plague: 0.1 },
    })
    expect(applyEdit(ill, dm, repriceAllShops([item])).table.stock).toMatchObject([{ copper: 1005 }])
  })

  test('that the DM wrote move with the shop, too', () => {
    // Food costs half as much again in winter, other goods a tenth more.
    const winter = campaign({ realm: { ...table.realm, season: 0 } })
    const catalog = [{ ...item, name: 'Honey', category: 'provisions' as const }]
    const priced = (start: typeof table, wealth: 'rich' | 'modest') =>
      applyEdit(start, dm, applyShopPrices(shop({ wealth }), catalog)).table
    // These prices are written while the shop is rich, where winter makes the factor 1.65 × 1.1 =
    // 1.815, or 1.65 × 1.5 = 2.475 for food. The Lantern's 500 thus stands at 908, rounded from
    // 907.5, and an edit that was shown another price would be refused.
    const written = [
      editStockLine('lantern', { field: 'copper', shown: 908, value: 3630 }, catalog),
      addStockLine(stockLine({ id: 'gown', name: 'Gown', copper: 363, baseCopper: 0 }), catalog),
      addStockLine(stockLine({ id: 'honey', name: 'honey', copper: 495, baseCopper: 0 }), catalog),
    ].reduce((now, edit) => applyEdit(now, dm, edit).table, priced(winter, 'rich'))
    const pricesOf = ({ stock }: typeof table) => stock.map(({ copper }) => copper)
    // A written price is traced back to a base: 363 / 1.815 = 200, 495 / 2.475 = 200 and 3630 /
    // 1.815 = 2000. At modest only winter counts, which makes 220, 300 and 2200. Honey goes by its
    // own base of 200, not by the catalog's 40.
    expect([priced(written, 'rich'), priced(written, 'modest')].map(pricesOf)).toEqual([
      [363, 495, 3630],
      [220, 300, 2200],
    ])
  })

  test('out of a book stay as they are printed, however dear the good', () => {
    const plate = { name: 'Plate armour', copper: 150_000, notes: '' }
    // The plate comes in by two ways, into the shop that is there and into a new one. The
    // repricing has to run last, so that it meets both lines.
    const edits: CampaignEdit<unknown>[] = [
      addPrintedStock('shop', [plate], []),
      openShopWithStock({ ...newShopTemplate(), lines: [printedStockLine(plate)] }, []),
      repriceAllShops([]),
    ]
    const { stock } = edits.reduce((now, edit) => applyEdit(now, dm, edit).table, campaign({ stock: [] }))
    expect(stock.map(({ copper }) => copper)).toEqual([150_000, 150_000])
  })

  test('that a good of the catalog had once may be written again', () => {
    const rope = stockLine({ id: 'rope', name: 'Hempen rope, 50 ft', copper: 100, baseCopper: 0 })
    const goods = starterCatalogItems()
    const written = applyEdit(campaign({ stock: [] }), dm, addStockLine(rope, goods)).table
    // Repricing matches goods by name, so the catalog's base could take the place of what the DM
    // wrote; the 100 cp has to outlast it.
    expect(applyEdit(written, dm, repriceAllShops(goods)).table.stock).toMatchObject([{ copper: 100 }])
  })

  // The copy is a new object with the same values, so the realm must be compared by content, not
  // by identity.
  test('an unchanged economy leaves no trace', () =>
    expect(applyEdit(table, dm, saveRealm({ ...table.realm })).table).toBe(table))
})
