/*
 * Judges how pressing each diagnostic is and supplies the order, tags and wording that go with the
 * verdict. diagnosticSeverity makes the decision and countSeverities tallies through it, so a
 * count agrees with a list that asks the same function. A diagnostic that is well yields undefined
 * and adds to no count.
 */
import type { MonitorDiagnostic, MonitorSeverity } from '#contract/accounts/monitor-snapshot.ts'

/** The most pressing first. */
export const severities = {
  critical: { symbol: '✕', tag: 'CRIT', filter: '✕ Critical' },
  warning: { symbol: '!', tag: 'WARN', filter: '! Warning' },
  info: { symbol: 'i', tag: 'INFO', filter: 'i Info' },
} as const satisfies Record<MonitorSeverity, object>

export const severityOrder: readonly MonitorSeverity[] = ['critical', 'warning', 'info']

export function isSeverity(value: string | undefined): value is MonitorSeverity {
  // Asks for own keys, so an inherited name such as 'toString' doesn't pass for a severity.
  return value !== undefined && Object.hasOwn(severities, value)
}

type Judged = Pick<MonitorDiagnostic, 'severity' | 'color' | 'confirmedFailure' | 'required' | 'coverageLimit'>

/** How pressing a component is; nothing for one that is well. */
export function diagnosticSeverity(diagnostic: Judged): MonitorSeverity | undefined {
  const { severity, color, confirmedFailure, required, coverageLimit } = diagnostic
  // A known severity wins over the colour: a green diagnostic marked 'warning' still counts as a
  // warning. An unknown or absent one is judged by the rules below.
  if (isSeverity(severity)) return severity
  if (color === 'green') return undefined
  if (color === 'red' || confirmedFailure) return 'critical'
  // What is left is neither green nor red. Yellow, required and without a coverage limit gives
  // 'warning'; an optional one gives 'info'.
  return !required || coverageLimit ? 'info' : 'warning'
}

export function countSeverities(diagnostics: readonly MonitorDiagnostic[]): Record<MonitorSeverity, number> {
  const counts = { critical: 0, warning: 0, info: 0 }
  for (const diagnostic of diagnostics) {
    const severity = diagnosticSeverity(diagnostic)
    if (severity) counts[severity] += 1
  }
  return counts
}

export function checkStatusPhrase({
  color,
  coverageLimit,
  state,
}: Pick<MonitorDiagnostic, 'color' | 'coverageLimit' | 'state'>): string {
  // Red is asked before coverageLimit, so a confirmed failure is never worded as a mere limit of
  // coverage.
  if (color === 'red') return 'Confirmed failure'
  if (color === 'green') return 'Current and healthy'
  if (coverageLimit) return 'Coverage limit (not measured by design)'
  return state === 'warning' ? 'Recent problem, not current' : 'Unverified or stale'
}
