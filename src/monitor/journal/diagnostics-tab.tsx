/*
 * Lists the components' diagnostics, narrowed to one severity if the caller has chosen one, and
 * below them the devices that have reported. The choice lives with the caller: a chip reports it
 * through `onSeverity`, and it comes back as `severity`. The counts on the chips and the list are
 * both worked out from the snapshot at each render, so neither can lag behind it.
 */
import type { MonitorDiagnostic, MonitorSeverity, OwnerMonitorSnapshot } from '#contract/accounts/monitor-snapshot.ts'
import { ChipButton } from '#ui/controls/chips.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { Changing } from '../changing.tsx'
import { CopyDiagnosticsButton } from '../copy-diagnostics-button.tsx'
import { diagnosticCopyText } from '../diagnostic-text.ts'
import { formatElapsed, formatMonitorTime } from '../monitor-text.ts'
import { checkStatusPhrase, countSeverities, diagnosticSeverity, severities, severityOrder } from '../severity.ts'

/**
 * The filter is controlled from outside, so a press on a chip changes nothing until the caller
 * passes the new value.
 */
interface DiagnosticsTabProps {
  data: OwnerMonitorSnapshot
  /** The only ones that show. */
  severity: MonitorSeverity | undefined
  /**
   * Called with undefined for "All", which lifts the filter.
   */
  onSeverity: (severity: MonitorSeverity | undefined) => void
}

export function DiagnosticsTab({ data, severity, onSeverity }: DiagnosticsTabProps) {
  // A snapshot may lack both lists. Without devices a sentence says that none has reported. A
  // device shows the first eight characters of its id, but is keyed by the whole of it.
  const { overall, diagnostics = [], devices = [] } = data
  // Counted before filtering, so the numbers on the chips stay the same whichever of them is
  // pressed.
  const counts = countSeverities(diagnostics)
  // The severity is derived, not read from the field, so the filter has to ask the same function.
  // A diagnostic without one, such as a green one with a confirmed failure, shows under "All"
  // alone.
  const shown = severity ? diagnostics.filter((one) => diagnosticSeverity(one) === severity) : diagnostics
  return (
    <section id="monitor-diagnostics" className="monitor-tab" aria-labelledby="monitor-diagnostics-title">
      <h3 id="monitor-diagnostics-title" className="subheading">
        Component diagnostics
      </h3>
      {overall && (
        <p>
          {overall.label}: {overall.reason}
        </p>
      )}
      <div role="group" aria-label="Show diagnostics by severity" className="monitor-buttons">
        <ChipButton pressed={!severity} onClick={() => onSeverity(undefined)}>
          All
        </ChipButton>
        {severityOrder.map((one) => (
          <ChipButton key={one} pressed={severity === one} onClick={() => onSeverity(one)}>
            {severities[one].filter} ({counts[one]})
          </ChipButton>
        ))}
      </div>
      {severity && shown.length === 0 && <p className="hint">No {severity} diagnostics in this reading.</p>}
      <div>
        {shown.map((diagnostic) => (
          <Diagnostic key={diagnostic.component} diagnostic={diagnostic} />
        ))}
      </div>
      <h3 className="subheading">Android device reports</h3>
      {devices.length === 0 && (
        <p className="hint">No device has reported. Phone connectivity cannot be inferred from the backend check.</p>
      )}
      <ul className="small">
        {devices.map(({ id, version, snapshotId, lastReportedAt, delivery }) => (
          <li key={id}>
            Installation {id.slice(0, 8)} · {version} · snapshot {snapshotId} · last reported{' '}
            {formatMonitorTime(lastReportedAt)} · {delivery}
          </li>
        ))}
      </ul>
    </section>
  )
}

/**
 * The symptom and the advice stand open, and times, causes and the copy button are folded away.
 * The light is hidden from screen readers, as the phrase beside it tells the state in words. The
 * copied text is passed as a function, so it need not be put together for each render.
 */
function Diagnostic({ diagnostic }: { diagnostic: MonitorDiagnostic }) {
  // `brief` appears only along with `lastAt`. `durationMs` is compared with undefined, so that a
  // check of 0 ms is shown as a duration and not as a dash.
  const { component, color, symptom, brief, lastAt, impact, action, errorCode, durationMs } = diagnostic
  // Drops what is missing before joining, so one part alone gets no stray space. With neither, the
  // result is empty and the paragraph is left out.
  const advice = [impact, action].filter(Boolean).join(' ')
  return (
    <article className="monitor-entry">
      <h4>
        <span className="monitor-light" data-color={color} aria-hidden>
          ●
        </span>{' '}
        <Changing value={color}>
          {component} · {checkStatusPhrase(diagnostic)}
        </Changing>
      </h4>
      <p>{symptom}</p>
      {lastAt && (
        <p className="small hint">
          {brief && `${brief} · `}last {formatMonitorTime(lastAt)}
        </p>
      )}
      {advice && <p>{advice}</p>}
      <Disclosure variant="inline" summary="Check times and technical details" bodyClassName="monitor-issue-more small">
        <p>
          First occurrence: {formatMonitorTime(diagnostic.firstOccurredAt)} · latest check:{' '}
          {formatMonitorTime(diagnostic.latestCheckAt)} · last success: {formatMonitorTime(diagnostic.lastSuccessAt)} ·
          duration {durationMs === undefined ? '—' : formatElapsed(durationMs)}
        </p>
        <p>
          Error code: {errorCode || 'Unavailable'} · confirmed cause: {diagnostic.confirmedCause || 'Not established'} ·
          suspected cause: {diagnostic.suspectedCause || 'Not established'}
        </p>
        {diagnostic.retainedFailure && <p>A later disconnection has not cleared the previous confirmed failure.</p>}
        <CopyDiagnosticsButton label={component} text={() => diagnosticCopyText(diagnostic)} />
      </Disclosure>
    </article>
  )
}
