import { sameCanonical } from '../../base/canonical-json.ts'
import { toColumns } from '../../base/columns.ts'
import { isRecord } from '../../base/is-record.ts'
import { listReader } from '../../base/reader.ts'
import { parseOrRefuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { day, id, time } from '../fields.ts'
import { type RealmConditions, realmConditionsSchema } from '../realm.ts'
import type { MarketText, PastSeasonText } from './past-season-text.ts'
import { parseSeasonSnapshot, type SeasonSnapshot } from './season-snapshot.ts'
import { type ExchangeOffer, type TradeExchange, tradeExchangeSchema } from './trade-exchange.ts'
import { type SeasonDraw, seasonDrawSchema, type SeasonQuote, seasonQuoteSchema } from './trade-season.ts'

/** A season that came. */
const pastSeasonSchema = z.strictObject({
  id,
  at: time,
  day,
  /** The number of the season that it ended. */
  epoch: z.int().min(0),
  /** The season of the year that it brought. */
  season: z.int().min(0).max(4),
  source: z.enum(['downtime', 'manual']),
  reason: z.string().max(2000),
  /** The whole market before, as proposed and as the DM let it happen: text, read only for who looks at it. */
  snapshot: z.string(),
})

export type PastSeason = z.infer<typeof pastSeasonSchema>

/** The `pastSeasons` section of the journal, oldest first. */
export const readPastSeasons = listReader(pastSeasonSchema)

/** All that is kept of a season that came. */
export interface SeasonHistoryRecord extends Pick<PastSeason, 'id' | 'at' | 'day' | 'reason' | 'source'> {
  /** The market that it was planned on, where the proposal tells it. */
  baseline?: SeasonSnapshot | undefined
  quote: Omit<SeasonQuote, 'before'>
  appliedExchanges: readonly TradeExchange[]
  /** The conditions that came. */
  realm: RealmConditions
}

export function writePastSeason(record: SeasonHistoryRecord): PastSeason {
  const { id: seasonId, at, day: onDay, reason, source, baseline, quote, appliedExchanges, realm } = record
  const { fromEpoch, mode, season, hardship, exchanges, draws, feedback } = quote
  const text: PastSeasonText = {
    mode,
    season,
    hardship,
    realm: quote.realm,
    ...(!sameCanonical(realm, quote.realm) && { appliedRealm: realm }),
    ...(baseline && {
      baseline: {
        commodities: baseline.commodities,
        realm: baseline.realm,
        market: marketText(baseline.exchanges),
      },
    }),
    proposed: marketText(exchanges, baseline?.exchanges),
    ...(!sameCanonical(appliedExchanges, exchanges) && { applied: marketText(appliedExchanges, exchanges) }),
    draws: toColumns(draws, expectedDraws(fromEpoch, exchanges)),
    feedback: toColumns(feedback, expectedFeedback(exchanges)),
  }
  const snapshot = JSON.stringify(text)
  return { id: seasonId, at, day: onDay, epoch: fromEpoch, season: realm.season, source, reason, snapshot }
}

function marketText(exchanges: readonly TradeExchange[], before: readonly TradeExchange[] = []): MarketText {
  return {
    exchanges: exchanges.map(({ offers, ...exchange }) => ({ ...exchange, offers: offers.length })),
    offers: toColumns(offersOf(exchanges), offersOf(before)),
  }
}

function offersOf(exchanges: readonly TradeExchange[]): ExchangeOffer[] {
  return exchanges.flatMap(({ offers }) => offers)
}

/** What a season is rolled for, in this order. */
export function seasonDrawKeys(exchanges: readonly TradeExchange[]): string[] {
  const offered = exchanges.flatMap(({ id: exchangeId, offers }) =>
    offers.flatMap(({ commodityId }) => [
      offerDrawKey(exchangeId, commodityId, 'supply'),
      offerDrawKey(exchangeId, commodityId, 'demand'),
    ]),
  )
  return ['hardship', 'hardship-type', 'hardship-severity', ...offered]
}

export function offerDrawKey(exchangeId: string, commodityId: string, index: 'supply' | 'demand'): string {
  return `${exchangeId}:${commodityId}:${index}`
}

export function expectedDraws(fromEpoch: number, exchanges: readonly TradeExchange[]): SeasonDraw[] {
  return seasonDrawKeys(exchanges).map((key) => ({ epoch: fromEpoch + 1, key, roll: 0, source: 'local' }))
}

export function expectedFeedback(exchanges: readonly TradeExchange[]): SeasonQuote['feedback'] {
  return exchanges.flatMap(({ id: exchangeId, offers }) =>
    offers.map(({ commodityId }) => ({ exchangeId, commodityId, bought: 0, sold: 0 })),
  )
}

/** What older versions kept inside the trade economy, where every trade wrote all of it again. */
const olderSeasonsSchema = z.object({
  draws: z.array(seasonDrawSchema).default([]),
  pendingSeason: seasonQuoteSchema.optional(),
  history: z
    .array(
      z.strictObject({
        ...pastSeasonSchema.pick({ id: true, at: true, day: true, reason: true, source: true }).shape,
        quote: seasonQuoteSchema,
        appliedExchanges: z.array(tradeExchangeSchema),
        realm: realmConditionsSchema,
      }),
    )
    .default([]),
})

/** The stored journal with its seasons in sections of their own. */
export function withSeasonsApart(journal: Partial<Record<string, unknown>>): Partial<Record<string, unknown>> {
  const { tradeEconomy } = journal
  if (!isRecord(tradeEconomy) || !Object.keys(olderSeasonsSchema.shape).some((name) => name in tradeEconomy))
    return journal
  const { draws: _d, pendingSeason: _p, history: _h, ...economy } = tradeEconomy
  const { draws, pendingSeason: pending, history } = parseOrRefuse(olderSeasonsSchema, tradeEconomy)
  const settled = new Set(history.map(({ quote }) => quote.fromEpoch + 1))
  const open = draws.filter(({ epoch }) => !settled.has(epoch))
  const past = history.map((record) => writePastSeason({ ...record, baseline: parseSeasonSnapshot(record.quote) }))
  return {
    ...journal,
    tradeEconomy: economy,
    ...((open.length > 0 || pending) && { nextSeason: { draws: open, ...(pending && { pending }) } }),
    ...(past.length > 0 && { pastSeasons: past }),
  }
}
