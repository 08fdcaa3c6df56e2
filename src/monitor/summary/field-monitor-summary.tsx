/*
 * Draws the owner's summary of a monitor snapshot: links with a count for each severity, then the
 * parts for open problems, resolved problems, traffic and plan usage. FieldMonitorSummary splits
 * the snapshot and hands each part its own piece, together with the caller's `now` where copied
 * text needs it. Counts and the attention list both go through diagnosticSeverity, so they agree
 * on what is a problem. Each part words its own missing or empty data, so one gap doesn't hide the
 * others.
 */
import type { ReactNode } from 'react'
import type { MonitorDiagnostic, MonitorSeverity, OwnerMonitorSnapshot } from '#contract/accounts/monitor-snapshot.ts'
import { countOf } from '#model/base/text.ts'
import { CopyDiagnosticsButton } from '../copy-diagnostics-button.tsx'
import { diagnosticCopyText, resolvedCopyText } from '../diagnostic-text.ts'
import { MonitorLink } from '../monitor-link.tsx'
import { countSeverities, diagnosticSeverity, severities, severityOrder } from '../severity.ts'
import { clockTime, Issue, localTime, shortSpan } from './issue.tsx'
import { TrafficSparkline } from './traffic-sparkline.tsx'
import { UsageGauges } from './usage-gauges.tsx'

/** How many problems are told here; the journal has them all. */
const mostShown = 5

interface SummaryProps {
  data: OwnerMonitorSnapshot
  now: number
}

/** What the owner wants to know first: how many problems, which, since when, and how much there is to do. */
export function FieldMonitorSummary({ data, now }: SummaryProps) {
  // Only diagnostics gets a default. The other three stay undefined when absent, because their
  // parts say something different for missing data than for an empty reading.
  const { diagnostics = [], recentlyResolved, series, usage } = data
  // Counted over all diagnostics, not over the few listed below, so the links may add up to more
  // than the list shows.
  const counts = countSeverities(diagnostics)
  return (
    <section className="monitor-summary" aria-label="Field monitor summary">
      <nav className="monitor-counts" aria-label="Diagnostics by severity">
        {severityOrder.map((severity) => {
          // A severity without problems keeps its link and reads '0 info', so the row has the same
          // links in the same order whatever the counts are.
          const count = counts[severity]
          return (
            <MonitorLink
              key={severity}
              place={`monitor-diagnostics-${severity}`}
              data-severity={severity}
              data-count={count}
              aria-label={`${count} ${severity}: open diagnostics showing only ${severity}`}
            >
              {/* Drawn, not written: the link's name is what it reads, and a symbol has no place in it. */}
              <span className="monitor-tag" data-symbol={severities[severity].symbol} />
              <b>{count}</b> <span>{severity}</span>
            </MonitorLink>
          )
        })}
      </nav>
      <div className="monitor-side">
        <Part id="field-attention" title="Needs attention">
          <Attention diagnostics={diagnostics} now={now} />
        </Part>
        <Part id="field-resolved" title="Recently resolved">
          <ResolvedDiagnostics resolved={recentlyResolved} now={now} />
        </Part>
      </div>
      <div className="monitor-side">
        <Part id="field-traffic-chart" title="Traffic">
          <TrafficSparkline series={series} />
        </Part>
        <Part id="field-usage-gauges" title="Plan usage">
          <UsageGauges usage={usage} />
        </Part>
      </div>
    </section>
  )
}

/**
 * The heading's id names the section through aria-labelledby, which makes it a region that can be
 * found by its title. Each id must therefore be unique on the page.
 */
function Part({ id, title, children }: { id: string; title: string; children: ReactNode }) {
  return (
    <section className="monitor-part" aria-labelledby={id}>
      <h3 id={id} className="caps">
        {title}
      </h3>
      {children}
    </section>
  )
}

