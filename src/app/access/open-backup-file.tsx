/*
 * Fills the empty campaign of a new device from a backup, which comes either from the account's
 * cloud copies or from a file that somebody chooses. Both ways end in the same sequence: open the
 * backup, claim the device's campaign, make sure that it is empty, then replace it. A chosen file
 * that is locked waits in state until the password dialog sends its passwords into that sequence.
 */
import { useState } from 'react'
import { fetchBackupFile } from '#account/copies/transfers.ts'
import { BackupPasswordDialog } from '#desk/settings/backup-password-dialog.tsx'
import {
  type BackupAction,
  type BackupPasswords,
  isLockedAction,
  openBackupFile,
} from '#ledger/backups/backup-actions.ts'
import { replaceCampaign } from '#ledger/backups/restore-file.ts'
import { must } from '#model/base/refusal.ts'
import { readJsonFile } from '#platform/read-json-file.ts'
import { useStored } from '#platform/store.ts'
import { earlyToasts } from '#platform/toasts.ts'
import { useAction } from '#shell/use-action.ts'
import { deviceBackupNameFromFile } from '#storage/backup/backup-names.ts'
import { notABackup } from '#storage/backup/parse-backup.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { FileButton } from '#ui/controls/file-button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'

type ImportAction = Extract<BackupAction, { kind: 'import' }>

interface OpenBackupFileProps {
  /** Makes the device's campaign the account's own. */
  claim: () => Promise<void>
  onOpen: () => void
}

/** A backup that can't be used leaves the device as it is. */
async function beginWith(value: unknown, claim: () => Promise<void>, passwords?: BackupPasswords): Promise<void> {
  // Has to come before the claim: a wrong password or a broken file throws here, while the
  // campaign isn't the account's yet.
  const backup = await openBackupFile(value, passwords)
  await claim()
  // Read after the claim, which ends a guest's session: before that, the purses counted would be
  // those of the guest's own database.
  const { purses } = await readCampaign()
  // A single purse is enough to refuse. The claim stands by then, but nothing has been
  // overwritten.
  must(purses.length === 0, 'A campaign was begun here in another window meanwhile. Reload this page to go on with it.')
  await replaceCampaign(backup)
}

/** Begins on a new device with a copy that the account keeps. */
export async function beginWithCloudBackup(id: string, claim: () => Promise<void>): Promise<void> {
  const { file } = await fetchBackupFile(id)
  await beginWith(await readJsonFile(file, notABackup), claim)
}

/** Begins on a new device with what was saved on another one. */
export function OpenBackupFile({ claim, onOpen }: OpenBackupFileProps) {
  // Keeps the parsed content, so that another try at the password doesn't read the file again.
  const [locked, setLocked] = useState<ImportAction>()
  const { isBusy, fault, carryOut } = useAction()
  // Years of play take minutes, and nothing draws messages before a campaign is open.
  const looking = useStored(earlyToasts).find(({ type }) => type === 'loading')?.title

  async function open({ value }: ImportAction, passwords?: BackupPasswords) {
    await beginWith(value, claim, passwords)
    // Not reached if any step before it throws, so the gate stays while the campaign isn't
    // replaced.
    onOpen()
  }

  async function choose(file: File) {
    await carryOut(async () => {
      const value = await readJsonFile(file, notABackup)
      const action: ImportAction = { kind: 'import', name: deviceBackupNameFromFile(file.name), value }
      // A locked file claims nothing yet: it only brings up the dialog, whose submit calls the
      // same function with passwords.
      if (isLockedAction(action)) setLocked(action)
      else await open(action)
    }, 'That file could not be imported.')
  }

  return (
    <>
      <FileButton
        label="Backup file"
        accept="application/json,.json"
        disabled={isBusy}
        onChoose={(file) => void choose(file)}
      >
        Open a backup file
      </FileButton>
      <p role="status" className="small figure empty:hidden">
        {isBusy && (typeof looking === 'string' ? looking : 'Opening the file…')}
      </p>
      <ErrorLine>{fault}</ErrorLine>
      {locked && (
        <BackupPasswordDialog
          action={locked}
          onSubmit={(passwords) => open(locked, passwords)}
          onClose={() => setLocked(undefined)}
        />
      )}
    </>
  )
}
