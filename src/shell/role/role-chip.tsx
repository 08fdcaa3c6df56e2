import { useState } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { useTestMode } from '#ledger/use-room-state.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { setSeat } from '#storage/device/seat.ts'
import { readSeatLock, type SeatLock } from '#storage/lock/seat-lock.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { usePlayerPreview } from '../preview/use-player-preview.ts'
import { confirmContextChange } from '../drafts/context-guard.ts'
import { RoleSwitchDialog } from './role-switch-dialog.tsx'

const inRoomText =
  'Disconnect from the shared campaign before changing roles. Open Multiplayer and leave the room or end the session first.'

/** Who uses this device, and the way to hand it to the other side of the screen. */
export function RoleChip({ full = false }: { /** Says the role in words. */ full?: boolean }) {
  const seat = useSeat()
  const isPreviewing = usePlayerPreview() !== null
  const [blocked, setBlocked] = useState('')
  const [lock, setLock] = useState<SeatLock>()
  const isDm = seat.role === 'dm'
  const isTest = useTestMode()
  const dmName = full ? 'Dungeon master' : 'DM, dungeon master'

  const changeRole = async () => {
    if (!(await confirmContextChange())) return
    if (roomLink().joined) return setBlocked(inRoomText)
    // A campaign whose password can't be read has none that could be asked for.
    const known = await readSeatLock().catch(() => null)
    if (!known) return setBlocked(isDm ? noPassword.dm : noPassword.player)
    if (!isDm) return setLock(known)
    const question = {
      title: 'Switch to player?',
      body: 'This browser will act as a player. You will need the campaign password to become the dungeon master again.',
      confirmLabel: 'Switch to player',
    }
    if (!(await askConfirm(question))) return
    if (roomLink().joined) setBlocked(inRoomText)
    else setSeat({ ...seat, role: 'player', handedOver: true })
  }
  return (
    <>
      <button
        type="button"
        className="state"
        disabled={isPreviewing}
        aria-label={`${isDm ? dmName : 'Player'}. Change role.${isTest ? ' Test mode' : ''}`}
        onClick={() => void changeRole()}
      >
        <Badge tone="role">{isDm ? (full ? 'Dungeon Master' : 'DM') : 'Player'}</Badge>
        {isTest && <Badge>Test mode</Badge>}
      </button>
      {blocked && <RoleChangeBlocked reason={blocked} onClose={() => setBlocked('')} />}
      {lock && <RoleSwitchDialog seat={seat} lock={lock} onClose={() => setLock(undefined)} />}
    </>
  )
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
