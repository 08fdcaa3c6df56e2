/*
 * Finds out what stands between this browser and the other role, and gives back the dialog for it.
 * `startRoleChange` lets `confirmOtherSeat` object first, then looks at the room, then at the
 * password lock; the first obstacle settles the answer. With a lock, a DM gets the hand-over
 * dialog and a player the password dialog; without one, either is told what is missing. The
 * password dialog checks room and owner anew when it is sent, since both may have changed while it
 * stood open.
 */
import { type ReactNode, useState } from 'react'
import { useIsLent } from '#ledger/use-is-lent.ts'
import { useIsPlayerCopy } from '#ledger/use-is-player-copy.ts'
import { must } from '#model/base/refusal.ts'
import { assertNotInRoom } from '#rooms/room-state-store.ts'
import type { Seat } from '#storage/device/seat.ts'
import { checkSeatPassword, readSeatLock, type SeatLock } from '#storage/lock/seat-lock.ts'
import { ownsOpenCampaign, signedInAccountId, takeDeviceBack, whoseCampaign } from '#storage/device/whose.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { isCutOff, roomLink } from '#storage/state/room-link.ts'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { PasswordField } from '#ui/controls/password-field.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { confirmOtherSeat } from '../drafts/context-guard.ts'
import { AppLink } from '../links/app-link.tsx'
import { TextLink } from '../links/text-link.tsx'
import { useAction } from '../use-action.ts'
import { HandOverDialog } from './hand-over-dialog.tsx'

/** Changes the role as far as questions do; what takes a dialog of its own comes back as one. */
export async function startRoleChange(seat: Seat, onClose: () => void): Promise<ReactNode> {
  // Undefined is no dialog: `useRoleChange` then has nothing to draw, and the role stays as it
  // was.
  if (!(await confirmOtherSeat())) return undefined
  const isDm = seat.role === 'dm'
  // Made before it is known to be needed, since it serves twice: as the answer when a room is
  // joined already, and as what the hand-over dialog turns into when one is joined while it is
  // open. Being cut off counts for a DM only. A player who owns the open campaign reads `inRoom`,
  // any other player `asGuest`.
  const inRoom =
    isDm && isCutOff() ? (
      <RoleChangeBlocked reason={reasons.cutOff} onClose={onClose}>
        <AppLink href="/share#connection-recovery" className={buttonClass('primary')} onClick={onClose}>
          Open Multiplayer
        </AppLink>
      </RoleChangeBlocked>
    ) : (
      <RoleChangeBlocked
        reason={isDm ? reasons.hosting : ownsOpenCampaign() ? reasons.inRoom : reasons.asGuest}
        onClose={onClose}
      />
    )
  // This stands ahead of the lock, so that nobody is asked for a password that couldn't help them
  // while the room is joined.
  if (roomLink().joined) return inRoom
  // A campaign whose password can't be read has none that could be asked for.
  const lock = await readSeatLock().catch(() => null)
  // The lock only has to exist here: a device handed over without one would have no password to
  // come back with, as the player's case below shows.
  if (isDm && lock) return <HandOverDialog seat={seat} inRoom={inRoom} onClose={onClose} />
  if (lock) return <RoleSwitchDialog lock={lock} onClose={onClose} />
  // A player can't do anything about a missing password, so they get no link; the DM, who is left
  // for the last case, gets one to Settings.
  if (!isDm) return <RoleChangeBlocked reason={reasons.noPassword} onClose={onClose} />
  return (
    <RoleChangeBlocked reason="Set a password in Settings before changing roles." onClose={onClose}>
      <AppLink href="/settings#password" className={buttonClass('primary')} onClick={onClose}>
        Set a password
      </AppLink>
    </RoleChangeBlocked>
  )
}

interface RoleChangeBlockedProps {
  reason: string
  onClose: () => void
  /** The way out. */
  children?: ReactNode
}

/**
 * What is passed as `children` stands after OK in the foot of the dialog; without it, OK is the
 * only button there.
 */
function RoleChangeBlocked({ reason, onClose, children }: RoleChangeBlockedProps) {
  return (
    <ThemedDialog open onOpenChange={onClose} title="Role change blocked">
      <p>{reason}</p>
      <DialogFoot>
        <Button variant="secondary" onClick={onClose}>
          OK
        </Button>
        {children}
      </DialogFoot>
    </ThemedDialog>
  )
}

/**
 * These can stand below `startRoleChange` because it reads them when it is called, after the whole
 * module has run.
 */
const reasons = {
  cutOff:
    'Disconnect from the shared campaign before changing roles. The room can’t be reached: open Multiplayer and press “Disconnect with recovery copy”.',
  inRoom: 'Disconnect from the shared campaign before changing roles. Open Multiplayer and leave the room first.',
  // Leaving would only cost them their seat.
  asGuest: 'You play here as a player. Only your dungeon master can run this campaign.',
  hosting:
    'Disconnect from the shared campaign before changing roles. Open Multiplayer, end play and leave the room online, or close it.',
  noPassword: 'The dungeon master has not set a password. This browser cannot become the dungeon master until then.',
}

interface RoleSwitchDialogProps {
  /**
   * Not nullable: `startRoleChange` picks another dialog when no lock could be read.
   */
  lock: SeatLock
  onClose: () => void
}

/** Makes a player's browser the DM's, for whoever owns the campaign and knows its password. */
function RoleSwitchDialog({ lock, onClose }: RoleSwitchDialogProps) {
  // While this is empty, the button is disabled.
  const [password, setPassword] = useState('')
  const isCopy = useIsPlayerCopy()
  const isLent = useIsLent()
  const { isBusy, fault, carryOut } = useAction()
  const submit = () =>
    carryOut(async () => {
      // A room may have been joined since `startRoleChange` looked, for instance in another
      // window.
      must(!roomLink().joined, 'Disconnect from the shared campaign before changing roles.')
      // Anything but 'own' is refused before the password is looked at: knowing it isn't enough
      // without owning the campaign.
      const whose = whoseCampaign(getActiveCampaignId(), signedInAccountId())
      must(whose === 'own', 'Sign in and open a campaign you own to act as its Dungeon Master.')
      must(await checkSeatPassword(password, lock), 'That password does not match this save.')
      // Checking the password takes time, in which a room may be joined. Nothing is awaited
      // between this second look and the next line, so nothing can come between them.
      assertNotInRoom()
      // If this throws, `onClose` isn't reached and the dialog stays open for another try.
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
          <TextLink href="/account" className="small" onClick={onClose}>
            Forgotten the password?
          </TextLink>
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
