/*
 * Lists the work that is left on this device and lets the account export it, look at it or discard
 * it. Entries come from two sources: device keys handed in by the parent, read here on each
 * render, and recoveries from the shared room state. Older copies are only counted until a check
 * against the account's library makes the matching ones available. Most actions go through one
 * runner that shows a failure in the line at the bottom.
 */
import { type ReactNode, useState } from 'react'
import { failureText } from '#platform/failure-text.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { must } from '#model/base/refusal.ts'
import { countOf } from '#model/base/text.ts'
import { askConfirm, type SaveCopy } from '#platform/dialogs.ts'
import { keepValue, type KeptKey } from '#platform/device-values.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { downloadJson } from '#platform/save-file.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { loadRoomTools } from '#rooms/resume-room.ts'
import { useAction } from '#shell/use-action.ts'
import { getCampaignRegistry } from '#storage/device/campaign-registry.ts'
import { isArchivedCopy, readDeviceCopy } from '#storage/device/room/device-copies.ts'
import { readRecoveryCopy } from '#storage/device/room/recovery-copies.ts'
import { readRoomSeatOf } from '#storage/device/room/room-seat.ts'
import { type RecoveryPreview, recoveryPreview } from '#storage/device/room/recovery-preview.ts'
import { isShut } from '#storage/device/whose.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'

interface Checked {
  /**
   * How many copies the check matched to this account, and below it how many it couldn't.
   */
  verified: number
  remaining: number
  /**
   * False when the result couldn't be stored on this device, in which case the member is told to
   * export before closing the tab.
   */
  durable: boolean
}

interface RecoveryPanelProps {
  userId: string
  /** Where this device keeps work that no room has. */
  deviceKeys: readonly KeptKey[]
  /** Something there is gone. */
  onDiscard: () => void
}

