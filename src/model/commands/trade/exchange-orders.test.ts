/*
 * Buys and sells wheat for one player through applyCommand and checks that purses, exchange stock,
 * goods, ledger lines and receipts move together. One purchase and one sale made from a shared
 * fair are the starting tables of many cases; applyCommand returns a new table each time, so a
 * refused order leaves them usable. Order IDs matter: the purchase is 'b', and the lot 'b-goods'
 * and line 'b-treasury' are found by names built on it. Later cases cover refusals, trades at no
 * price, a player's preview and hidden exchanges.
 */
import { describe, expect, test } from 'vitest'
import { deepFreeze } from '../../base/frozen.ts'
import { canonicalJson } from '../../base/canonical-json.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'
import { dm, money, player, purse } from '../../testing/campaign.ts'
import { corner, fair, wheat, wheatOffer, wheatTerms } from '../../testing/fair.ts'
import { playerView } from '../../view/player-view.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { unchecked } from '../../testing/unchecked.ts'

const ana = player('ana')
/**
 * The terms come from the table that is passed in, so an order matches the current quote unless a
 * case overrides its fields.
 */
const buying = (table: CampaignTable, quantity = 3, fields: object = {}) =>
  ({
    id: 'b',
    kind: 'trade-buy',
    ...wheatTerms(table),
    purseId: 'ana',
    quantity,
    ...fields,
  }) satisfies CommandInput
/**
 * Sells from 'b-goods', the lot that the purchase with ID 'b' leaves, so it needs a table where
 * that purchase was made.
 */
const selling = (table: CampaignTable, quantity = 1, fields: object = {}) =>
  ({
    id: 's',
    kind: 'trade-sell',
    ...wheatTerms(table),
    holdingId: 'b-goods',
    quantity,
    ...fields,
  }) satisfies CommandInput
/**
 * A correction carries the receipt as last seen, in canonical form. It is read from the same
 * table, so these corrections are never out of date.
 */
const undoing = ({ journal }: CampaignTable, receiptId: string, id = 'u') =>
  ({
    id,
    kind: 'ledger-void',
    target: { kind: 'trade', id: receiptId },
    before: canonicalJson(journal.tradeEconomy?.receipts.find((receipt) => receipt.id === receiptId)),
    reason: 'A slip',
  }) satisfies CommandInput
const stockOf = ({ journal }: CampaignTable) => journal.tradeEconomy?.exchanges[0]?.offers[0]?.stock
/**
 * The order is the player's copper, the treasury's copper, stock, then the size of the bought lot,
 * which is undefined once the lot is gone.
 */
const balances = (table: CampaignTable) => [
  money(table, 'ana'),
  money(table, 'chest'),
  stockOf(table),
  table.holdings.find(({ id }) => id === 'b-goods')?.quantity,
]

/**
 * Wheat costs 30 to buy and brings 20 here: 1000 - 3 × 30 = 910 after buying, and 910 + 20 = 930
 * after selling one.
 */
const start = fair()
const bought = applyCommand(start, ana, buying(start))
const sold = applyCommand(bought, ana, selling(bought))

test('what was bought in other seasons and cities is sold together, and comes back', () => {
  const [sacks] = bought.holdings
  // Differs from the bought lot in price and in its note of where it came from, yet still counts
  // as the same goods for a sale.
  const dearer = { ...sacks, id: 'dearer', unitCopper: 99, notes: 'sack; acquired at a merchant.' } as Holding
  // A note in somebody's own words keeps a lot out of a sale that names another lot.
  const keepsake = { ...dearer, id: 'keepsake', notes: 'From the first harvest.' }
  // Three lots of three make nine sacks, but only six may be sold together. The table is frozen,
  // so a command that wrote into its input would throw.
  const hoard = deepFreeze({ ...bought, holdings: [...bought.holdings, dearer, keepsake] })
  expect(() => applyCommand(hoard, ana, selling(hoard, 7))).toThrow('Sell an owned, unreserved lot')
  // Five sacks take all three of 'b-goods' and two of 'dearer', at 20 each whatever they had cost.
  const after = applyCommand(hoard, ana, selling(hoard, 5))
  expect(money(after, 'ana') - money(hoard, 'ana')).toBe(100)
  expect(after.holdings.map(({ id, quantity }) => [id, quantity])).toEqual([
    ['dearer', 1],
    ['keepsake', 3],
  ])
  // The sale drew on two lots, so the sum shows that both came back: 1 + 3 left over and 5
  // returned make 9.
  const back = applyCommand(after, dm, undoing(after, 's'))
  expect(back.holdings.reduce((sum, { quantity }) => sum + quantity, 0)).toBe(9)
})

