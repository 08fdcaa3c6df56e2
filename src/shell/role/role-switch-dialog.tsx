import { type SubmitEvent, useState } from 'react'
import { renewCampaignPassword } from '#ledger/backups/campaign-password.ts'
import { failureText } from '#ledger/run.ts'
import { useIsPlayerCopy } from '#ledger/use-is-player-copy.ts'
import { must } from '#model/base/refusal.ts'
import { assertNotInRoom } from '#rooms/room-state-store.ts'
import { ownerOf } from '#storage/state/campaign-owner.ts'
import { type Seat, setSeat } from '#storage/device/seat.ts'
import { checkSeatPassword, type SeatLock } from '#storage/lock/seat-lock.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { readLending, signedInAccountId } from '#storage/state/verified-account.ts'
import { Button } from '#ui/controls/button.tsx'
import { PasswordField } from '#ui/controls/password-field.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { AppLink } from '../links/app-link.tsx'

interface RoleSwitchDialogProps {
  seat: Seat
  lock: SeatLock
  onClose: () => void
}

/** Makes a player's browser the DM's, for whoever owns the campaign and knows its password. */
export function RoleSwitchDialog({ seat, lock, onClose }: RoleSwitchDialogProps) {
  const [password, setPassword] = useState('')
  const [confirmation, setConfirmation] = useState<string>()
  const isNew = confirmation !== undefined
  const isCopy = useIsPlayerCopy()
  const owner = ownerOf(getActiveCampaignId())
  const isOwner = owner !== null && owner === signedInAccountId()
  // Whoever signed in after the device was lent has proved whose account it is.
  const mayRenew = isOwner && readLending()?.lenderId === ''
  const isLent = Boolean(readLending()?.lenderId)
  const [fault, setFault] = useState('')
  const [isBusy, setBusy] = useState(false)
  const submit = async (event: SubmitEvent) => {
    event.preventDefault()
    setBusy(true)
    try {
      must(!roomLink().joined, 'Disconnect from the shared campaign before changing roles.')
      must(isOwner, 'Sign in and open a campaign you own to act as its Dungeon Master.')
      if (isNew) await renewCampaignPassword(lock, password, confirmation)
      else must(await checkSeatPassword(password, lock), 'That password does not match this save.')
      assertNotInRoom()
      setSeat({ ...seat, role: 'dm', elevated: true, handedOver: false })
      onClose()
    } catch (error) {
      setFault(failureText(error, 'That password does not match this save.'))
      setBusy(false)
    }
  }
  return (
    <ThemedDialog open onOpenChange={onClose} title="Switch to dungeon master">
      <form className="grid gap-4" onSubmit={(event) => void submit(event)}>
        <p className="small hint">
          {isNew
            ? 'You signed in with the account that owns this campaign. Saves that the old password locked still ask for that one.'
            : `Enter the password from this save.${isCopy ? ' The activity report you send will say this browser on this device became the dungeon master.' : ''}`}
        </p>
        <PasswordField
          key={String(isNew)}
          label={isNew ? 'New password' : 'Password'}
          autoComplete={isNew ? 'new-password' : 'current-password'}
          data-autofocus
          value={password}
          onChange={setPassword}
        />
        {isNew && (
          <PasswordField
            label="Confirm password"
            autoComplete="new-password"
            value={confirmation}
            onChange={setConfirmation}
          />
        )}
        <ErrorLine>{fault}</ErrorLine>
        {isLent && (
          <AppLink href="/account" className="link small" onClick={onClose}>
            Forgotten the password?
          </AppLink>
        )}
        <DialogFoot>
          {mayRenew && !isNew && (
            <Button
              variant="secondary"
              onClick={() => {
                setPassword('')
                setFault('')
                setConfirmation('')
              }}
            >
              Set a new password
            </Button>
          )}
          <Button type="submit" disabled={isBusy || !password}>
            Switch to dungeon master
          </Button>
        </DialogFoot>
      </form>
    </ThemedDialog>
  )
}