export function RecoveryPanel({ userId, deviceKeys, onDiscard }: RecoveryPanelProps) {
  // The last of these only picks the wording for hidden copies: not checked yet, or checked
  // without a match.
  const { recoveries, unverifiedRecoveries, legacyRecoveryChecked } = useRoomState()
  const [fault, setFault] = useState('')
  const { isBusy: isChecking, whileBusy } = useAction()
  // Stays undefined until a check has succeeded, and the result line shows only then.
  const [checked, setChecked] = useState<Checked>()
  // Clears the old fault, runs the action and turns a failure into text. It doesn't pass the
  // rejection on, so callers can drop its promise.
  const run = async (action: () => Promise<unknown>, fallback = 'Please try again.') => {
    setFault('')
    try {
      await action()
    } catch (error) {
      setFault(failureText(error, fallback))
    }
  }
  const verify = async () => {
    // The earlier result goes first; if this check fails, its numbers would otherwise stand beside
    // the fault.
    setChecked(undefined)
    await whileBusy(() =>
      run(async () => {
        const { user, members } = await accountRequest('library?brief=1')
        // The device may be signed in to another account than the one this panel is for. Throwing
        // here keeps that account's memberships from being used to claim copies for this user.
        must(user.id === userId, 'Sign in to the account that owns these campaigns.')
        // The room tools are loaded when they are needed, not with the panel. The copies that now
        // match arrive in the list through the room state; this keeps just the counts.
        setChecked((await loadRoomTools()).verifyLegacyRecoveries(userId, members))
      }, 'Ownership could not be checked.'),
    )
  }
  // An archived copy can be discarded, but work of a seat still in use can't: it has an export
  // button only, as it may yet reach its room. Copies from the room state offer both.
  return (
    <section aria-label="Device recovery copies" className="grid w-full gap-3">
      <h2 className="subheading">Device recovery copies</h2>
      <p>
        What you did in shared campaigns on this device and no room has received, such as purchases and notes. Nothing
        of it counts there yet.
      </p>
      <p className="small hint">
        Export device work here even if opening a campaign needs attention. Open the campaign to reconcile pending
        changes in Multiplayer. Retry sends pending actions in Live mode or saves an unfinished online turn in
        Turn-based mode; Submit turn remains a separate action. Archived copies from older seats or conflicting
        revisions remain separate from the server save and are never replayed under a new seat. Guest work is
        memory-only; export it to a file before closing this tab if you need a recovery copy.
      </p>
      {checked && <CheckedLine {...checked} />}
      <ul className="border-t border-ruled empty:hidden">
        {deviceKeys.map((key) => {
          const copy = readDeviceCopy(key, userId)
          const isArchived = isArchivedCopy(copy)
          // Two commands give "AAAA: 2 archived device actions" for an archived copy, and "BBBB: 2
          // device actions awaiting reconciliation" for a seat in use.
          const actions = countOf(copy.commands.length, isArchived ? 'archived device action' : 'device action')
          return (
            <Entry
              key={key}
              code={copy.code}
              title={`${copy.code}: ${actions}${isArchived ? '' : ' awaiting reconciliation'}`}
              preview={recoveryPreview(copy)}
            >
              <ExportButton onExport={() => run(() => exportDeviceCopy(key, userId))} />
              {isArchived && (
                <DiscardButton
                  onExport={async () => exportDeviceCopy(key, userId)}
                  onDiscard={async () => {
                    // Null removes the stored value.
                    keepValue(key, null)
                    // The removal alone draws nothing again. This makes the parent render, which
                    // looks up the keys afresh, and the entry drops out.
                    onDiscard()
                  }}
                />
              )}
            </Entry>
          )
        })}
        {recoveries.map(({ id, code, pending }) => (
          <Entry
            key={id}
            code={code}
            title={`${code}: ${countOf(pending, 'unsent device action')}`}
            preview={previewOf(id)}
          >
            <ExportButton onExport={() => run(async () => (await loadRoomTools()).exportRecoveryCopy(id))} />
            <DiscardButton
              onExport={async () => (await loadRoomTools()).exportRecoveryCopy(id)}
              onDiscard={() => run(async () => (await loadRoomTools()).discardRecoveryCopy(id))}
            />
          </Entry>
        ))}
      </ul>
      {unverifiedRecoveries > 0 && (
        <>
          <p className="small">
            {countOf(unverifiedRecoveries, 'older recovery copy is', 'older recovery copies are')} preserved. The
            contents
            {legacyRecoveryChecked
              ? " could not be matched to this account's saved DM campaigns and remain private."
              : " remain hidden until this account's saved DM campaigns verify ownership."}{' '}
            Unverified copies remain unchanged for device recovery.
          </p>
          <Button
            variant="secondary"
            className="justify-self-start"
            disabled={isChecking}
            onClick={() => void verify()}
          >
            {isChecking ? 'Checking ownership…' : 'Verify older recovery copies'}
          </Button>
        </>
      )}
      <ErrorLine>{fault}</ErrorLine>
    </section>
  )
}

/** A seat that goes on has its work saved as it is now, with the time; what was put aside is saved as it was. */
function exportDeviceCopy(key: KeptKey, userId: string): Promise<boolean> {
  // Read again at the moment of export, so actions added since the list was drawn are in the file.
  const copy = readDeviceCopy(key, userId)
  // The order matters: a time in the copy overrides the present one set before it. An archived
  // copy with exportedAt 0 keeps 0; a seat in use has none and gets the current time.
  return downloadJson(`coinreckon-device-recovery-${copy.code}.json`, { exportedAt: Date.now(), ...copy })
}

/**
 * A copy that can't be read must not take the whole list down with it.
 */
function previewOf(id: string): RecoveryPreview | undefined {
  try {
    return recoveryPreview(readRecoveryCopy(id))
  } catch {
    // The entry then shows without its preview but keeps its buttons.
    return undefined
  }
}

/**
 * With one copy matched and one left over, it says that 1 recovery copy is available and 1 older
 * copy could not be matched. With none left over, the middle sentence is dropped.
 */
