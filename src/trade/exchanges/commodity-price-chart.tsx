/*
 * Draws recorded ask and bid prices as SVG lines, small for a row or large with dots and labels,
 * and lists them as a table. Both drawings first cut the points to the seasons they show, then fit
 * a scale to just those, then hand points and scale to the same line drawing. The points have to
 * come in ascending order of epoch, since the first and last are taken as the ends of the time
 * axis and gaps are found by comparing neighbours. The only state is the large chart's choice of
 * range.
 */
import { useState } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CommodityQuoteRow, PricePoint } from '#model/rules/trade/commodity-quote-rows.ts'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import './price-chart.css'

/**
 * The bounds are in copper and already include the room above and below; x and y turn a season and
 * a price into drawing units.
 */
interface ChartScale {
  lower: number
  upper: number
  x: (epoch: number) => number
  y: (copper: number) => number
}

/** Fits prices into a drawing, with some room above and below them. */
function chartScale(points: readonly PricePoint[], width: number, height: number, margin = 4): ChartScale {
  // Without points Math.max and Math.min would give infinities, so 0 and 1 stand in and the scale
  // stays finite.
  const prices = points.length > 0 ? points.flatMap(({ askCopper, bidCopper }) => [askCopper, bidCopper]) : [0, 1]
  const [most, least] = [Math.max(...prices), Math.min(...prices)]
  // Level prices would make a span of 0 and later a division by zero, so it is at least a tenth of
  // the highest price, and at least 1. Ask 30 and bid 20 give 10, hence bounds of 18.5 and 31.5; a
  // steady 100 also gives 10, hence 98.5 and 101.5.
  const span = Math.max(most - least, most * 0.1, 1)
  // Prices near zero get less room below, so that the axis never shows a negative price.
  const lower = Math.max(0, least - 0.15 * span)
  const upper = most + 0.15 * span
  const first = points[0]?.epoch ?? 0
  // At least 1, so that a single season doesn't divide by zero; it then sits at the left margin.
  const seasons = Math.max((points.at(-1)?.epoch ?? first) - first, 1)
  return {
    lower,
    upper,
    // Places go by epoch and not by index, so a missing season keeps its width. With seasons 3 to
    // 7, a width of 520 and a margin of 18, season 3 is at 18, season 5 at 260 and season 7 at
    // 502.
    x: (epoch) => margin + ((epoch - first) / seasons) * (width - 2 * margin),
    // SVG counts downwards, so the share is taken off the height: the upper bound lands on the top
    // margin, the lower one on the bottom margin.
    y: (copper) => height - margin - ((copper - lower) / (upper - lower)) * (height - 2 * margin),
  }
}

interface CommodityPriceLinesProps {
  points: readonly PricePoint[]
  scale: ChartScale
  dots?: boolean
}

/** The ask solid, the bid dashed. A season that wasn't recorded leaves a gap. */
function CommodityPriceLines({ points, scale, dots = false }: CommodityPriceLinesProps) {
  // Consecutive seasons share a run, and each run becomes a line of its own: epochs 1, 2 and 4
  // give the runs 1–2 and 4. A run of one point has no line to show, so only the dots make it
  // visible.
  const runs: PricePoint[][] = []
  for (const point of points) {
    const run = runs.at(-1)
    if (run?.at(-1)?.epoch === point.epoch - 1) run.push(point)
    else runs.push([point])
  }
  const lines = [
    { className: 'price-ask', priceOf: ({ askCopper }: PricePoint) => askCopper },
    { className: 'price-bid', priceOf: ({ bidCopper }: PricePoint) => bidCopper },
  ]
  return lines.map(({ className, priceOf }) => (
    <g key={className} className={className}>
      {runs.map((run) => (
        <polyline
          key={run[0]?.epoch}
          points={run.map((point) => `${round(scale.x(point.epoch))},${round(scale.y(priceOf(point)))}`).join(' ')}
        />
      ))}
      {dots &&
        points.map((point) => (
          <circle key={point.epoch} cx={round(scale.x(point.epoch))} cy={round(scale.y(priceOf(point)))} r="3" />
        ))}
    </g>
  ))
}

/**
 * One decimal is enough for a coordinate and keeps the markup short: 12.345 becomes 12.3.
 */
const round = (place: number) => Math.round(place * 10) / 10

