/*
 * Builds random trade commands: defining goods, opening and funding exchanges, linking holdings
 * and shop stock to goods, buying, selling, and voiding a receipt. Makers that define or link work
 * through `ownTrade`, limited to ids made here, while `someOffer` draws from every exchange. What
 * the journal holds decides how far a run gets, as offers need both goods and an exchange.
 * Purchases and sales come in two forms, the second wrapped by `inPerson`.
 */
import { canonicalJson } from '../../base/canonical-json.ts'
import { coinsToCopper } from '../../base/money/coins.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { marketCategories } from '../../records/trade/market-category.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readTradeEconomy } from '../../records/trade/trade-economy.ts'
import { groupPlace } from '../../rules/party/party-groups.ts'
import { stockLinkFingerprint, tradeQuoteFingerprint } from '../../rules/trade/trade-fingerprints.ts'
import type { Chance } from './chance.ts'
import { type CommandMaker, byPlayersAlone } from './command-maker.ts'
import { openShops } from './place-commands.ts'

/** Goods and exchanges made here: others may be secret, and differ where a test compares campaigns. */
const ownTrade = ({ journal }: CampaignTable) => {
  const { commodities, exchanges } = readTradeEconomy(journal.tradeEconomy)
  return {
    goods: commodities.filter(({ id }) => id.startsWith('goods-')),
    exchanges: exchanges.filter(({ id }) => id.startsWith('fair-')),
  }
}

/** What somebody would trade in, and where; now and then at an exchange that players don't know. */
function someOffer({ journal }: CampaignTable, chance: Chance) {
  const economy = readTradeEconomy(journal.tradeEconomy)
  // Flattens all exchanges into pairs of exchange and commodity. An offer whose commodity is no
  // longer found yields an empty list and drops out.
  const offers = economy.exchanges.flatMap((exchange) =>
    exchange.offers.flatMap(({ commodityId }) => {
      const commodity = economy.commodities.find(({ id }) => id === commodityId)
      return commodity ? { exchange, commodity } : []
    }),
  )
  // Spreading an undefined pick gives an empty object, so with no offers both names are undefined
  // and the fingerprint becomes an empty string.
  const { exchange, commodity } = { ...chance.pick(offers) }
  const before = exchange && commodity ? tradeQuoteFingerprint(economy, exchange, commodity) : ''
  return { exchangeId: exchange?.id, commodityId: commodity?.id, before }
}

/**
 * A draw of 0 makes the last spread a spread of the number 0, which adds no key, so the override
 * is missing rather than false.
 */
const somePurchase: CommandMaker<'trade-buy'> = (table, chance) => ({
  kind: 'trade-buy',
  ...someOffer(table, chance),
  purseId: chance.pick(table.purses.filter(({ nonParty }) => !nonParty))?.id,
  quantity: 1 + chance.below(5),
  ...(chance.below(3) && { overrideLocation: true }),
})

const someSale: CommandMaker<'trade-sell'> = (table, chance) => {
  const offer = someOffer(table, chance)
  const lot = chance.pick(table.holdings.filter(({ commodityId }) => commodityId === offer.commodityId))
  // The amount runs from 1 to all of the lot: with 4 in it, draws of 0 to 3 give 1 to 4. Without a
  // lot it is 1.
  const quantity = 1 + chance.below(lot?.quantity ?? 1)
  return {
    kind: 'trade-sell',
    ...offer,
    holdingId: lot?.id,
    quantity,
    ...(chance.below(3) && { overrideLocation: true }),
  }
}

/** Players go to the exchange themselves. */
const inPerson = (maker: CommandMaker<'trade-buy' | 'trade-sell'>) =>
  byPlayersAlone((table, chance) => ({ ...maker(table, chance), overrideLocation: undefined }))

