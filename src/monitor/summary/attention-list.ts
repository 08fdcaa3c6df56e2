/*
 * Picks out the diagnostics that have a severity and sorts them by urgency. Each entry keeps the
 * severity it was sorted by, so a caller needn't judge it again.
 */
import type { MonitorDiagnostic, MonitorSeverity } from '#contract/accounts/monitor-snapshot.ts'
import { diagnosticSeverity, severityOrder } from '../severity.ts'

interface AttentionEntry {
  diagnostic: MonitorDiagnostic
  severity: MonitorSeverity
}

/** What isn't well: the most pressing first, and of those the longest trouble. */
export function attentionList(diagnostics: readonly MonitorDiagnostic[]): AttentionEntry[] {
  // The sort works on a new array, so the snapshot's own order stays. A missing duration counts as
  // 0 and comes last within its severity.
  return diagnostics
    .flatMap((diagnostic) => {
      const severity = diagnosticSeverity(diagnostic)
      return severity ? [{ diagnostic, severity }] : []
    })
    .toSorted(
      (a, b) =>
        severityOrder.indexOf(a.severity) - severityOrder.indexOf(b.severity) ||
        (b.diagnostic.durationMs ?? 0) - (a.diagnostic.durationMs ?? 0),
    )
}
