/*
 * Turns a settled season into the record that is kept of it, with the details in a JSON snapshot.
 * The text starts from what the quote proposed; the realm and exchanges that came are added only
 * where they differ from it. Offers, draws and feedback are handed to toColumns together with a
 * list of expected rows, which is worked out from the baseline or from the proposed exchanges.
 * Those lists depend on the order of exchanges and offers, so that order is part of what is
 * stored.
 */
import { sameCanonical } from '../../../base/canonical-json.ts'
import { toColumns } from '../../../base/columns.ts'
import type { RealmConditions } from '../../../records/realm.ts'
import type { PastSeason } from '../../../records/trade/past-season.ts'
import type { MarketText, PastSeasonText } from '../../../records/trade/past-season-text.ts'
import type { SeasonSnapshot } from '../../../records/trade/season-snapshot.ts'
import type { ExchangeOffer, TradeExchange } from '../../../records/trade/trade-exchange.ts'
import type { SeasonDraw, SeasonQuote } from '../../../records/trade/trade-season.ts'
import { seasonDrawKeys } from './season-draws.ts'

/** All that is kept of a season that came. */
export interface SeasonHistoryRecord extends Pick<PastSeason, 'id' | 'at' | 'day' | 'reason' | 'source'> {
  /** The market that it was planned on, where the proposal tells it. */
  baseline?: SeasonSnapshot | undefined
  quote: Omit<SeasonQuote, 'before'>
  /**
   * The exchanges as they came, which may differ from those in the quote.
   */
  appliedExchanges: readonly TradeExchange[]
  /** The conditions that came. */
  realm: RealmConditions
}

export function writePastSeason(record: SeasonHistoryRecord): PastSeason {
  const { id, at, day, reason, source, quote, realm } = record
  const snapshot = JSON.stringify(pastSeasonText(record))
  // The epoch is the one that the quote started from, while the season is taken from the realm
  // that came, not from the proposal.
  return { id, at, day, epoch: quote.fromEpoch, season: realm.season, source, reason, snapshot }
}

type Settled = Pick<SeasonHistoryRecord, 'baseline' | 'quote' | 'appliedExchanges' | 'realm'>

/** What the text of a past season holds. */
export function pastSeasonText({ baseline, quote, appliedExchanges, realm }: Settled): PastSeasonText {
  // The quote's realm is left out here because that name already stands for the realm that came.
  const { fromEpoch, mode, season, hardship, exchanges, draws, feedback } = quote
  return {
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
}

/**
 * Offers of all exchanges go into one list, so each exchange keeps only how many are its own: with
 * counts 2 and 3, the first two rows belong to the first exchange and the next three to the
 * second.
 */
function marketText(exchanges: readonly TradeExchange[], before: readonly TradeExchange[] = []): MarketText {
  return {
    exchanges: exchanges.map(({ offers, ...exchange }) => ({ ...exchange, offers: offers.length })),
    offers: toColumns(offersOf(exchanges), offersOf(before)),
  }
}

function offersOf(exchanges: readonly TradeExchange[]): ExchangeOffer[] {
  return exchanges.flatMap(({ offers }) => offers)
}

/** A proposal's rolls and receipts follow its offers: only their numbers are written. */
export function expectedDraws(fromEpoch: number, exchanges: readonly TradeExchange[]): SeasonDraw[] {
  // Draws belong to the epoch that the season leads to: a quote from epoch 4 expects them in epoch
  // 5.
  return seasonDrawKeys(exchanges).map((key) => ({ epoch: fromEpoch + 1, key, roll: 0, source: 'local' }))
}

export function expectedFeedback(exchanges: readonly TradeExchange[]): SeasonQuote['feedback'] {
  return exchanges.flatMap(({ id: exchangeId, offers }) =>
    offers.map(({ commodityId }) => ({ exchangeId, commodityId, bought: 0, sold: 0 })),
  )
}
