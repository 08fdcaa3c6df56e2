import { useRoomState } from '#ledger/use-room-state.ts'
import { RollLog } from '#shell/dice/roll-log.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'

/** What everybody in the room has rolled, while they go on rolling. */
export function SharedRolls() {
  const { joined, code } = useRoomState()
  if (joined)
    return (
      <div className="max-w-3xl">
        <RollLog code={code} />
      </div>
    )
  return (
    <EmptyState
      title="Join an online campaign to see shared rolls."
      action={
        <AppLink href="/characters#dice" className="link">
          Your private dice and roll history <span className="arrow">→</span>
        </AppLink>
      }
    />
  )
}