const recentSeasons = 12

/** The latest prices, small enough for a row. */
export function PriceSparkline({ points }: Pick<CommodityQuoteRow, 'points'>) {
  // The scale is fitted to these seasons alone, so an old peak can't flatten the curve. No points
  // leave an empty drawing.
  const recent = points.slice(-recentSeasons)
  return (
    <svg className="price-curve" viewBox="0 0 100 30" aria-hidden>
      <CommodityPriceLines points={recent} scale={chartScale(recent, 100, 30)} />
    </svg>
  )
}

interface CommodityPriceChartProps extends Pick<CommodityQuoteRow, 'points' | 'commodity'> {
  dm: boolean
}

/** What a good cost from season to season; without any, the reason why. */
export function CommodityPriceChart({ points, commodity, dm }: CommodityPriceChartProps) {
  const [range, setRange] = useState<'recent' | 'all'>('recent')
  const shown = range === 'recent' ? points.slice(-recentSeasons) : points
  // Both are missing only when there are no points at all, as either range keeps the latest ones.
  const [first, last] = [shown[0], shown.at(-1)]
  if (!first || !last)
    return (
      <p className="say hint price-none">
        {dm
          ? 'No readable seasonal price history for this good and unit. Approve a market season to begin recording.'
          : 'Seasonal history is private. Current exchange quotes, stock and indices are shown above.'}
      </p>
    )
  // The margin of 18 matches the grid path below, which runs from 18 to 502 in a width of 520;
  // change them together. A switch of range refits both axes.
  const scale = chartScale(shown, 520, 200, 18)
  return (
    <section aria-label="Recorded commodity prices" className="price-history">
      <div className="price-history-head">
        <h4 className="caps">Seasonal price history</h4>
        <p className="price-key">
          <span className="read-aloud">━ </span>
          <i className="price-key-ask" />
          Ask
          <span className="read-aloud"> ┄ </span>
          <i className="price-key-bid" />
          Bid
        </p>
      </div>
      <div className="price-plot">
        <span className="price-top">{formatCopper(Math.round(scale.upper))}</span>
        <span className="price-unit">Per {commodity.unit} · approved quotes</span>
        <svg
          className="price-curve"
          viewBox="0 0 520 200"
          role="img"
          aria-label={`Approved ask and bid prices for ${commodity.name}, seasons ${first.epoch} to ${last.epoch}`}
        >
          <path className="price-grid" d="M18 30H502M18 80H502M18 130H502M18 180H502" />
          <CommodityPriceLines points={shown} scale={scale} dots />
        </svg>
        <span className="price-bottom">{formatCopper(Math.round(scale.lower))}</span>
      </div>
      <div className="price-span">
        <span>Season {first.epoch}</span>
        {points.length > recentSeasons && (
          <span role="group" aria-label="Chart range" className="price-range">
            <button type="button" aria-pressed={range === 'recent'} onClick={() => setRange('recent')}>
              Recent 12
            </button>
            <button type="button" aria-pressed={range === 'all'} onClick={() => setRange('all')}>
              All recorded
            </button>
          </span>
        )}
        <span>Season {last.epoch}</span>
      </div>
    </section>
  )
}

/** The same prices as figures. */
export function RecordedQuotes({ points, commodity }: Pick<CommodityQuoteRow, 'points' | 'commodity'>) {
  // The chart above already says why there is nothing, so no empty table follows.
  if (points.length === 0) return null
  return (
    <Disclosure variant="inline" summary={`Recorded quote data · ${points.length}`}>
      <table className="price-table">
        <caption className="small hint">Prices per {commodity.unit}</caption>
        <thead>
          <tr>
            <th scope="col">Season</th>
            <th scope="col">Ask</th>
            <th scope="col">Bid</th>
          </tr>
        </thead>
        <tbody>
          {points.map(({ epoch, askCopper, bidCopper }) => (
            <tr key={epoch}>
              <th scope="row">{epoch}</th>
              <td>{formatCopper(askCopper)}</td>
              <td>{formatCopper(bidCopper)}</td>
            </tr>
          ))}
        </tbody>
      </table>
      <p className="small hint">
        Recorded baselines and approved settlements. Gaps stay empty; later DM edits appear in the current quote above.
      </p>
    </Disclosure>
  )
}