function CheckedLine({ verified, remaining, durable }: Checked) {
  return (
    <p role="status" className="small font-semibold">
      Ownership checked. {countOf(verified, 'recovery copy is', 'recovery copies are')} available to export.
      {remaining > 0 &&
        ` ${countOf(remaining, 'older copy', 'older copies')} could not be matched to this account's saved DM campaigns. Unmatched copies remain private and unchanged. Sign in to the account that originally hosted their rooms to check again.`}
      {!durable &&
        ' Verification could not be saved on this device. Export the verified work before closing this tab; the original copy is preserved.'}
    </p>
  )
}

interface EntryProps {
  /** Of the room. */
  code: string
  title: string
  /**
   * Undefined when the copy couldn't be previewed.
   */
  preview: RecoveryPreview | undefined
  /** What can be done with it. */
  children: ReactNode
}

function Entry({ code, title, preview, children }: EntryProps) {
  // Finds the campaign on this device whose seat is in the same room, to give the code a name
  // people know. Shut campaigns are passed over before their seat is read, so their names don't
  // show. Without a match, the line with the name is left out.
  const campaign = getCampaignRegistry().campaigns.find(({ id }) => !isShut(id) && readRoomSeatOf(id)?.code === code)
  return (
    <li className="flex flex-wrap items-center justify-between gap-x-4 border-b border-line py-2">
      <div className="flex-[1_1_14rem]">
        <p className="font-semibold">{title}</p>
        {campaign && <p className="small hint">From “{campaign.name}”</p>}
      </div>
      <div className="actions">{children}</div>
      {preview && <RecoveryActionPreview {...preview} />}
    </li>
  )
}

/**
 * Expects a callback that deals with its own failures, since the promise is dropped; the panel
 * passes ones wrapped in its runner.
 */
function ExportButton({ onExport }: { onExport: () => Promise<void> }) {
  return (
    <Button variant="secondary" onClick={() => void onExport()}>
      Export device recovery copy
    </Button>
  )
}

interface DiscardButtonProps {
  /**
   * Offered inside the question itself, so the work can still be saved before the answer.
   */
  onExport: SaveCopy
  onDiscard: () => Promise<void>
}

/**
 * Asks before it removes anything, and leaves the removal to the caller, as the two kinds of entry
 * are kept in different places.
 */
function DiscardButton({ onExport, onDiscard }: DiscardButtonProps) {
  const discard = async () => {
    const isSure = await askConfirm({
      title: 'Discard this recovery copy?',
      body: "These unsent actions are gone for good. This removes only this account's selected device copy.",
      tone: 'danger',
      copy: onExport,
      confirmLabel: 'Discard',
    })
    // Any other answer leaves the copy where it is, even if it was exported from the dialog.
    if (isSure) await onDiscard()
  }
  return (
    <Button variant="ghost" onClick={() => void discard()}>
      Discard recovery copy
    </Button>
  )
}

/** What the actions were about, for somebody who decides what becomes of them. */
function RecoveryActionPreview({ seat, capturedAt, commands }: RecoveryPreview) {
  // The time is compared with null and not just tested for being there, because 0 is a valid
  // moment and must not read as "Unknown".
  return (
    <Disclosure
      variant="inline"
      className="basis-full"
      summary={`Review original action scope · ${countOf(commands.length, 'action')}`}
      bodyClassName="small grid gap-2 pb-2"
    >
      <p>
        Original seat: {seat}. Captured: {capturedAt === null ? 'Unknown' : formatMoment(capturedAt)}.
      </p>
      <p className="hint">
        Actions belong to this room and original seat. This preview does not send or replay them. Message and journal
        text remain in the recovery export.
      </p>
      <ol className="list-decimal pl-6">
        {commands.map((line, index) => (
          // oxlint-disable-next-line react/no-array-index-key -- the list never changes
          <li key={index}>{line}</li>
        ))}
      </ol>
    </Disclosure>
  )
}
