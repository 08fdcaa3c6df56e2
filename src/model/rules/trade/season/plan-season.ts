/*
 * Works out a proposal for a season from the table and the rolls prepared for it, without changing
 * either. The trade of the ending season is summed up first, then hardship is applied to the
 * realm, and the offers are reckoned under that worsened realm. The rolls have to be prepared
 * beforehand, since a missing one refuses the plan. Classic mode stops before all this and keeps
 * the offers as they are.
 */
import { clamp } from '../../../base/clamp.ts'
import { maxCopper } from '../../../base/money/coins.ts'
import { Exact } from '../../../base/money/exact.ts'
import { must, refuse } from '../../../base/refusal.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { RealmConditions } from '../../../records/realm.ts'
import type { Commodity } from '../../../records/trade/commodity.ts'
import { readNextSeason } from '../../../records/trade/next-season.ts'
import { readTradeEconomy, type TradeEconomy } from '../../../records/trade/trade-economy.ts'
import type { TradeEconomySettings } from '../../../records/trade/trade-economy-settings.ts'
import type { ExchangeOffer, TradeExchange } from '../../../records/trade/trade-exchange.ts'
import type { SeasonQuote } from '../../../records/trade/trade-season.ts'
import { categoryFactor, listPrice } from '../../prices/list-price.ts'
import { normalizeRealm, seasonNames } from '../../prices/realm-conditions.ts'
import { bidFor } from '../exchange-offer.ts'
import { tradeEconomyFingerprint } from '../trade-fingerprints.ts'
import { offerDrawKey } from './season-draws.ts'

/** What a season is worked out from. */
interface Coming {
  settings: TradeEconomySettings
  realm: RealmConditions
  /**
   * Gives the prepared roll of 1 to 100 for a key, and refuses when there is none.
   */
  roll: (key: string) => number
}

type Feedback = SeasonQuote['feedback'][number]

const winter = 0

/** What the next season, or the chosen one, would bring, by the rolls that are prepared. Nothing changes by it. */
export function planTradeSeason(table: CampaignTable, id: string, chosen?: number): SeasonQuote {
  const economy = readTradeEconomy(table.journal.tradeEconomy)
  const { settings, epoch: fromEpoch, commodities, exchanges } = economy
  must(settings.enabled, "Enable this campaign's trade economy before planning a season.")
  const now = normalizeRealm(table.realm)
  // After the last season comes index 0 again. A chosen 0 counts as a choice, which is why this
  // tests for undefined and not for falsy.
  const season = chosen ?? (now.season + 1) % seasonNames.length
  const draws = readNextSeason(table.journal.nextSeason).draws.filter(({ epoch }) => epoch === fromEpoch + 1)
  const rolls = new Map(draws.map(({ key, roll }) => [key, roll]))
  const roll = (key: string) => rolls.get(key) ?? refuse('Seasonal rolls are missing. Prepare a fresh DM preview.')

  const feedback = tradedSince(economy)
  const plan = { id, before: tradeEconomyFingerprint(table), fromEpoch, season, mode: settings.mode, draws, feedback }
  const calm = { ...now, season }
  if (settings.mode === 'classic')
    return { ...plan, realm: calm, exchanges, hardship: 'Classic Mode: DM settings and quotes retained.' }

  const { realm, hardship } = withHardship({ settings, realm: calm, roll })
  const goods = new Map(commodities.map((commodity) => [commodity.id, commodity]))
  // One iterator runs through the offers of all exchanges, relying on tradedSince to list them in
  // the same order. It has to advance for inactive goods too, so it comes before the early return;
  // otherwise later offers would get their neighbours' figures.
  const traded = feedback.values()
  const next = exchanges.map((exchange) => ({
    ...exchange,
    offers: exchange.offers.map((offer) => {
      const { value } = traded.next()
      const commodity = goods.get(offer.commodityId)
      if (!value || !commodity?.active) return offer
      return nextOffer({ settings, realm, roll }, { exchange, commodity, offer, traded: value })
    }),
  }))
  return { ...plan, realm, exchanges: next, hardship }
}

/** Chance may bring a new hardship; the worse of it and of what there is already remains. */
function withHardship({ settings, realm, roll }: Coming): { realm: RealmConditions; hardship: string } {
  const { hardshipChance, hardshipTypes: types } = settings
  // With a set chance of 10, winter, war at 1 and no plague this is 10 + 10 + 5 = 25, so a roll of
  // 25 or less brings hardship.
  const chance = hardshipChance + (realm.season === winter ? 10 : 0) + 5 * (realm.war + realm.plague)
  // Taking 1 off the roll keeps 100 inside the list: of three types, rolls 1 to 34 give the first,
  // 35 to 67 the second and 68 to 100 the third.
  const type =
    types.length > 0 && roll('hardship') <= chance
      ? types[Math.floor(((roll('hardship-type') - 1) * types.length) / 100)]
      : undefined
  if (!type) return { realm, hardship: 'No new hardship; existing DM conditions retained.' }
  // In hundredths, so that nothing but two digits is left.
  const severity = roll('hardship-severity') * 2
  // Roads run the other way: lower is worse, hence the minimum. A roll of 60 makes a severity of
  // 120, which means 0.8 for roads and 1.2 for any other type.
  const value = type === 'roads' ? Math.min(realm.roads, (200 - severity) / 100) : Math.max(realm[type], severity / 100)
  return { realm: { ...realm, [type]: value }, hardship: `${type}: ${value} (recorded d100; DM may override).` }
}