function Attention({ diagnostics, now }: { diagnostics: readonly MonitorDiagnostic[]; now: number }) {
  // Holds every open problem, not just those shown: the number left over is worked out from its
  // full length.
  const entries = attentionList(diagnostics)
  // With no entries, every diagnostic given was judged well, so diagnostics.length is the number
  // of clear checks. With no diagnostics either, that clause is left out instead of claiming 0
  // checks.
  if (entries.length === 0)
    return (
      <p className="monitor-calm">
        Nothing needs attention{diagnostics.length > 0 && ` · ${countOf(diagnostics.length, 'check')} clear`}.
      </p>
    )
  // The list is cut after sorting, so what drops out is the least pressing. Nine problems show
  // five and '4 more'; exactly five show no such line.
  return (
    <>
      <ul>
        {entries.slice(0, mostShown).map(({ diagnostic, severity }) => {
          // component is the React key here, so it has to be unique among the entries. Without
          // firstOccurredAt there is no 'since' to tell, and the line falls back to brief, then to
          // state.
          const { component, firstOccurredAt, durationMs, brief, state, symptom, latestCheckAt, errorCode } = diagnostic
          // Missing or empty pieces are dropped before joining, so a lone one gets no stray space.
          // With neither, the result is an empty string and its paragraph is left out.
          const advice = [diagnostic.impact, diagnostic.action].filter(Boolean).join(' ')
          // The copy text is handed over as a function, so drawing the list doesn't build a text
          // for each problem. It uses the `now` of the render it was made in.
          return (
            <Issue
              key={component}
              mark={severity}
              tag={`${severities[severity].symbol} ${severities[severity].tag}`}
              component={component}
              when={firstOccurredAt ? `since ${clockTime(firstOccurredAt)} · ${shortSpan(durationMs)}` : brief || state}
            >
              <p>{symptom}</p>
              {advice && <p>{advice}</p>}
              <p className="small hint">
                Latest check {localTime(latestCheckAt)}
                {errorCode && ` · ${errorCode}`}
              </p>
              <CopyDiagnosticsButton label={component} text={() => diagnosticCopyText(diagnostic, now)} />
            </Issue>
          )
        })}
      </ul>
      {entries.length > mostShown && (
        <p className="small">
          {entries.length - mostShown} more in{' '}
          <MonitorLink place="monitor-diagnostics" className="underline">
            Diagnostics
          </MonitorLink>
          .
        </p>
      )}
    </>
  )
}

interface ResolvedDiagnosticsProps {
  resolved: OwnerMonitorSnapshot['recentlyResolved']
  now: number
}

/** The problems that ended in the last day. */
function ResolvedDiagnostics({ resolved, now }: ResolvedDiagnosticsProps) {
  // No object at all is told apart from one that reports a failure, which is handled below with
  // its error code.
  if (!resolved) return <p className="monitor-calm">Recovery times need a server update.</p>
  // Defaults are filled from left to right, so items must stand before total, which falls back to
  // its length. A reading with neither total nor complete thus counts as whole and gets no
  // footnote.
  const { state, errorCode, items = [], total = items.length, complete = true } = resolved
  if (state !== 'ready')
    return <p className="monitor-calm">Recently resolved is unavailable ({errorCode ?? 'unavailable'}).</p>
  // What the snapshot counted but didn't list: a total of 8 with 5 items leaves 3. The footnote
  // appears for a positive rest or a bounded scan.
  const others = total - items.length
  return (
    <>
      {items.length === 0 && <p className="monitor-calm">No problems ended in the last 24 hours.</p>}
      <ul>
        {items.map((item) => {
          // One component can end several problems in a day, so the key joins it with startedAt.
          // The mark is 'over' whatever the severity was; the former severity survives only in the
          // tag, or 'OK' if none was given.
          const { component, severity, startedAt, resolvedAt, durationMs, symptom, impact, resolution } = item
          return (
            <Issue
              key={`${component} ${startedAt}`}
              mark="over"
              tag={`✓ ${severity ? severities[severity].tag : 'OK'}`}
              component={component}
              when={`${clockTime(startedAt)}–${clockTime(resolvedAt)} · ${shortSpan(durationMs)}`}
            >
              {symptom && <p>{symptom}</p>}
              {impact && <p>{impact}</p>}
              <p className="small hint">
                {resolution === 'retired' ? 'Retired (finished branch)' : 'Recovered'} · started {localTime(startedAt)}{' '}
                · resolved {localTime(resolvedAt)}
              </p>
              <CopyDiagnosticsButton label={component} text={() => resolvedCopyText(item, now)} />
            </Issue>
          )
        })}
      </ul>
      {(others > 0 || !complete) && (
        <p className="small hint">
          {others > 0 && `${others} more resolved in the last 24 hours.`}
          {!complete && ' The scan was bounded, so the list may be incomplete.'}
        </p>
      )}
    </>
  )
}

/**
 * A diagnostic with the verdict it got, kept together so that sorting and drawing use the same
 * one.
 */
interface AttentionEntry {
  diagnostic: MonitorDiagnostic
  severity: MonitorSeverity
}

/** What isn't well: the most pressing first, and of those the longest trouble. */
function attentionList(diagnostics: readonly MonitorDiagnostic[]): AttentionEntry[] {
  // flatMap filters and pairs in one pass: an empty array removes a diagnostic that is well, and a
  // one-element array keeps it.
  return diagnostics
    .flatMap((diagnostic) => {
      // Severity decides first and duration only breaks ties: a critical problem of 1 minute
      // stands above a warning of 11 days, and of two warnings the longer stands first.
      const severity = diagnosticSeverity(diagnostic)
      return severity ? [{ diagnostic, severity }] : []
    })
    .toSorted(
      (a, b) =>
        severityOrder.indexOf(a.severity) - severityOrder.indexOf(b.severity) ||
        (b.diagnostic.durationMs ?? 0) - (a.diagnostic.durationMs ?? 0),
    )
}
