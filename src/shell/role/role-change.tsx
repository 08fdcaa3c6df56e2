import type { ReactNode } from 'react'
import type { Seat } from '#storage/device/seat.ts'
import { readSeatLock } from '#storage/lock/seat-lock.ts'
import { ownsOpenCampaign } from '#storage/device/whose.ts'
import { isCutOff, roomLink } from '#storage/state/room-link.ts'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { confirmOtherSeat } from '../drafts/context-guard.ts'
import { AppLink } from '../links/app-link.tsx'
import { HandOverDialog } from './hand-over-dialog.tsx'
import { RoleSwitchDialog } from './role-switch-dialog.tsx'

/** Changes the role as far as questions do; what takes a dialog of its own comes back as one. */
export async function startRoleChange(seat: Seat, onClose: () => void): Promise<ReactNode> {
  if (!(await confirmOtherSeat())) return undefined
  const isDm = seat.role === 'dm'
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
  if (roomLink().joined) return inRoom
  // A campaign whose password can't be read has none that could be asked for.
  const lock = await readSeatLock().catch(() => null)
  if (isDm && lock) return <HandOverDialog seat={seat} inRoom={inRoom} onClose={onClose} />
  if (lock) return <RoleSwitchDialog lock={lock} onClose={onClose} />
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
