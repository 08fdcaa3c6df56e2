import type { ReactNode } from 'react'
import { Button } from '#ui/controls/button.tsx'
import { DialogFoot } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'

interface ItemFormFootProps {
  fault: string
  isSaving: boolean
  saveLabel: string
  onCancel: () => void
  /** What else can be done here, between Cancel and saving. */
  children?: ReactNode
}

export function ItemFormFoot({ fault, isSaving, saveLabel, onCancel, children }: ItemFormFootProps) {
  return (
    <DialogFoot>
      <ErrorLine>{fault}</ErrorLine>
      <Button variant="ghost" onClick={onCancel}>
        Cancel
      </Button>
      {children}
      <Button type="submit" disabled={isSaving}>
        {isSaving ? 'Saving…' : saveLabel}
      </Button>
    </DialogFoot>
  )
}
