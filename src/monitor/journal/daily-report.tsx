/*
 * Lays out one day's report as a single article, from the summary down to the evidence, and hands
 * retrying and exporting back to the caller. Sections either vanish when they have nothing to tell
 * or say in a sentence that nothing was recorded. Trends are first turned into journal entries, so
 * that they and the stored evidence are drawn by the same component. The correlations at the end
 * point back to that evidence by id, and their buttons scroll to it within this article.
 */
import { Fragment } from 'react'
import type {
  DailyMonitorReport,
  LogCoverage,
  MonitoringEntry,
  ReportedTask,
  RetiredSpan,
} from '#contract/accounts/monitor-journal.ts'
import { countOf } from '#model/base/text.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { TextButton } from '#ui/controls/text-button.tsx'
import { formatElapsed, formatMonitorTime } from '../monitor-text.ts'
import { EvidenceLinks } from '../outside-link.tsx'
import { checkStatusPhrase } from '../severity.ts'
import { MonitorJournalEntry } from './journal-entry.tsx'

/**
 * The component keeps no state: what it shows follows from `report`, and both actions belong to
 * the caller.
 */
interface DailyReportProps {
  report: DailyMonitorReport
  /**
   * Blocks the retry button while something runs. Exporting stays possible, as it takes the report
   * that is already here.
   */
  isBusy: boolean
  onRetry: () => void
  onExport: () => void
}

/** One day of the service. What is missing is said, section by section. */
export function DailyReport({ report, isBusy, onRetry, onExport }: DailyReportProps) {
  // These have no defaults. `gaps` and `recommendations` are read as lists straight away, so a
  // report must bring them, if need be empty.
  const { day, timezone, summary, generatedAt, refreshStopped, summarized, recommendations, gaps } = report
  // These may be absent from a report. An absent list counts as an empty one, which hides the
  // unresolved and retired sections but gives trends and development their sentence about missing
  // records. `cloudflareUsage` gets no default, because its absence drops the section, while a
  // usage without `latest` is shown as a coverage gap.
  const { unresolved = [], cloudflareUsage, trends = [], development = [], retiredLogs = [] } = report
  return (
    <article className="monitor-report">
      <h4 className="subheading">
        {day} · {timezone}
      </h4>
      <p>{summary}</p>
      <p className="small hint">Generated {formatMonitorTime(generatedAt)}</p>
      {refreshStopped && (
        <p className="monitor-warning">
          Out of date: automatic refresh stopped {formatMonitorTime(refreshStopped.at)} after{' '}
          {countOf(refreshStopped.attempts, 'failed attempt')}. Last error: {refreshStopped.error}{' '}
          <Button variant="secondary" disabled={isBusy} onClick={onRetry}>
            Retry refresh
          </Button>
        </p>
      )}
      {summarized && (
        <p className="small hint">
          {summarized.note}{' '}
          {Object.entries(summarized.sections)
            .map(([name, { shown, total }]) => `${name}: ${shown} of ${total}`)
            .join(' · ')}
        </p>
      )}
      <Texts texts={recommendations} />
      {gaps.length > 0 && (
        <Disclosure variant="inline" summary={`Coverage gaps (${gaps.length})`} open>
          <Texts texts={gaps} />
        </Disclosure>
      )}
      {unresolved.length > 0 && (
        <Disclosure variant="inline" summary="Unresolved component observations at day end">
          <ul className="pl-5 list-disc">
            {unresolved.map((one) => (
              <li key={one.component}>
                <strong>
                  {one.component} · {checkStatusPhrase(one)}
                </strong>
                : {one.symptom} {one.action} Last checked {formatMonitorTime(one.latestCheckAt)}. Evidence:{' '}
                {one.entryId}.
              </li>
            ))}
          </ul>
        </Disclosure>
      )}
      {cloudflareUsage && (
        <Disclosure
          variant="inline"
          summary={`Cloudflare plan usage (${cloudflareUsage.available} of ${countOf(cloudflareUsage.readings, 'hourly reading')})`}
        >
          {cloudflareUsage.latest ? (
            <>
              <p className="small hint">
                Latest available reading {formatMonitorTime(cloudflareUsage.latest.observedAt)}. Account-wide, UTC
                windows, against the Workers Paid included allowance.
              </p>
              <Texts texts={cloudflareUsage.lines} />
            </>
          ) : (
            <p>No available Cloudflare usage reading for this day; this is a coverage gap.</p>
          )}
        </Disclosure>
      )}
      <Disclosure variant="inline" summary="Analytics changes and measurement windows">
        {trends.length === 0 && <p>No comparable monitoring measurements were available for this day.</p>}
        {trends.map((trend) => (
          <MonitorJournalEntry key={trend.scheduledAt} entry={entryOfTrend(trend)} />
        ))}
      </Disclosure>
      <Disclosure variant="inline" summary="Development progress and unresolved tasks">
        {development.length === 0 && <p>No task was active or completed in the available records for this day.</p>}
        {development.map((reported) => (
          <TaskOfDay key={reported.task.id} {...reported} />
        ))}
      </Disclosure>
      {retiredLogs.length > 0 && (
        <Disclosure variant="inline" summary={`Retired logs (${retiredLogs.length})`}>
          <p className="small hint">
            Retired spans are not active coverage and are not counted as missing data. Their stored entries remain in
            History.
          </p>
          <ul className="pl-5 list-disc">
            {retiredLogs.map((span) => (
              <li key={`${span.id} ${span.retiredAt}`}>
                <strong>{span.name}</strong> {retiredText(span)}
              </li>
            ))}
          </ul>
        </Disclosure>
      )}
      <Disclosure variant="inline" summary="Registered sources and evidence">
        <Sources report={report} />
      </Disclosure>
      <Button variant="secondary" onClick={onExport}>
        Export report
      </Button>
    </article>
  )
}

