/*
 * Turns a diagnostic, current or resolved, into lines of plain text for the clipboard. Both
 * writers build a list in which an absent value leaves an empty place, and hand it to safeLines,
 * which redacts, drops the empty places and joins the rest. A new line belongs in such a list, or
 * it would go out unredacted.
 */
import type { MonitorDiagnostic, ResolvedDiagnosticItem } from '#contract/accounts/monitor-snapshot.ts'
import { redactMonitorText } from '#contract/redact-monitor-text.ts'
import { hoursAndMinutes } from './monitor-text.ts'
import { diagnosticSeverity, severities } from './severity.ts'

/** What is copied of a problem, to be pasted where anybody may read it. */
export function diagnosticCopyText(diagnostic: MonitorDiagnostic, now = Date.now()): string {
  const { component, state, color, symptom, brief, errorCode, confirmedCause, suspectedCause } = diagnostic
  // No severity means that nothing is wrong, and the heading says 'OK'.
  const severity = diagnosticSeverity(diagnostic)
  return safeLines([
    `Coinreckoner Field monitor · ${severity ? severities[severity].tag : 'OK'} · ${component}`,
    `State: ${state || color}`,
    `Symptom: ${symptom}`,
    brief && `Detail: ${brief}`,
    `First occurrence: ${isoTime(diagnostic.firstOccurredAt)} · latest check: ${isoTime(diagnostic.latestCheckAt)} · last success: ${isoTime(diagnostic.lastSuccessAt)}`,
    `Duration: ${span(diagnostic.durationMs)}`,
    errorCode && { label: 'Error code: ', value: errorCode },
    confirmedCause && `Confirmed cause: ${confirmedCause}`,
    suspectedCause && `Suspected cause: ${suspectedCause}`,
    diagnostic.impact && `Impact: ${diagnostic.impact}`,
    diagnostic.action && `Action: ${diagnostic.action}`,
    `Copied ${isoTime(now)}`,
  ])
}

export function resolvedCopyText(item: ResolvedDiagnosticItem, now = Date.now()): string {
  const { component, severity, symptom, brief, startedAt, resolvedAt, durationMs, resolution, impact } = item
  // The detail stands in for a missing symptom; with both present, the symptom alone is copied.
  return safeLines([
    `Coinreckoner Field monitor · resolved${severity ? ` ${severities[severity].tag}` : ''} · ${component}`,
    symptom ? `Symptom: ${symptom}` : brief && `Detail: ${brief}`,
    `Started: ${isoTime(startedAt)} · resolved: ${isoTime(resolvedAt)} · lasted ${span(durationMs)}`,
    resolution && `Resolution: ${resolution}`,
    impact && `Impact: ${impact}`,
    `Copied ${isoTime(now)}`,
  ])
}

/** A labelled value is looked through alone: after "code:", whatever follows would pass for a room's code. */
type Line = string | undefined | { label: string; value: string }

/**
 * Redaction comes line by line and before joining, so that no pattern reaches across two lines.
 * The label of an object line is left as it is; its value is still redacted.
 */
function safeLines(lines: readonly Line[]): string {
  return lines
    .map((line) => (typeof line === 'object' ? line.label + redactMonitorText(line.value) : redactMonitorText(line)))
    .filter(Boolean)
    .join('\n')
}

/**
 * A time of 0 counts as missing too, and isn't printed as 1970.
 */
const isoTime = (time: number | undefined) => (time ? new Date(time).toISOString() : 'unavailable')

/**
 * Rounds to whole minutes: 90,000 ms become 2. A negative length, as from clocks that disagree,
 * becomes 0.
 */
function span(ms: number | undefined): string {
  if (ms === undefined || !Number.isFinite(ms)) return 'unavailable'
  return hoursAndMinutes(Math.max(0, Math.round(ms / 60_000)))
}
