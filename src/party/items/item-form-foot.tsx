/*
 * Ends an item form with its notices, Cancel, extra actions and the submit button, which is
 * disabled during a save or while the draft clashes.
 */
import type { ReactNode } from 'react'
import { DraftNotice, type NoticedDraft } from '#shell/drafts/draft-notice.tsx'
import { Button } from '#ui/controls/button.tsx'
import { DialogFoot } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'

interface ItemFormFootProps {
  /**
   * Left out by forms that keep no draft: they get no notice, and Cancel just closes.
   */
  edit?: NoticedDraft
  fault: string
  isSaving: boolean
  saveLabel: string
  onCancel: () => void
  /** What else can be done here, between Cancel and saving. */
  children?: ReactNode
}

export function ItemFormFoot({ edit, fault, isSaving, saveLabel, onCancel, children }: ItemFormFootProps) {
  return (
    <DialogFoot>
      {edit && <DraftNotice of={edit} />}
      <ErrorLine>{fault}</ErrorLine>
      <Button
        variant="ghost"
        onClick={() => {
          // Cancel gives up the draft before closing, so the typed text isn't kept for the next
          // time.
          edit?.discard()
          onCancel()
        }}
      >
        Cancel
      </Button>
      {children}
      <Button type="submit" disabled={isSaving || edit?.isClashing}>
        {isSaving ? 'Saving…' : saveLabel}
      </Button>
    </DialogFoot>
  )
}