/**
 * Each text serves as its own key, so the texts of one list have to differ from each other.
 */
function Texts({ texts }: { texts: readonly string[] }) {
  return (
    <ul className="pl-5 list-disc">
      {texts.map((text) => (
        <li key={text}>{text}</li>
      ))}
    </ul>
  )
}

/**
 * Taken from the report's own type, so that it follows the contract. `NonNullable` is needed
 * because `trends` may be absent, and an absent list has no element type.
 */
type Trend = NonNullable<DailyMonitorReport['trends']>[number]

/**
 * Gives a trend the shape of a journal entry. It has no sequence of its own, so its scheduled time
 * stands in: 1000 gives the id `trend-1000` and, through the entry component, the element id
 * `monitor-entry-1000`. No `sources` are set, so the freshness section stays away and a
 * `collectedAt` of 0 is printed but never used to judge an age.
 */
function entryOfTrend({ scheduledAt, collectedAt = 0, recovered, comparisons }: Trend): MonitoringEntry {
  return {
    id: `trend-${scheduledAt}`,
    sequence: scheduledAt,
    source: 'monitoring',
    observedAt: scheduledAt,
    collectedAt,
    summary: recovered
      ? 'Historical traffic recovered after collection. These values do not reconstruct other unobserved services; comparison uses the preceding interval available within this report.'
      : 'Comparison with the preceding available monitoring observation. Open measurements for values, changes and reset or missing-data explanations.',
    evidence: [],
    comparisons,
  }
}

/**
 * Shows a task as it stood at the end of the day. The elapsed time comes from the record and is
 * not counted against a clock, so an old report does not grow with each opening. An empty
 * `progress` gives way to the objective, just as a missing one does.
 */
