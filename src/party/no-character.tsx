import { useNavigate } from '@tanstack/react-router'
import { reportFailure } from '#ledger/run.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { loadRoomTools } from '#rooms/resume-room.ts'
import { hasPendingCommands } from '#rooms/room-state-store.ts'
import { discardWhenSure } from '#shell/connection/discard-when-sure.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'

/** What a player sees who has nobody to play: why, and where that changes. */
export function NoCharacter() {
  const { joined, viewOnly } = useRoomState()
  const { purseIds } = useSeat()
  const lent = useLedgerValue(({ purses }) =>
    purses.find(({ id, control }) => control === 'npc' && purseIds.includes(id)),
  )
  if (!joined)
    return (
      <EmptyState
        title="No character assigned on this device."
        body="Join a room with your DM’s invitation, or ask the DM to give this device a character."
        action={<ArrowLink href="/share">Open your campaign to choose a character</ArrowLink>}
      />
    )
  return (
    <EmptyState
      title={lent ? `The DM plays ${lent.name} now.` : 'Your character isn’t in the campaign any more.'}
      // Of one that is gone, a player doesn't hear which of the two it is.
      body={`${lent ? 'The sheet is kept, but closed to players. Ask the DM to give the character back' : 'The DM has removed or hidden it. Ask the DM to bring it back'}, or choose another one${viewOnly ? ' when play resumes' : ''}.`}
      action={!viewOnly && <ChooseAnother />}
    />
  )
}

/** Leads to the free characters of the same room. */
function ChooseAnother() {
  const { code, inviteSession } = useRoomState()
  const navigate = useNavigate()
  const choose = () =>
    reportFailure(async () => {
      const tools = await loadRoomTools()
      // What the character did goes with it.
      if (hasPendingCommands() && !(await discardWhenSure(tools))) return
      // Before the seat is gone, which would lead to the hub without an invitation.
      await navigate({ to: '/share', search: { join: code, session: inviteSession } })
      await tools.leaveRoom()
    }, 'The room could not be reached.')
  return <Button onClick={() => void choose()}>Choose another character</Button>
}
