/*
 * Shows the party's net worth, its parts, the money that went in and out, and a line chart over
 * the sessions. While ended sessions are still unread, the present worth is worked out from the
 * campaign table alone and a progress line stands where the chart will be. Once the economy view
 * is there, it supplies the worth, the flows and the trend.
 */
import type { CSSProperties } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { EconomyView } from '#model/rules/finance/health/economy-view.ts'
import { type NetWorth, partyNetWorth } from '#model/rules/finance/health/party-worth.ts'
import { GreatWorth } from '#ui/money/worth.tsx'
import { MoneySums } from './money-sums.tsx'

interface WorthSheetProps {
  table: CampaignTable
  /** Until the ended sessions are read, only the present worth is known. */
  view: EconomyView | { unread: number }
}

/** What the party owns, how it came to that, and how it went up and down. */
export function WorthSheet({ table, view }: WorthSheetProps) {
  // Only the finished view has `now`, so this check also tells the compiler which half of the
  // union it holds.
  const isRead = 'now' in view
  const now = isRead ? view.now : partyNetWorth(table)
  return (
    <div className="sheet worth-sheet" data-tone="paper">
      <div className="worth-now">
        <h3 className="caps">Party net worth now</h3>
        <p className="summed">
          <GreatWorth copper={now.total} />
        </p>
      </div>
      <p className="small hint worth-parts">{partsText(now)}</p>
      {isRead && (
        <MoneySums
          className="worth-flows"
          sums={[
            { label: 'Money in', copper: view.campaign.faucetTotal },
            { label: 'Money out', copper: view.campaign.sinkTotal },
            { label: 'Net', copper: view.campaign.net, signed: true, className: 'total' },
          ]}
        />
      )}
      {isRead ? (
        <NetWorthChart trend={view.trend} />
      ) : (
        <Reading unread={view.unread} total={table.journal.reports?.length ?? 0} />
      )}
    </div>
  )
}

/** After years of play it takes some seconds. */
function Reading({ unread, total }: { unread: number; total: number }) {
  // With 3 of 10 reports unread it says 7 of 10. At zero unread the paragraph stays but is empty.
  return (
    <p role="status" className="small hint worth-reading">
      {unread > 0 && `Reading the records of ended sessions… ${total - unread} of ${total}`}
    </p>
  )
}

/**
 * A property value of 0 makes its entry `false`, which the filter drops before the sentences are
 * joined.
 */
function partsText({ coins, items, unvalued, property }: NetWorth): string {
  const untold = `; ${countOf(unvalued, 'unidentified item has', 'unidentified items have')} no told value (0 cp)`
  return [
    `Net worth: coins ${formatCopper(coins)} and items ${formatCopper(items)} of the player characters and party funds. `,
    `Unidentified items count at the value players are told${unvalued > 0 ? untold : ''}.`,
    property > 0 && ` Properties and ships (${formatCopper(property)}) are not included.`,
  ]
    .filter(Boolean)
    .join('')
}

/**
 * A dot in the units of the 300 by 100 view box, where y grows downward.
 */
interface Point {
  key: string
  x: number
  y: number
}

/** From evening to evening. One that nobody can read leaves a gap. */
function NetWorthChart({ trend }: Pick<EconomyView, 'trend'>) {
  // Evenings without a worth are left out, but a total of 0 is kept, since `??` replaces only null
  // and undefined.
  const values = trend.flatMap(({ worth }) => worth?.total ?? [])
  const [first, last] = [values[0], values.at(-1)]
  // Two values also mean at least two evenings, so `xOf` never divides by zero.
  if (values.length < 2 || first === undefined || last === undefined) return null
  // The scale takes in 0 and reaches at least 1, so `top - bottom` cannot be zero even if the
  // party owned nothing throughout.
  const [top, bottom] = [Math.max(...values, 1), Math.min(...values, 0)]
  // Spreads the evenings from x 8 to 292, unread ones included: of five, the second stands at 8 +
  // 284 / 4 = 79.
  const xOf = (index: number) => 8 + (index * 284) / (trend.length - 1)
  const runs: Point[][] = [[]]
  for (const [index, { key, worth }] of trend.entries()) {
    // The bottom value lies at y 92 and the top at 12. On a scale of 0 to 1000, a worth of 500
    // comes to 92 - 40 = 52.
    if (worth) runs.at(-1)?.push({ key, x: xOf(index), y: 92 - ((worth.total - bottom) / (top - bottom)) * 80 })
    else runs.push([])
  }
  // So that names of evenings don't run into each other: one that never got a number has no room for its whole name.
  const step = Math.ceil(trend.length / 18)
  // Up to 18 evenings the step is 1 and each label short enough is visible. With 40 it is 3:
  // evenings 0, 3, 6 and so on keep theirs, and 3, 9, 15 are marked as second. The others remain
  // as text to be read aloud.
  return (
    <figure className="worth-line">
      <svg
        viewBox="0 0 300 100"
        role="img"
        aria-label={`Party net worth by session, from ${formatCopper(first)} to ${formatCopper(last)}`}
      >
        <path className="worth-rules" d="M8 12H292M8 32H292M8 52H292M8 72H292" />
        <path d="M8 92H292" />
        {runs.flatMap((points) =>
          points[0] ? <polyline key={points[0].key} points={points.map(({ x, y }) => `${x},${y}`).join(' ')} /> : [],
        )}
        {runs.flat().map(({ key, x, y }) => (
          <circle key={key} cx={x} cy={y} r={2.5} />
        ))}
      </svg>
      <figcaption>
        {trend.map(({ key, label }, index) => (
          <span key={key}>
            {index > 0 && <span className="read-aloud"> · </span>}
            <span
              className={
                index % step > 0 || label.length > 4
                  ? 'read-aloud'
                  : index % (2 * step) > 0
                    ? 'worth-label is-second'
                    : 'worth-label'
              }
              style={{ '--x': xOf(index) } as CSSProperties}
            >
              {label}
            </span>
          </span>
        ))}
        <span className="read-aloud"> — </span>
        <span className="worth-bottom">{formatCopper(bottom)}</span>
        <span className="read-aloud"> to </span>
        <span className="worth-top">{formatCopper(top)}</span>
      </figcaption>
    </figure>
  )
}