function TaskOfDay({ task, warning }: ReportedTask) {
  const { title, state, phase, progress, objective, totalElapsedMs, progressAt, heartbeatAt, links } = task
  return (
    <div className="monitor-entry">
      <p>
        <strong>
          {title} · {state} · {phase}
        </strong>
      </p>
      <p>{progress || objective}</p>
      <p className="small hint">
        Total elapsed at day end: {formatElapsed(totalElapsedMs)}. Progress {formatMonitorTime(progressAt)}; telemetry{' '}
        {formatMonitorTime(heartbeatAt)}.
      </p>
      {warning && (
        <p className="monitor-warning">
          ⚠ {warning.message} {warning.blocker} {warning.nextAction}
        </p>
      )}
      <EvidenceLinks links={links} />
    </div>
  )
}

/**
 * Follows the bold name in the list, hence the leading dot. With no names, the reason "noisy" and
 * no reinstatement it reads "· retired … by owner (noisy) · still retired at day end".
 */
function retiredText({ retiredAt, retiredBy, reason, reinstatedAt, reinstatedBy }: RetiredSpan): string {
  // The time decides, not the name: a reinstatement by nobody in particular still ends the span,
  // and is put down to "owner".
  const end = reinstatedAt
    ? `reinstated ${formatMonitorTime(reinstatedAt)} by ${reinstatedBy?.name ?? 'owner'}`
    : 'still retired at day end'
  // An empty reason leaves out its brackets as well.
  return `· retired ${formatMonitorTime(retiredAt)} by ${retiredBy?.name ?? 'owner'}${reason ? ` (${reason})` : ''} · ${end}`
}

/**
 * Coverage comes first, then the evidence, then the correlations that refer to it. Evidence and
 * correlations have to stay within one article, or the buttons would find nothing to scroll to.
 */
function Sources({ report: { coverage = [], evidence = [], correlations = [] } }: { report: DailyMonitorReport }) {
  // Looks entries up by id for the correlations. An id that is not among the evidence gives
  // undefined, which `evidenceOf` turns into plain text.
  const entries = new Map(evidence.map((entry) => [entry.id, entry]))
  return (
    <>
      <ul className="pl-5 list-disc">
        {coverage.map((log) => (
          <li key={log.id}>
            <strong>{log.name}</strong>: {countOf(log.entries, 'entry', 'entries')} · {coverageState(log)} · latest{' '}
            {formatMonitorTime(log.lastObservationAt)}
            {log.retiredSpans.length > 0 && ' · retired for part of this day'}
          </li>
        ))}
      </ul>
      {evidence.map((entry) => (
        <MonitorJournalEntry key={entry.id} entry={entry} />
      ))}
      {correlations.map(({ entry, related, statement }) => (
        <p key={entry}>
          {statement}
          {[entry, ...related].map((id) => (
            <Fragment key={id}> {evidenceOf(id, entries.get(id))}</Fragment>
          ))}
        </p>
      ))}
    </>
  )
}

/**
 * A stated gap outranks everything else, even when entries were counted. Zero entries get a
 * sentence of their own in `event` mode alone: there silence may simply mean that nothing
 * happened. In another mode, zero entries without a gap read "Coverage checked".
 */
function coverageState({ gap, mode, entries }: LogCoverage): string {
  if (gap) return gap
  return mode === 'event' && entries === 0 ? 'No events recorded; no active work is inferred.' : 'Coverage checked'
}

/**
 * A button when the entry is in this report, and otherwise the bare id, so that the reference is
 * not lost.
 */
function evidenceOf(id: string, entry: MonitoringEntry | undefined) {
  if (!entry) return id
  const { source, sequence } = entry
  // The button stands in a paragraph outside the entries, so the closest article is the whole
  // report. Inside an entry it would be that entry, and the search would miss the others. When
  // nothing is found, the click does nothing.
  return (
    <TextButton
      onClick={({ currentTarget }) =>
        // The history may show the same entry.
        currentTarget
          .closest('article')
          ?.querySelector(`#monitor-entry-${sequence}`)
          ?.scrollIntoView({ block: 'nearest' })
      }
    >
      View {source} evidence
    </TextButton>
  )
}