/** Goods are defined, exchanges opened, and people trade there. */
export const randomTradeCommands = [
  (table, chance) => {
    // A draw of 0 defines goods anew, as does an empty list. Known goods keep their id and unit,
    // while name, category, price and weight are drawn again.
    const known = chance.below(3) ? chance.pick(ownTrade(table).goods) : undefined
    const commodity = {
      id: known?.id ?? `goods-${chance.below(9)}`,
      name: `Cloth ${chance.below(9)}`,
      unit: known?.unit ?? 'bale',
      description: '',
      category: chance.pick(marketCategories),
      baseCopper: 1 + chance.below(90),
      weight: chance.below(9),
      active: chance.below(9) > 0,
    }
    return { kind: 'trade-commodity', before: known ?? null, commodity, reason: 'New goods' }
  },
  (table, chance) => {
    const { goods, exchanges } = ownTrade(table)
    // With two or more exchanges here, one of them is always changed, and the short circuit uses
    // up no draw. With one, a draw of 0 opens another, so this maker stops opening at two.
    const known = exchanges.length > 1 || chance.below(3) ? chance.pick(exchanges) : undefined
    const id = known?.id ?? `fair-${chance.below(1_000_000)}`
    // A new exchange derives its purse id from its own, as in fair-12 and fair-12-chest; a known
    // one must keep the purse it has.
    const purseId = known?.purseId ?? `${id}-chest`
    // All goods made here are offered, with stock redrawn each time. Adding 1 lets the bid reach
    // the base price but not pass it: at 10 copper it is 0 to 10, never above the ask.
    const exchange = {
      id,
      purseId,
      name: `Fair ${chance.below(9)}`,
      locationId: groupPlace(table, mainGroupId).locationId,
      open: chance.below(9) > 0,
      visible: chance.below(5) > 0,
      notes: '',
      offers: goods.map(({ id: commodityId, baseCopper }) => ({
        commodityId,
        stock: chance.below(50),
        targetStock: 50,
        capacity: 100,
        supply: 100,
        demand: 100,
        askCopper: baseCopper,
        bidCopper: chance.below(baseCopper + 1),
      })),
    }
    // Only a new exchange brings a treasury; for a known one the key is left out, and its money
    // changes through the funding command below.
    const treasury = known ? {} : { treasury: { name: 'A chest', copper: chance.below(9000) } }
    return { kind: 'trade-exchange', before: known ?? null, exchange, ...treasury, reason: 'A fair' }
  },
  (table, chance) => {
    const { id: exchangeId, purseId } = { ...chance.pick(ownTrade(table).exchanges) }
    const treasury = table.purses.find(({ id }) => id === purseId)
    // Coins are compared as one total in copper, so their mix doesn't matter. An exchange whose
    // purse isn't found counts as 0.
    const beforeCopper = treasury ? coinsToCopper(treasury.coins) : 0
    return { kind: 'trade-funding', exchangeId, beforeCopper, copper: chance.below(20_000), reason: 'Taxes' }
  },
  (table, chance) => {
    const holding = chance.pick(table.holdings.filter(({ id }) => id === 'rope' || id === 'ring'))
    const commodityId = chance.pick(ownTrade(table).goods)?.id
    return { kind: 'trade-bind', holdingId: holding?.id, before: holding?.commodityId ?? null, commodityId }
  },
  (table, chance) => {
    const line = chance.pick(table.stock.filter(({ shopId }) => openShops.some((id) => id === shopId)))
    const { goods, exchanges } = ownTrade(table)
    // A draw of 0 undoes the link, setting both ids to null together. Otherwise exchange and goods
    // are drawn separately.
    const link = chance.below(4)
      ? { exchangeId: chance.pick(exchanges)?.id, commodityId: chance.pick(goods)?.id }
      : { exchangeId: null, commodityId: null }
    return { kind: 'trade-stock-link', stockId: line?.id, before: line ? stockLinkFingerprint(line) : '', ...link }
  },
  somePurchase,
  inPerson(somePurchase),
  someSale,
  inPerson(someSale),
  ({ journal }, chance) => {
    // Chooses among the last four receipts, or all if there are fewer. With no receipt the target
    // id is "none".
    const receipt = chance.pick(readTradeEconomy(journal.tradeEconomy).receipts.slice(-4))
    const target = { kind: 'trade' as const, id: receipt?.id ?? 'none' }
    return { kind: 'ledger-void', target, before: canonicalJson(receipt), reason: 'A slip' }
  },
] as const satisfies readonly CommandMaker[]
