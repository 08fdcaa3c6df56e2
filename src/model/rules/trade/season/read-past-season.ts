/*
 * Turns the stored text of a past season back into whole markets. Both the older and the present
 * form are first brought to one shape. The offers are then unpacked in a fixed order, because each
 * market is read against the one before it: baseline, proposal, and what was applied. Without an
 * applied market, the proposal counts as what came.
 */
import { fromColumns } from '../../../base/columns.ts'
import { deepFreeze } from '../../../base/frozen.ts'
import { parseOrRefuse } from '../../../base/refusal.ts'
import { remembered } from '../../../base/remembered.ts'
import { z } from '../../../base/schema.ts'
import { realmConditionsSchema } from '../../../records/realm.ts'
import type { PastSeason } from '../../../records/trade/past-season.ts'
import { type MarketText, type PastSeasonText, pastSeasonTextSchema } from '../../../records/trade/past-season-text.ts'
import { parseSeasonSnapshot } from '../../../records/trade/season-snapshot.ts'
import { exchangeOfferSchema, type TradeExchange, tradeExchangeSchema } from '../../../records/trade/trade-exchange.ts'
import { seasonDrawSchema, seasonFeedbackSchema, seasonQuoteSchema } from '../../../records/trade/trade-season.ts'
import { expectedDraws, expectedFeedback, pastSeasonText, type SeasonHistoryRecord } from './write-past-season.ts'

/** Each season is read once; undefined where its text can't be. */
function readOnce<T>(read: (season: PastSeason) => T): (season: PastSeason) => T | undefined {
  // The catch sits inside what is remembered, so a text that can't be read gives undefined instead
  // of an error. Results are frozen because callers share the same object.
  return remembered((season) => {
    try {
      return deepFreeze(read(season))
    } catch {
      return undefined
    }
  })
}

/** All that is kept of a season that came. */
export const readPastSeason = readOnce(readWhole)

/** What goods cost before a season and after it: a tenth of the work, for whoever looks at all seasons at once. */
export const readSeasonPrices = readOnce(({ snapshot }) => {
  const { baseline, proposed, applied } = readText(snapshot)
  const before = baseline && readMarket(pricesSchema, baseline.market)
  const planned = readMarket(pricesSchema, proposed, before)
  return {
    commodities: baseline?.commodities ?? [],
    before,
    after: applied ? readMarket(pricesSchema, applied, planned) : planned,
  }
})

const { commodityId, askCopper, bidCopper } = exchangeOfferSchema.shape
/**
 * Borrows the fields from the offer's own schema, so prices here obey the same rules as in a full
 * reading.
 */
const pricesSchema = z.object({ commodityId, askCopper, bidCopper })

/** Older versions kept the proposal as it was, with the whole market in its fingerprint. */
const olderTextSchema = z.strictObject({
  quote: seasonQuoteSchema,
  appliedExchanges: z.array(tradeExchangeSchema),
  realm: realmConditionsSchema,
})

function readText(snapshot: string): PastSeasonText {
  const text: unknown = JSON.parse(snapshot)
  // The schema is strict, so a text of the present form fails it and leaves data undefined. Broken
  // JSON throws a line earlier and ends up in readOnce.
  const older = olderTextSchema.safeParse(text).data
  return older
    ? pastSeasonText({ ...older, baseline: parseSeasonSnapshot(older.quote) })
    : parseOrRefuse(pastSeasonTextSchema, text)
}

function readWhole({ id, at, day, epoch, reason, source, snapshot }: PastSeason): SeasonHistoryRecord {
  const text = readText(snapshot)
  // Where no applied realm is stored, the proposal's realm is the one that came.
  const { mode, season, hardship, realm, applied, appliedRealm = realm } = text
  const baseline = text.baseline && {
    epoch,
    commodities: text.baseline.commodities,
    exchanges: readMarket(exchangeOfferSchema, text.baseline.market),
    realm: text.baseline.realm,
  }
  // Has to come before draws and feedback: what they are expected to be is worked out from these
  // exchanges. A season without a baseline is read against an empty market.
  const exchanges = readMarket(exchangeOfferSchema, text.proposed, baseline?.exchanges)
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
    appliedExchanges: applied ? readMarket(exchangeOfferSchema, applied, exchanges) : exchanges,
    realm: appliedRealm,
  }
}

interface Market<Offer> extends Omit<TradeExchange, 'offers'> {
  offers: Offer[]
}

/** Exchanges with as much of their offers as the schema names. */
function readMarket<S extends z.ZodObject>(
  schema: S,
  { exchanges, offers }: MarketText,
  before: readonly Market<z.output<S>>[] = [],
): Market<z.output<S>>[] {
  // The offers of all exchanges lie in one run, so the earlier market is flattened the same way to
  // line up with them.
  const all = fromColumns(
    schema,
    offers,
    before.flatMap((exchange) => exchange.offers),
  )
  // In the text, an exchange's offers is only a count. Counts of 2 and 3 cut the run into 0 to 2
  // and 2 to 5, so the exchanges must stay in their stored order.
  let start = 0
  return exchanges.map((exchange) => ({ ...exchange, offers: all.slice(start, (start += exchange.offers)) }))
}
