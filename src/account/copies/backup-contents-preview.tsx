/*
 * Shows what a cloud copy contains before anybody restores it. Unfolding triggers the read, which
 * loads the transfer code on demand and keeps the resulting summary in local state for as long as
 * the component is mounted. Reading, failure and summary each have their own state, and the
 * unfolded sheet draws whichever apply.
 */
import { useState } from 'react'
import { formatMoment } from '#platform/format-moment.ts'
import type { BackupSummary } from '#storage/backup/backup-summary.ts'
import { FoldButton } from '#ui/controls/fold-button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'

interface BackupContentsPreviewProps {
  /**
   * Names the copy to summarize. A summary once read is not dropped when this changes, so each
   * copy needs its own instance.
   */
  id: string
  /** A room can be made out of it. */
  shared: boolean
}

/** Folds out what a copy holds, and what would come of restoring it. */
export function BackupContentsPreview({ id, shared }: BackupContentsPreviewProps) {
  const [isOpen, setOpen] = useState(false)
  const [isReading, setReading] = useState(false)
  const [hasFailed, setFailed] = useState(false)
  // Undefined until a read succeeds. Folding away doesn't clear it, which is what spares a second
  // read.
  const [summary, setSummary] = useState<BackupSummary>()

  // The fold button is disabled during a read, and a disabled button can lose the keyboard focus,
  // so read calls this before it sets isReading.
  const keepFocus = useKeptFocus(isReading)

  // Clears the earlier failure first, so a second try shows its progress without the old alert.
  async function read() {
    keepFocus()
    setFailed(false)
    setReading(true)
    try {
      const { summarizeCloudBackup } = await import('./transfers.ts')
      setSummary(await summarizeCloudBackup(id))
    } catch {
      // The error itself is dropped; the sheet tells about it in fixed words. Nothing is thrown
      // on, which lets fold start the read without waiting for it.
      setFailed(true)
    }
    // Reached after success and failure alike, since the catch above swallows the error.
    setReading(false)
  }

  // Reads on the first opening and again after a failure, because the summary is then still
  // missing. Closing never reads.
  function fold(opens: boolean) {
    setOpen(opens)
    if (opens && !summary) void read()
  }

  return (
    <>
      <FoldButton className="text-button copies-look" isOpen={isOpen} disabled={isReading} onFold={fold}>
        {isReading ? 'Reading contents…' : isOpen ? 'Close contents preview' : 'Preview contents & destination'}
      </FoldButton>
      {isOpen && (
        <div
          role={hasFailed ? 'alert' : undefined}
          aria-busy={isReading}
          data-tone="paper"
          className="sheet copies-bill"
        >
          {isReading && <p role="status">Reading this selected cloud copy…</p>}
          {hasFailed && (
            <p>
              Coverage unavailable. This copy could not be safely read. Its original bytes remain available through
              Download; no campaign was changed.
            </p>
          )}
          {summary && <Contents summary={summary} shared={shared} />}
        </div>
      )}
    </>
  )
}

/**
 * Counts are keyed by their label and diagnostics by their text, so within each list these must
 * differ from one another for React to tell the rows apart.
 */
function Contents({ summary, shared }: { summary: BackupSummary; shared: boolean }) {
  // Only a capturedAt of null counts as unknown; a moment of 0 would still be formatted as a date.
  const { version, capturedAt, counts, supplementalRecovery, diagnostics } = summary
  return (
    <>
      <p>
        <strong>Stored here:</strong> your private account cloud backup, version {version}.
      </p>
      <p>
        <strong>Captured:</strong> {capturedAt === null ? 'Original time unknown' : formatMoment(capturedAt)}.
      </p>
      <p>
        <strong>Restore as new:</strong> a separate device campaign; your current campaign stays intact.
      </p>
      {shared && (
        <p>
          <strong>Restore shared records:</strong> a separate DM-only view-only room with fresh credentials. Players
          must be invited and assigned again.
        </p>
      )}
      <dl>
        {counts.map(([label, count]) => (
          <FactRow key={label} label={label}>
            {count}
          </FactRow>
        ))}
      </dl>
      <p className="hint">
        {supplementalRecovery
          ? 'Supplemental shared history is present. Shared restore validates that history on the server; these counts are not a completeness certificate.'
          : 'This version does not include supplemental roll/assignment recovery history.'}
      </p>
      <p className="hint">
        Cloud copies exclude device-private PDFs and extracted reference content. Full or encrypted device exports
        remain available separately. Your separate account encounter library is not part of this backup.
      </p>
      {diagnostics.length > 0 && (
        <Disclosure variant="inline" summary={`Preserved historical references (${diagnostics.length})`}>
          <ul>
            {diagnostics.map((text) => (
              <li key={text}>{text}</li>
            ))}
          </ul>
        </Disclosure>
      )}
    </>
  )
}
