/*
 * Checks the price history and the percentage that commodityQuoteRows draws from past seasons. The
 * season helper writes its records through writePastSeason, and each case sets some of them
 * against a market at epoch 4 where wheat now costs 30. The expected points are pairs of epoch and
 * ask.
 */
import { expect, test } from 'vitest'
import { deepFreeze } from '../../base/frozen.ts'
import type { Commodity } from '../../records/trade/commodity.ts'
import type { PastSeason } from '../../records/trade/past-season.ts'
import { writePastSeason } from './season/write-past-season.ts'
import type { TradeExchange } from '../../records/trade/trade-exchange.ts'
import { corner, wheat, wheatOffer } from '../../testing/fair.ts'
import { realmDefaults as realm } from '../prices/realm-conditions.ts'
import { commodityQuoteRows } from './commodity-quote-rows.ts'

const asking = (askCopper: number): TradeExchange => ({ ...corner, offers: [{ ...wheatOffer, askCopper }] })

/** A season that found one price and left another. */
function season(epoch: number, [before, after]: readonly [number, number], goods: Partial<Commodity> = {}): PastSeason {
  const quote = { id: `s${epoch}`, fromEpoch: epoch, season: 1, mode: 'classic' as const, realm, hardship: '' }
  // The quote asks 5 more than what was applied, so a history read from the quote instead of
  // appliedExchanges would miss the expected points.
  return writePastSeason({
    id: quote.id,
    at: epoch,
    day: epoch,
    reason: '',
    source: 'manual',
    realm,
    baseline: { epoch, commodities: [{ ...wheat, ...goods }], exchanges: [asking(before)], realm },
    quote: { ...quote, exchanges: [asking(after + 5)], draws: [], feedback: [] },
    appliedExchanges: [asking(after)],
  })
}

const { snapshot: _, ...unreadable } = season(2, [30, 30])

// The change compares today's ask with what season 3 found, not with the point at epoch 3. In the
// second case that point says 50, but the season found 60, so 30 now is a change of -50.
test.each<[string, PastSeason[], [epoch: number, ask: number][], number | null]>([
  [
    'the market before the first season, then what the DM approved',
    [season(3, [40, 30])],
    [
      [3, 40],
      [4, 30],
    ],
    -25,
  ],
  [
    'what the DM changed between two seasons counts for the change alone',
    [season(2, [40, 50]), season(3, [60, 30])],
    [
      [2, 40],
      [3, 50],
      [4, 30],
    ],
    -50,
  ],
  [
    'a season that is missing leaves a gap',
    [season(0, [20, 25]), season(3, [60, 30])],
    [
      [0, 20],
      [1, 25],
      [3, 60],
      [4, 30],
    ],
    -50,
  ],
  [
    'a season that can’t be read is left out',
    [{ ...unreadable, snapshot: '{}' }, season(3, [60, 30])],
    [
      [3, 60],
      [4, 30],
    ],
    -50,
  ],
  [
    'a price by the barrel is no price by the sack',
    [season(2, [40, 50], { unit: 'barrel' }), season(3, [60, 30], { unit: 'barrel' })],
    [],
    null,
  ],
  [
    'without a last season there is nothing to compare',
    [season(1, [40, 30])],
    [
      [1, 40],
      [2, 30],
    ],
    null,
  ],
])('%s', (_case, pastSeasons, points, change) => {
  const economy = { commodities: [wheat], epoch: 4 }
  // A write to a frozen season throws, so the rows must be gathered without changing the records.
  const [row] = commodityQuoteRows(economy, [asking(30)], deepFreeze(pastSeasons))
  expect(row?.points.map(({ epoch, askCopper }) => [epoch, askCopper])).toEqual(points)
  // The quotients 30/40 and 30/60 are exact in binary, so toBe needs no tolerance.
  expect(row?.changePercent).toBe(change)
})

test('goods that the campaign no longer has are not quoted', () => {
  expect(commodityQuoteRows({ commodities: [], epoch: 0 }, [corner])).toEqual([])
})
