import type { ReactNode } from 'react'
import { askConfirm } from '#platform/dialogs.ts'
import { type Seat, setSeat } from '#storage/device/seat.ts'
import { readSeatLock } from '#storage/lock/seat-lock.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { Button } from '#ui/controls/button.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { confirmContextChange } from '../drafts/context-guard.ts'
import { RoleSwitchDialog } from './role-switch-dialog.tsx'

const inRoomText =
  'Disconnect from the shared campaign before changing roles. Open Multiplayer and leave the room or end the session first.'

/** Changes the role as far as questions do; what takes a dialog of its own comes back as one. */
export async function startRoleChange(seat: Seat, onClose: () => void): Promise<ReactNode> {
  const blocked = (reason: string) => <RoleChangeBlocked reason={reason} onClose={onClose} />
  if (!(await confirmContextChange())) return undefined
  if (roomLink().joined) return blocked(inRoomText)
  const isDm = seat.role === 'dm'
  // A campaign whose password can't be read has none that could be asked for.
  const lock = await readSeatLock().catch(() => null)
  if (!lock) return blocked(isDm ? noPassword.dm : noPassword.player)
  if (!isDm) return <RoleSwitchDialog seat={seat} lock={lock} onClose={onClose} />
  const question = {
    title: 'Switch to player?',
    body: 'This browser will act as a player. You will need the campaign password to become the dungeon master again.',
    confirmLabel: 'Switch to player',
  }
  if (!(await askConfirm(question))) return undefined
  if (roomLink().joined) return blocked(inRoomText)
  setSeat({ ...seat, role: 'player', handedOver: true })
  return undefined
}

function RoleChangeBlocked({ reason, onClose }: { reason: string; onClose: () => void }) {
  return (
    <ThemedDialog open onOpenChange={onClose} title="Role change blocked">
      <p>{reason}</p>
      <DialogFoot>
        <Button variant="secondary" onClick={onClose}>
          OK
        </Button>
      </DialogFoot>
    </ThemedDialog>
  )
}

const noPassword = {
  dm: 'Set a password in Settings before changing roles.',
  player: 'The dungeon master has not set a password. This browser cannot become the dungeon master until then.',
}
