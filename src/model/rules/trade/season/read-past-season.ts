import { fromColumns } from '../../../base/columns.ts'
import { deepFreeze } from '../../../base/frozen.ts'
import { parseOrRefuse } from '../../../base/refusal.ts'
import { remembered } from '../../../base/remembered.ts'
import {
  expectedDraws,
  expectedFeedback,
  offersOf,
  type PastSeason,
  type SeasonHistoryRecord,
} from '../../../records/trade/past-season.ts'
import { type MarketText, pastSeasonTextSchema } from '../../../records/trade/past-season-text.ts'
import { exchangeOfferSchema, type TradeExchange } from '../../../records/trade/trade-exchange.ts'
import { seasonDrawSchema, seasonFeedbackSchema } from '../../../records/trade/trade-season.ts'

/** All that is kept of a season that came; undefined when its text can't be read. Each is read once. */
export const readPastSeason = remembered((season: PastSeason): SeasonHistoryRecord | undefined => {
  try {
    return deepFreeze(readText(season))
  } catch {
    return undefined
  }
})

function readText({ id, at, day, epoch, reason, source, snapshot }: PastSeason): SeasonHistoryRecord {
  const text = parseOrRefuse(pastSeasonTextSchema, JSON.parse(snapshot))
  const { mode, season, hardship, realm, applied, appliedRealm = realm } = text
  const baseline = text.baseline && {
    epoch,
    commodities: text.baseline.commodities,
    exchanges: readMarket(text.baseline.market),
    realm: text.baseline.realm,
  }
  const exchanges = readMarket(text.proposed, baseline?.exchanges)
  const draws = fromColumns(seasonDrawSchema, text.draws, expectedDraws(epoch, exchanges))
  const feedback = fromColumns(seasonFeedbackSchema, text.feedback, expectedFeedback(exchanges))
  return {
    id,
    at,
    day,
    reason,
    source,
    baseline,
    quote: { id, fromEpoch: epoch, season, mode, realm, exchanges, draws, hardship, feedback },
    appliedExchanges: applied ? readMarket(applied, exchanges) : exchanges,
    realm: appliedRealm,
  }
}

function readMarket({ exchanges, offers }: MarketText, before: readonly TradeExchange[] = []): TradeExchange[] {
  const all = fromColumns(exchangeOfferSchema, offers, offersOf(before))
  let start = 0
  return exchanges.map((exchange) => ({ ...exchange, offers: all.slice(start, (start += exchange.offers)) }))
}
