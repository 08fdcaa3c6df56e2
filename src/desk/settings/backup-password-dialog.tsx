/*
 * Asks for the password that a backup action needs and hands it to onSubmit. The dialog closes
 * only after that has succeeded; otherwise it stays open with the typed text and shows the fault.
 */
import { useState } from 'react'
import { type BackupAction, type BackupPasswords, isLockedAction } from '#ledger/backups/backup-actions.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { PasswordField } from '#ui/controls/password-field.tsx'
import { Form } from '#ui/controls/form.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'

/**
 * Typed by the kinds of action, so a new kind won't compile until it has a title here.
 */
const titles: Record<BackupAction['kind'], string> = {
  load: 'Load this save?',
  preview: 'Preview this save?',
  export: 'Export this save?',
  import: 'Import this file?',
  save: 'Save this campaign?',
}

interface BackupPasswordDialogProps {
  action: BackupAction
  onSubmit: (passwords: BackupPasswords) => Promise<void>
  onClose: () => void
}

export function BackupPasswordDialog({ action, onSubmit, onClose }: BackupPasswordDialogProps) {
  const [campaign, setCampaign] = useState('')
  // Stays empty when the field is hidden or left blank, and is passed on like that; only the
  // campaign password is required.
  const [file, setFile] = useState('')
  const { isBusy, fault, carryOut } = useAction()
  const isLocked = isLockedAction(action)
  const submit = async () => {
    // The same condition disables the button; checking again covers a form that is sent in another
    // way.
    if (isBusy || !campaign) return
    if (await carryOut(() => onSubmit({ campaign, file }), 'That password does not match this save.')) onClose()
  }
  return (
    <ThemedDialog open onOpenChange={onClose} title={titles[action.kind]}>
      <Form className="grid gap-4" onSend={submit}>
        <p className="small hint">
          Enter the campaign password.
          {isLocked && ' If the backup was encrypted with a different password, enter that in the second field.'}
        </p>
        <PasswordField label="Password" data-autofocus value={campaign} onChange={setCampaign} />
        {isLocked && <PasswordField label="Backup file password (if different)" value={file} onChange={setFile} />}
        <ErrorLine>{fault}</ErrorLine>
        <DialogFoot>
          <Button type="submit" disabled={isBusy || !campaign}>
            Continue
          </Button>
        </DialogFoot>
      </Form>
    </ThemedDialog>
  )
}
