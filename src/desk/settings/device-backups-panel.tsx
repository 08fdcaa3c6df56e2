/*
 * Saves, exports, imports and loads copies of the campaign, with guests shown just a hint. The
 * buttons and the list hand an action to start, which lets one through at a time and asks whether
 * it needs a password. If it does, the action waits in state until the password dialog passes it
 * to carryOut; otherwise carryOut runs at once. Saving and exporting end there with a toast and a
 * fresh list, and other actions end in a review dialog, whose closing refreshes the list.
 */
import { Download, Upload } from 'lucide-react'
import { useEffect, useState, useSyncExternalStore } from 'react'
import { toast } from '#platform/toasts.ts'
import {
  type BackupAction,
  type BackupPasswords,
  type BackupReview,
  exportBackup,
  findAgain,
  needsPassword,
  reviewBackup,
  saveBackup,
  type SavedHow,
} from '#ledger/backups/backup-actions.ts'
import { useCampaignName } from '#ledger/use-campaign-name.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { isStorageKept } from '#platform/kept-storage.ts'
import { isPhoneApp } from '#platform/phone-bridge.ts'
import { readJsonFile } from '#platform/read-json-file.ts'
import { roomLabels } from '#rooms/status/room-status.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useTextDraft } from '#shell/drafts/use-draft.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { useAction } from '#shell/use-action.ts'
import { deviceBackupNameFromFile, copyTellsAll } from '#storage/backup/backup-names.ts'
import { onlyForTheirDm } from '#storage/backup/device-backups.ts'
import { notABackup } from '#storage/backup/parse-backup.ts'
import { subscribeSeat } from '#storage/device/seat.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { wayOutOfRoom } from '#storage/state/room-link.ts'
import type { RoomState } from '#storage/state/room-state.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FileButton } from '#ui/controls/file-button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import { BackupList } from './backup-list.tsx'
import { BackupPasswordDialog } from './backup-password-dialog.tsx'
import { BackupReviewDialog } from './backup-review-dialog.tsx'
import { SettingsPart } from './settings-part.tsx'
import { useBackups } from './use-backups.ts'

/**
 * Keyed by what saveBackup reports. The Record type makes a new outcome fail to compile until it
 * has a text. An unshared file still counts as success, because the copy on the device exists.
 */
const savedTexts: Record<SavedHow, string> = {
  'on-device': 'Backup saved on this device.',
  'as-file': 'Backup export completed. Verify the file in your chosen destination.',
  'not-shared': 'Backup saved on this device. The file was not shared.',
}

/** Keeps named copies of the campaign on this device, and moves them to and from files. */
export function DeviceBackupsPanel() {
  // Reads the guest state again whenever the seat reports a change. The check sits out here
  // because hooks can't be called conditionally: a guest never mounts DeviceBackups, so its list
  // and its draft are not set up at all.
  const isGuest = useSyncExternalStore(subscribeSeat, isGuestSession)
  return (
    <SettingsPart
      title="Device backups"
      hint={isGuest ? onlyForTheirDm : 'Save on this device or download a backup file.'}
    >
      {!isGuest && <DeviceBackups />}
    </SettingsPart>
  )
}

