import { appVersion } from '#contract/app-version.ts'
import { readClientErrors, recordClientError } from './error-log.ts'
import { downloadJson } from './save-file.ts'

/** Hands the user what went wrong on this device, to pass on by hand; false when they thought better of it. */
export async function downloadDiagnostics(note = ''): Promise<boolean> {
  const message = note.trim()
  if (message) recordClientError({ message, source: 'note' })
  const exportedAt = Date.now()
  // Earlier versions kept whole addresses, which may carry an invitation.
  const reports = readClientErrors().map((report) => ({ ...report, href: String(report.href).replace(/[?#].*/s, '') }))
  return downloadJson(`coinreckon-diagnostics-${exportedAt}.json`, { version: appVersion, exportedAt, reports })
}