test('goods, stock and money change hands together, and go back together', () => {
  expect([start, bought, sold].map(balances)).toEqual([
    [1000, 100, 10, undefined],
    [910, 190, 7, 3],
    [930, 170, 8, 2],
  ])
  // Each trade writes two lines whose amounts cancel out, one for each purse.
  expect(bought.ledger.map(({ summary, copper, purseId }) => [purseId, copper, summary])).toEqual([
    ['ana', -90, 'Corn Exchange: bought 3 × sack of Wheat'],
    ['chest', 90, 'Corn Exchange: bought 3 × sack of Wheat'],
  ])
  // This is the same command ID again, which would give a second receipt the ID 'b'.
  expect(() => applyCommand(bought, ana, buying(bought))).toThrow('already has a market receipt.')
  // The lot now holds two sacks where the purchase left three, so the sale has to be taken back
  // first.
  expect(() => applyCommand(sold, dm, undoing(sold, 'b'))).toThrow(
    'The traded items have changed or left this account. Record a compensating payment',
  )

  // With the sale undone the lot is whole again, and the purchase can be undone next.
  const unsold = applyCommand(sold, dm, undoing(sold, 's'))
  expect(unsold.holdings).toEqual(bought.holdings)
  // One of its lines will do as well.
  const leg = unsold.ledger.find(({ id }) => id === 'b-treasury')
  const target = { kind: 'ledger', id: 'b-treasury' }
  // Aiming at the treasury's ledger line undoes the whole trade, not that line alone. What was
  // seen must then be the line and not the receipt.
  const undone = applyCommand(
    unsold,
    dm,
    unchecked({ ...undoing(unsold, 'b', 'v'), target, before: canonicalJson(leg) }),
  )
  expect(balances(undone)).toEqual(balances(start))
  // Corrections are added as receipts of the opposite direction that name what they reverse; the
  // first two stay in place.
  expect(undone.journal.tradeEconomy?.receipts.map(({ direction, reversalOf }) => [direction, reversalOf])).toEqual([
    ['buy', undefined],
    ['sell', undefined],
    ['buy', 's'],
    ['sell', 'b'],
  ])
  // Undoing twice is no error. The very same ledger array comes back, which shows that nothing was
  // written.
  expect(applyCommand(undone, dm, undoing(undone, 'b', 'w')).ledger).toBe(undone.ledger)
})

const withOffer = (fields: object) =>
  fair({ economy: { exchanges: [{ ...corner, offers: [{ ...wheatOffer, ...fields }] }] } })
const at = (currentLocationId: string) => ({
  ...start.journal.market,
  locations: start.journal.market?.locations ?? [],
  currentLocationId,
})
/**
 * An exchange without a location is bound to no single place, but still asks that the party be in
 * a city.
 */
const global = { ...corner, locationId: null }