function DeviceBackups() {
  const isPlayer = useSeat().role === 'player'
  const campaignName = useCampaignName()
  const room = useRoomState()
  // The list is undefined until there is something to show, and the BackupList is left out until
  // then. Reload has to be called after whatever may have changed the stored copies.
  const { backups, isProtected, reload } = useBackups()
  const { isBusy, report } = useAction()
  // The action held back for its password. It is kept whole, so the dialog can carry out exactly
  // what was asked for; undefined means that no dialog is open.
  const [waiting, setWaiting] = useState<BackupAction>()
  // Set by actions other than save and export, which are shown to the user before anything more
  // happens.
  const [review, setReview] = useState<BackupReview>()
  const keepFocus = useKeptFocus(isBusy || waiting !== undefined || review !== undefined)
  const edit = useTextDraft({
    form: 'backup-name',
    subject: 'device backup',
    isHolding: waiting !== undefined || review !== undefined,
  })
  const { text: name } = edit

  // Runs an action whose passwords, if it needs them, are known. It is reached from start without
  // passwords and from the password dialog with them. It catches nothing itself, so a failure goes
  // back to whichever of the two called it. A review returns before the reload below, as its
  // dialog reloads when it closes.
  const carryOut = async (action: BackupAction, passwords: BackupPasswords = {}) => {
    if (action.kind === 'save') {
      // The typed name is settled after the save has succeeded. If saveBackup throws, this line is
      // never passed and the draft stays for another try.
      toast.success(savedTexts[await saveBackup(action, passwords)])
      edit.settle()
    } else if (action.kind === 'export') {
      // A falsy result means the user backed out, which is no error: it gets a neutral toast, and
      // the list is still reloaded.
      if (await exportBackup(action, passwords))
        toast.success('Backup export completed. Keep and verify the file outside the app for recovery.')
      else toast('Export cancelled. Your device backup is still available.')
    } else return setReview(await reviewBackup(action, passwords))
    reload()
  }
  // Takes a function rather than a finished action, so that reading a file or looking up a copy
  // happens inside report. A failure there is then told with the same fallback text as a failure
  // of the action itself.
  const start = async (
    asked: () => BackupAction | Promise<BackupAction>,
    otherwise = 'That save could not be used.',
  ) => {
    // A second request is dropped, not queued, while one is running or a dialog is open. Otherwise
    // it could replace the waiting action or the review under the user's hands.
    if (isBusy || waiting || review) return
    keepFocus()
    await report(async () => {
      const action = await asked()
      // Parking the action ends this run, so isBusy does not last while the user types a password.
      // The dialog later calls carryOut directly and does not come back through start, whose guard
      // would turn it away.
      if (await needsPassword(action)) setWaiting(action)
      else await carryOut(action)
    }, otherwise)
  }
  // An empty field falls back to the campaign's name, the same one the placeholder shows. A name
  // of spaces alone is not empty and is passed on as typed.
  const save = (download: boolean) => start(() => ({ kind: 'save', name: name || campaignName, download }))
  // Only reads the file and names the copy after it. The value goes on unchecked in shape to the
  // password question and then to reviewBackup.
  const importFile = async (file: File): Promise<BackupAction> => {
    const value = await readJsonFile(file, notABackup)
    return { kind: 'import', name: deviceBackupNameFromFile(file.name), value }
  }
  const submit = () => {
    void save(false)
  }
  return (
    <>
      {isPlayer && (
        <p className="small hint">
          Device backups keep a copy of what this device has of the campaign. Only the DM can bring back all of it.
        </p>
      )}
      <Form className="grid grid-cols-[minmax(0,1fr)_auto] items-end gap-x-2 gap-y-1" onSend={submit}>
        <TextField label="Save name" placeholder={campaignName} value={name} maxLength={80} onChange={edit.write} />
        <Button type="submit" disabled={isBusy}>
          Save
        </Button>
        <DraftNotice of={edit} />
        <p className="small hint col-span-full">Save stores a named backup on this device.</p>
      </Form>
      <div className="settings-deed">
        <p className="small">
          <strong>Download backup</strong> saves the current campaign as a file on your device.{' '}
          {!isPlayer && copyTellsAll}
        </p>
        <Button variant="secondary" disabled={isBusy} onClick={() => void save(true)}>
          <Download className="ico" aria-hidden />
          Download backup
        </Button>
      </div>
      <div className="settings-deed">
        <p className="small">
          <strong>Import</strong> adds a backup file to this list. Import adds a copy without replacing the current
          campaign.
        </p>
        <FileButton
          label="Backup file"
          accept="application/json,.json"
          disabled={isBusy}
          onChoose={(file) => void start(() => importFile(file), 'That file could not be imported.')}
        >
          <Upload className="ico" aria-hidden />
          Import
        </FileButton>
      </div>
      {isProtected && (
        <p className="small hint">These actions ask for the campaign password, and the file is locked.</p>
      )}
      {room.joined && (
        <div className="banner">
          <p>
            No backup can be loaded while this device is in a shared room. {wayOutOfRoom()} The room keeps its campaign.
            {!isPlayer &&
              ' A single character comes out of a downloaded one with “Import a new character” in Character sheets.'}
          </p>
        </div>
      )}
      {backups && (
        <BackupList
          backups={backups}
          isBusy={isBusy}
          onAction={(action) => void start(() => findAgain(action))}
          onRemoved={reload}
        />
      )}
      {!isPhoneApp() && <BrowserPromise />}
      <Disclosure
        variant="inline"
        summary="What a backup holds, and how to keep it"
        bodyClassName="small hint grid gap-2"
      >
        <p>
          Load replaces the current campaign with the selected backup. Export downloads it. Device copies can be lost if
          you clear site data, clear app storage, or uninstall. Keep an exported file outside the app, and verify it by
          importing it before relying on it.
        </p>
        {room.joined && <p>{roomText(room)}</p>}
      </Disclosure>
      {waiting && (
        <BackupPasswordDialog
          action={waiting}
          onSubmit={(passwords) => carryOut(waiting, passwords)}
          onClose={() => setWaiting(undefined)}
        />
      )}
      {review && (
        <BackupReviewDialog
          review={review}
          campaignName={campaignName}
          onClose={() => {
            // Clearing the review also reopens the guard in start. The reload belongs here because
            // carryOut returned before its own.
            setReview(undefined)
            reload()
          }}
        />
      )}
    </>
  )
}

/** How long the browser keeps all this. */
function BrowserPromise() {
  // Undefined until the browser has answered. Nothing is rendered meanwhile, so that neither
  // promise is shown before it is known to hold.
  const [isKept, setKept] = useState<boolean>()
  // The void keeps the promise from being returned, since React takes an effect's return value for
  // its cleanup function. The empty list asks once per mount.
  useEffect(() => void isStorageKept().then(setKept), [])
  if (isKept === undefined) return null
  return (
    <p className="small hint">
      {isKept ? (
        'This browser keeps what is stored here until you delete it.'
      ) : (
        <>
          This browser may delete what is stored here when space runs short. Safari does so after seven days without a
          visit, and a private window when it closes. A downloaded file is safe from it, and so is a copy in your{' '}
          <TextLink href="/account#account-backups">Cloud backups</TextLink>. An icon on your home screen isn’t deleted
          either, but begins without your campaigns: import a copy there.
        </>
      )}
    </p>
  )
}

/** What a shared campaign means for its backups. */
function roomText(room: RoomState): string {
  // Any role but player gets the text for the complete campaign. The caller asks for this text
  // only when the room is joined.
  const own =
    room.role === 'player'
      ? 'Your backup contains only the data available to your character. The DM should keep the complete campaign backup.'
      : 'Your backup includes the shared campaign and the books and catalog stored on this device.'
  return `${roomLabels(room).mode} backups refresh from the shared campaign first. Submit or resolve your pending actions before saving; export pending actions from the sync panel to preserve an unfinished turn. ${own}`
}
