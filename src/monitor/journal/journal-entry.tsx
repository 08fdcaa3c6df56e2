/*
 * Draws one journal entry: when it was observed and collected, its summary and links, and, folded
 * away, the freshness of its sources and its measurements. The element id comes from the entry's
 * sequence, and the daily report finds its evidence by it. Ages are measured up to the time of
 * collection and not to the present, so an old entry keeps the words it had.
 */
import type { MeasurementComparison, MonitoringEntry, SourceFreshness } from '#contract/accounts/monitor-journal.ts'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { formatElapsed, formatMonitorTime } from '../monitor-text.ts'
import { EvidenceLinks } from '../outside-link.tsx'

/**
 * Six minutes in milliseconds. An age of exactly this much is still fresh.
 */
const freshFor = 360_000

/** What was written down about the service at one moment, with all that it was concluded from. */
export function MonitorJournalEntry({ entry }: { entry: MonitoringEntry }) {
  const { sequence, source, observedAt, collectedAt, outcome, summary, evidence, sources, comparisons } = entry
  return (
    <article id={`monitor-entry-${sequence}`} className="monitor-entry">
      <p className="small hint">
        {source} · observed {formatMonitorTime(observedAt)} · collected {formatMonitorTime(collectedAt)}
        {outcome && ` · ${outcome}`}
      </p>
      <p>{summary}</p>
      <EvidenceLinks links={evidence} />
      {sources && (
        <Disclosure variant="inline" summary="Source freshness at collection">
          <ul className="small">
            {Object.entries(sources).map(([name, reading]) => (
              <li key={name}>
                {name}: {freshnessWord(reading, collectedAt)} · checked {formatMonitorTime(reading.checkedAt)}
                {reading.errorCode && ` · ${reading.errorCode}`}
              </li>
            ))}
          </ul>
        </Disclosure>
      )}
      {comparisons && comparisons.length > 0 && (
        <Disclosure variant="inline" summary="Measurements and comparison windows">
          <Comparisons comparisons={comparisons} />
        </Disclosure>
      )}
    </article>
  )
}

/**
 * Judges one source by its age when the entry was collected.
 */
function freshnessWord({ state, checkedAt }: SourceFreshness, collectedAt: number): string {
  // Only a `ready` reading can turn stale: checked 400000 ms before the collection it does,
  // checked 300000 ms before it does not. Without a check time there is no age, and it stays
  // ready.
  if (state === 'ready' && checkedAt && collectedAt - checkedAt > freshFor) return 'stale'
  // Other states pass through as they are, however old.
  return state ?? 'unavailable'
}

/**
 * The table may be wider than the screen, so its frame can take the focus and has a name to be
 * announced by.
 */
function Comparisons({ comparisons }: { comparisons: readonly MeasurementComparison[] }) {
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- without a pointer, only arrow keys slide it
    <div className="monitor-table" role="region" tabIndex={0} aria-label="Measurements">
      <table className="small">
        <thead>
          <tr>
            {['Measurement', 'Previous', 'Current', 'Change', 'Meaning'].map((title) => (
              <th key={title} scope="col">
                {title}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {comparisons.map((comparison) => {
            // A measured 0 is a value and is printed. "Unavailable" stands for null or undefined.
            const { key, label, previous, current, kind, unit, windowMs, reason } = comparison
            return (
              <tr key={key}>
                <th scope="row">{label}</th>
                <td>{previous ?? 'Unavailable'}</td>
                <td>{current ?? 'Unavailable'}</td>
                <td>{changeText(comparison)}</td>
                <td>
                  {kind} · {unit}
                  {windowMs !== undefined && ` · ${formatElapsed(windowMs)} window`}
                  {reason && ` · ${reason}`}
                </td>
              </tr>
            )
          })}
        </tbody>
      </table>
    </div>
  )
}

/**
 * A change of 5 with 12.34 percent reads "+5 (12.3%)", and one of -2 without a percentage reads
 * "-2".
 */
function changeText({ change, percent }: MeasurementComparison): string {
  // Null means that there was nothing to compare, which a change of 0 must not be mistaken for.
  if (change === null) return '—'
  // The plus is added by hand, as numbers print just their minus. Zero gets no sign.
  return `${change > 0 ? '+' : ''}${change}${percent === null ? '' : ` (${percent.toFixed(1)}%)`}`
}
