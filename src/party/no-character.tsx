import { useRoomState } from '#ledger/use-room-state.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'

/** What a player sees who has nobody to play: why, and where that changes. */
export function NoCharacter() {
  const { joined } = useRoomState()
  return (
    <EmptyState
      title="No character assigned on this device."
      // A player doesn't hear which of the two it is.
      body={
        joined
          ? 'You are in the room, but your character isn’t there any more: the DM has removed or hidden it. Ask the DM to bring it back, or leave the room and join again with another one.'
          : 'Join a room with your DM’s invitation, or ask the DM to give this device a character.'
      }
      action={
        <AppLink href="/share" className="link">
          Open your campaign to choose a character <span className="arrow">→</span>
        </AppLink>
      }
    />
  )
}
