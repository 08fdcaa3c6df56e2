/*
 * Shows the shared roll log for the room's code once the room state says joined; until then
 * RollLog is not mounted, and an empty state links to the private roll history instead.
 */
import { useRoomState } from '#ledger/use-room-state.ts'
import { RollLog } from '#shell/dice/roll-log.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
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
      action={<ArrowLink href="/characters#dice">Your private dice and roll history</ArrowLink>}
    />
  )
}
