/*
 * Draws a day of half-hour readings as two line charts, requests above and errors below, with
 * their totals in words. sparklinePoints turns values into point strings, split wherever a reading
 * is missing, and Lines draws one polyline for each. Missing readings are null and are kept apart
 * from 0 throughout, in the lines as in the totals.
 */
import type { TrafficSeries } from '#contract/accounts/monitor-snapshot.ts'
import { countOf } from '#model/base/text.ts'

type Reading = number | null

/** The lines of a chart, one for each stretch without a gap. The greatest value stays clear of the upper edge. */
export function sparklinePoints(values: readonly Reading[], width: number, height: number) {
  const measured = values.filter((value) => value !== null)
  // Math.max of nothing is -Infinity, so an unmeasured chart gets undefined instead.
  const max = measured.length > 0 ? Math.max(...measured) : undefined
  // At least 1, so that a chart of noughts doesn't divide by zero.
  const top = Math.max(1, max ?? 1)
  // A single value has no distance to a next one, and dividing by length − 1 would be dividing by
  // zero.
  const step = values.length > 1 ? width / (values.length - 1) : width
  // The last run is the open one. Each null opens another, so neighbouring gaps leave empty runs,
  // which are filtered out at the end.
  const runs: string[][] = [[]]
  values.forEach((value, index) => {
    if (value === null) runs.push([])
    else runs.at(-1)?.push(`${tenths(index * step)},${tenths(height - (value / top) * (height - 2))}`)
  })
  return { runs: runs.filter((run) => run.length > 0).map((run) => run.join(' ')), max, measured: measured.length }
}

/**
 * Going back through Number drops a trailing zero: 60.0 is written as 60, while 30.5 stays.
 */
const tenths = (value: number) => Number(value.toFixed(1))

/** Gaps count for nothing; but where nobody measured, nobody knows. */
function total(values: readonly Reading[]): string {
  const measured = values.filter((value) => value !== null)
  return measured.length === 0 ? '—' : measured.reduce((sum, value) => sum + value, 0).toLocaleString()
}

/**
 * Must match the 240 in the viewBox and in the base line's path, or the lines end short of the
 * edge or beyond it.
 */
const width = 240

export function TrafficSparkline({ series }: { series: TrafficSeries | undefined }) {
  if (!series) return <p className="monitor-calm">Traffic chart needs a server update.</p>
  const { halfHour, errorCode } = series
  // A series that is ready but has no half-hour readings counts as unavailable too.
  if (series.state !== 'ready' || !halfHour)
    return <p className="monitor-calm">Traffic chart unavailable ({errorCode ?? 'unavailable'}); not shown as zero.</p>
  const { measured, expected } = halfHour
  const requests = total(halfHour.requests)
  const errors = total(halfHour.errors)
  const name = `Worker requests over the last 24 hours: ${countOf(requests, 'request')} and ${countOf(errors, 'error')} in ${measured} of ${expected} half-hour readings.`
  // Requests use the heights 0 to 40. Errors are 12 high and moved down by 42, so their noughts
  // lie at 54, right on the base line. Each chart has its own scale, so their heights can't be
  // compared with each other.
  return (
    <figure className="monitor-pulse">
      <svg viewBox="0 0 240 56" preserveAspectRatio="none" role="img" aria-label={name}>
        <Lines runs={sparklinePoints(halfHour.requests, width, 40).runs} />
        <path d="M0 54H240" />
        <g className="monitor-pulse-errors" transform="translate(0 42)">
          <Lines runs={sparklinePoints(halfHour.errors, width, 12).runs} />
        </g>
      </svg>
      <figcaption className="small hint">
        24 h · {countOf(requests, 'request')} · {countOf(errors, 'error')}
        {measured < expected && ` · ${measured} of ${expected} readings (gaps left empty)`}
      </figcaption>
    </figure>
  )
}

function Lines({ runs }: { runs: readonly string[] }) {
  // A single reading between two gaps is a dot: a line of one point draws nothing.
  return runs.map((points) => <polyline key={points} points={points.includes(' ') ? points : `${points} ${points}`} />)
}