describe('a trade', () => {
  // Every row changes one thing about a purchase of three that would otherwise go through. At an
  // ask of 400, for example, it costs 1200 and the purse holds 1000.
  test.each<[string, CampaignTable, object, string]>([
    ['of more than there is', start, { quantity: 11 }, 'The exchange has insufficient stock.'],
    ['that nobody can pay', withOffer({ askCopper: 400 }), {}, 'The buyer has insufficient funds.'],
    [
      'at a closed exchange',
      fair({ economy: { exchanges: [{ ...corner, open: false }] } }),
      {},
      'exchange is unavailable.',
    ],
    [
      'at one that players don’t see',
      fair({ economy: { exchanges: [{ ...corner, visible: false }] } }),
      {},
      'exchange is unavailable.',
    ],
    [
      'of goods nobody trades in',
      fair({ economy: { commodities: [{ ...wheat, active: false }] } }),
      {},
      'exchange is unavailable.',
    ],
    ['from elsewhere', fair({ journal: { market: at('mill') } }), {}, "Visit the exchange's location to trade."],
    [
      'everywhere but in cities',
      fair({ economy: { exchanges: [global] }, journal: { market: at('mill') } }),
      {},
      'Visit a city',
    ],
    [
      'from elsewhere as a player likes',
      start,
      { overrideLocation: true },
      'Only the DM can override physical presence.',
    ],
    ['from another’s purse', start, { purseId: 'fund' }, 'Trade only from an assigned party or character account.'],
    ['on old terms', start, { before: wheatTerms(withOffer({ askCopper: 29 })).before }, 'The seasonal quote changed.'],
    [
      'of an exchange whose treasury somebody plays',
      fair({ purses: [purse(), purse({ id: 'chest' })] }),
      {},
      'its own non-party NPC treasury',
    ],
    [
      'into a house that stores nothing',
      start,
      { propertyId: 'barn' },
      'The destination needs active usable property storage.',
    ],
  ])('%s is refused', (_, table, fields, sentence) => {
    // The row's fields are spread last, so they win over the default quantity, purse and terms.
    expect(() => applyCommand(table, ana, buying(table, 3, fields))).toThrow(sentence)
  })

  // Rows begin after the purchase and sell one sack for 20, more than the 9 copper that the first
  // row's treasury holds.
  test.each<[string, CampaignTable, object, string]>([
    [
      'than the treasury can pay',
      { ...bought, purses: [purse(), purse({ id: 'chest', control: 'npc', nonParty: true, copper: 9 })] },
      {},
      'The exchange treasury cannot afford',
    ],
    ['than somebody has', bought, { quantity: 4 }, 'Sell an owned, unreserved lot'],
    [
      'of the party’s treasure',
      { ...bought, holdings: bought.holdings.map((lot) => ({ ...lot, pool: { at: 1, source: 'dm' } as const })) },
      {},
      'This item is in the treasure pool.',
    ],
    [
      'of what only looks like wheat',
      { ...bought, holdings: bought.holdings.map(({ commodityId: _, ...lot }) => lot) },
      {},
      'Sell an owned, unreserved lot',
    ],
  ])('sells no more %s', (_, table, fields, sentence) => {
    expect(() => applyCommand(table, ana, selling(table, 1, fields))).toThrow(sentence)
  })

  // The two ledger lines are those of the purchase. A receipt of zero copper has none, and its
  // correction must accept that.
  test('at a bid of nothing moves goods and no money, and can be taken back', () => {
    const free = withOffer({ bidCopper: 0 })
    const own = applyCommand(free, ana, buying(free))
    const given = applyCommand(own, ana, selling(own, 3))
    expect([given.holdings, given.ledger.length, stockOf(given)]).toEqual([[], 2, 10])
    expect(applyCommand(given, dm, undoing(given, 's')).holdings).toEqual(own.holdings)
  })

  // The player's copy shows the treasury as empty, so a preview can't refuse a sale for lack of
  // funds there. The copy must still end with the same goods, purse and stock as the real table.
  test('shows on a player’s own copy at once, though that doesn’t tell what a treasury holds', () => {
    const own = playerView(bought, ana)
    expect(money(own, 'chest')).toBe(0)
    // The terms are taken from the full table, and the purchase gets the ID 'c' because 'b' has
    // its receipt already.
    for (const order of [selling(bought, 3), buying(bought, 1, { id: 'c' })]) {
      const shown = applyCommand(own, ana, order, { preview: true })
      const told = playerView(applyCommand(bought, ana, order), ana)
      expect(shown.holdings).toEqual(told.holdings)
      expect([money(shown, 'ana'), stockOf(shown)]).toEqual([money(told, 'ana'), stockOf(told)])
    }
  })

  // The exchange's name must not reach players by any way, so the whole view is searched as text,
  // besides the ledger line and the note on the goods.
  test('that the DM makes at a hidden exchange tells players of a merchant', () => {
    const secret = fair({ economy: { exchanges: [{ ...corner, visible: false }] } })
    const traded = applyCommand(secret, dm, buying(secret))
    expect(JSON.stringify(playerView(traded, ana))).not.toContain('Corn')
    expect(traded.ledger[0]?.summary).toBe('A merchant: bought 3 × sack of Wheat')
    expect(traded.holdings[0]?.notes).toBe('sack; acquired at a merchant.')
  })
})
