/*
 * Asks for the password of a save and takes the device back for the DM when it fits. Sending the
 * form checks the room, then the owner, then the password, and the room once more; only after that
 * does the seat change and the dialog close. The button is disabled while a check runs or nothing
 * is typed.
 */
import { useState } from 'react'
import { useIsLent } from '#ledger/use-is-lent.ts'
import { useIsPlayerCopy } from '#ledger/use-is-player-copy.ts'
import { must } from '#model/base/refusal.ts'
import { assertNotInRoom } from '#rooms/room-state-store.ts'
import { signedInAccountId, takeDeviceBack, whoseCampaign } from '#storage/device/whose.ts'
import { checkSeatPassword, type SeatLock } from '#storage/lock/seat-lock.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { Button } from '#ui/controls/button.tsx'
import { PasswordField } from '#ui/controls/password-field.tsx'
import { Form } from '#ui/controls/form.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { AppLink } from '../links/app-link.tsx'
import { useAction } from '../use-action.ts'

interface RoleSwitchDialogProps {
  /**
   * Whoever shows the dialog must have read a lock first; there is no case for a missing one.
   */
  lock: SeatLock
  onClose: () => void
}

/** Makes a player's browser the DM's, for whoever owns the campaign and knows its password. */
export function RoleSwitchDialog({ lock, onClose }: RoleSwitchDialogProps) {
  const [password, setPassword] = useState('')
  const isCopy = useIsPlayerCopy()
  const isLent = useIsLent()
  const { isBusy, fault, carryOut } = useAction()
  const submit = () =>
    carryOut(async () => {
      // Asked on sending, not on opening, because the dialog may stand open for long.
      must(!roomLink().joined, 'Disconnect from the shared campaign before changing roles.')
      // Both the open campaign and the account are read afresh here, so a switch of either while
      // the dialog was open counts.
      const whose = whoseCampaign(getActiveCampaignId(), signedInAccountId())
      must(whose === 'own', 'Sign in and open a campaign you own to act as its Dungeon Master.')
      must(await checkSeatPassword(password, lock), 'That password does not match this save.')
      // The wait for the password check leaves time to join a room, so this must stay after it and
      // directly before the device is taken back.
      assertNotInRoom()
      takeDeviceBack()
      onClose()
    }, 'That password does not match this save.')
  return (
    <ThemedDialog open onOpenChange={onClose} title="Switch to dungeon master">
      <Form className="grid gap-4" onSend={submit}>
        <p className="small hint">
          Enter the password from this save.
          {isCopy && ' The activity report you send will say this browser on this device became the dungeon master.'}
        </p>
        <PasswordField label="Password" data-autofocus value={password} onChange={setPassword} />
        <ErrorLine>{fault}</ErrorLine>
        {isLent && (
          <AppLink href="/account" className="link small" onClick={onClose}>
            Forgotten the password?
          </AppLink>
        )}
        <DialogFoot>
          <Button type="submit" disabled={isBusy || !password}>
            Switch to dungeon master
          </Button>
        </DialogFoot>
      </Form>
    </ThemedDialog>
  )
}
