import { useSeat } from '#ledger/use-ledger.ts'
import { useTestMode } from '#ledger/use-room-state.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { usePlayerPreview } from '../preview/use-player-preview.ts'
import { useRoleChange } from './use-role-change.ts'

/** Who uses this device, and the way to hand it to the other side of the screen. */
export function RoleChip({ full = false }: { /** Says the role in words. */ full?: boolean }) {
  const isDm = useSeat().role === 'dm'
  const isPreviewing = usePlayerPreview() !== null
  const isTest = useTestMode()
  const { changeRole, dialog } = useRoleChange()
  const dmName = full ? 'Dungeon master' : 'DM, dungeon master'
  return (
    <>
      <button
        type="button"
        className="state"
        disabled={isPreviewing}
        aria-label={`${isDm ? dmName : 'Player'}. Change role.${isTest ? ' Test mode' : ''}`}
        onClick={changeRole}
      >
        <Badge tone="role">{isDm ? (full ? 'Dungeon Master' : 'DM') : 'Player'}</Badge>
        {isTest && <Badge>Test mode</Badge>}
      </button>
      {dialog}
    </>
  )
}