interface Traded {
  exchange: TradeExchange
  commodity: Commodity
  offer: ExchangeOffer
  traded: Feedback
}

function nextOffer({ settings, realm, roll }: Coming, { exchange, commodity, offer, traded }: Traded): ExchangeOffer {
  const { volatility, minMultiplier, maxMultiplier } = settings
  // The share of the target stock that was bought on balance, at most all of it either way. With a
  // target of 50, 30 bought and 10 sold, it is 0.4 of the feedback setting. A target of 0 counts
  // as 1, so nothing is divided by zero.
  const net = clamp((traded.bought - traded.sold) / Math.max(1, offer.targetStock), -1, 1) * settings.feedback
  const factor = categoryFactor(commodity.category, realm)
  // Spreads a roll evenly around zero: 1 gives minus the full volatility, 100 plus the full
  // volatility.
  const swing = (index: 'supply' | 'demand') =>
    ((roll(offerDrawKey(exchange.id, commodity.id, index)) - 50.5) / 49.5) * volatility
  const next = { ...offer }
  if (!offer.lockIndices) {
    // Buying lowers supply and raises demand. The lower bound of 1 matters beyond this line, as
    // the price divides by supply. Locked indices keep their old values but still drive stock and
    // price below.
    next.supply = Math.round(clamp(100 / factor + swing('supply') - net, 1, 1000))
    next.demand = Math.round(clamp(100 * factor + swing('demand') + net, 1, 1000))
  }
  // Sets the stock anew from the target, whatever was left: a target of 50 at a supply of 72 gives
  // 36.
  if (!offer.lockStock) next.stock = Math.round(clamp((offer.targetStock * next.supply) / 100, 0, offer.capacity))
  if (!offer.lockPrice) {
    const list = listPrice(commodity.baseCopper, {
      wealth: 'modest',
      rarity: 'common',
      priceScale: 1,
      category: commodity.category,
      realm,
    })
    // Unlocked indices already carry the factor: at 1.25, without swing or trade, they are 125 and
    // 80, and the root of their ratio is 1.25 again. Dividing by the factor cancels that, so the
    // ask stays at the list price.
    const wanted = (list * Math.sqrt(next.demand / next.supply)) / Math.max(0.01, factor)
    const limit = (multiplier: number) => Exact.of(list).times(multiplier).round()
    // The upper limits are applied last and win over the minimum of 1. A list price of 1 cp with a
    // maximum multiplier of 0.4 rounds to 0, which the check below refuses.
    const ask = Math.min(Math.max(1, Math.round(wanted), limit(minMultiplier)), maxCopper, limit(maxMultiplier))
    must(
      ask >= 1,
      `${commodity.name} at ${exchange.name}: the price limits leave less than 1 cp. Raise the maximum price multiplier.`,
    )
    next.askCopper = ask
    next.bidCopper = bidFor(ask, settings)
  }
  return next
}

const mostUnits = 1_000_000_000

/** How much of each offer was bought and sold in the season that ends, in the offers' order. */
function tradedSince({ epoch, exchanges, receipts }: TradeEconomy): Feedback[] {
  const keyOf = (exchangeId: string, commodityId: string) => `${exchangeId} ${commodityId}`
  const sums = new Map<string, { buy: number; sell: number }>()
  for (const receipt of receipts) {
    if (receipt.epoch !== epoch) continue
    const key = keyOf(receipt.exchangeId, receipt.commodityId)
    const sum = sums.get(key) ?? { buy: 0, sell: 0 }
    sum[receipt.direction] = Math.min(mostUnits, sum[receipt.direction] + receipt.quantity)
    sums.set(key, sum)
  }
  return exchanges.flatMap(({ id: exchangeId, offers }) =>
    offers.map(({ commodityId }) => {
      // An offer without trade still gets an entry of zeros, so that the list matches the offers
      // one to one. Receipts for goods no longer offered drop out.
      const { buy: bought, sell: sold } = sums.get(keyOf(exchangeId, commodityId)) ?? { buy: 0, sell: 0 }
      return { exchangeId, commodityId, bought, sold }
    }),
  )
}
