/*
 * Shows what a backup holds and, for a load or an import, applies it after a confirmation. A
 * preview ends at its close button and never reaches commit. The other two take their wording from
 * heads and share one path: the review's own commit, a message, then closing. A load asks about
 * other windows before all that.
 */
import { toast } from '#platform/toasts.ts'
import type { BackupReview } from '#ledger/backups/backup-actions.ts'
import { reportFailure } from '#ledger/run.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { confirmInOtherWindows } from '#shell/drafts/context-guard.ts'
import { useAction } from '#shell/use-action.ts'
import { getActiveCampaign } from '#storage/state/active-campaign.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'

interface BackupReviewDialogProps {
  /**
   * Carries both the facts to show and the commit that applies them, so this dialog needs no
   * knowledge of how a backup is stored.
   */
  review: BackupReview
  campaignName: string
  onClose: () => void
}

/**
 * Keyed by operation. There is no entry for a preview, so the lookup has to come after the branch
 * that returns for it; that return also narrows the type to these two keys.
 */
const heads = {
  load: {
    title: 'Replace the current campaign?',
    lead: 'Review the validated contents before replacing campaign data.',
    confirm: 'Load backup',
    done: 'Copy restored on this device.',
  },
  import: {
    title: 'Import this backup?',
    lead: 'Review the validated contents before storing a new device copy.',
    confirm: 'Import backup',
    done: 'Backup imported.',
  },
} as const

/** What a backup holds, before it is used. */
export function BackupReviewDialog({ review, campaignName, onClose }: BackupReviewDialogProps) {
  const { isBusy, whileBusy } = useAction()
  const { operation } = review
  if (operation === 'preview')
    return (
      <ThemedDialog open onOpenChange={onClose} title="Device backup contents">
        <BackupContents review={review} campaignName={campaignName} />
        <DialogFoot>
          <Button variant="secondary" onClick={onClose}>
            Close contents preview
          </Button>
        </DialogFoot>
      </ThemedDialog>
    )
  const { title, lead, confirm, done } = heads[operation]
  const commit = async () => {
    // Only a load replaces the open campaign, so only a load has to ask about other windows that
    // use the same database. A no returns before onClose, and the dialog stays open for another
    // try.
    if (operation === 'load' && !(await confirmInOtherWindows(getActiveCampaign().db))) return
    await reportFailure(async () => {
      // The message comes after the await, so a commit that throws never reports success.
      await review.commit()
      toast.success(done)
    }, 'That backup could not be applied.')
    // Stands outside the reported part, so the dialog isn't left open once a failed commit has
    // been reported.
    onClose()
  }
  // While the commit runs, attempts to close are ignored and both buttons are disabled, so the
  // dialog can't vanish halfway and the commit can't be started twice.
  return (
    <ThemedDialog open role="alertdialog" onOpenChange={() => !isBusy && onClose()} title={title}>
      <p className="mb-4">{lead}</p>
      <BackupContents review={review} campaignName={campaignName} />
      <DialogFoot>
        <Button variant="ghost" disabled={isBusy} onClick={onClose}>
          Cancel
        </Button>
        <Button
          variant={operation === 'load' ? 'danger' : 'primary'}
          disabled={isBusy}
          onClick={() => void whileBusy(commit)}
        >
          {isBusy ? 'Applying backup…' : confirm}
        </Button>
      </DialogFoot>
    </ThemedDialog>
  )
}

/**
 * Used by the preview and by the confirmation alike, so whatever changes here shows in both.
 */
function BackupContents({ review, campaignName }: Omit<BackupReviewDialogProps, 'onClose'>) {
  const { name, encrypted, operation, summary } = review
  // The labels in counts and the texts in diagnostics serve as React keys below, so each must be
  // unique within its list. capturedAt may be null, which reads as "Unknown".
  const { version, capturedAt, counts, supplementalRecovery, diagnostics } = summary
  return (
    <section aria-label="Validated device backup contents" className="grid gap-3">
      <p>
        {name} · file format {version}
        {encrypted && ' · encrypted source unlocked for this preview'}
      </p>
      <p className="small hint">
        Original capture: {capturedAt === null ? 'Unknown' : formatMoment(capturedAt)}. This preview is not saved or
        uploaded.
      </p>
      <p>{destinationText(operation, campaignName)}</p>
      <dl className="lines slip" data-tone="paper">
        {counts.map(([label, count]) => (
          <FactRow key={label} label={label} className="figure font-semibold">
            {count}
          </FactRow>
        ))}
      </dl>
      <p className="small hint">
        Full and encrypted device files retain their private PDFs and extracted articles when present. These files are
        separate from account cloud backups, which exclude those references. Your account's personal encounter library
        is separate.
      </p>
      <p className="small hint">
        {supplementalRecovery
          ? 'Supplemental shared recovery history is present. A device load preserves it for recovery, but does not recreate seats, invitations or a room. Counts do not certify complete recovery.'
          : 'Supplemental shared recovery history is not included. Counts describe only this selected file.'}
      </p>
      {diagnostics.length > 0 && (
        <Disclosure summary={`Preserved historical references · ${diagnostics.length}`}>
          <ul className="small grid gap-1">
            {diagnostics.map((text) => (
              <li key={text}>{text}</li>
            ))}
          </ul>
        </Disclosure>
      )}
    </section>
  )
}

/**
 * Tells what the operation will do to which campaign. Load and import return early with the name
 * in the text; what is left is the preview, which has no destination and explains the other two
 * instead.
 */
function destinationText(operation: BackupReview['operation'], campaignName: string): string {
  if (operation === 'load')
    return `Destination: replace the contents of the current device campaign, “${campaignName}”. The selected backup stays in the backup list. Export your latest campaign first if you need to keep it.`
  if (operation === 'import')
    return `Destination: add a separate named backup to this device's list for “${campaignName}”. Your current campaign is unchanged. Load is a separate action.`
  return 'Stored on this device. Import adds another backup copy; Load replaces the current local campaign. Neither restores a shared room connection.'
}
