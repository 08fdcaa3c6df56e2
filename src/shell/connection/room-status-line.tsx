import { useSyncExternalStore } from 'react'
import { useRoomState } from '#ledger/use-room-state.ts'
import { getOnlineStatus, subscribeOnlineStatus } from '#platform/online-status.ts'
import { roomStatusLines } from '#rooms/status/room-status.ts'
import { AppLink } from '../links/app-link.tsx'

/** Whose turn it is, or why nobody plays; nothing while everybody may act. */
export function RoomStatusLine() {
  const room = useRoomState()
  const isOnline = useSyncExternalStore(subscribeOnlineStatus, getOnlineStatus)
  const { joined, live, viewOnly, lastSync } = room
  if (!joined || (live && !viewOnly)) return null
  const { room: place, play, turn } = roomStatusLines(room, { online: isOnline })
  const isSure = isOnline && lastSync > 0
  const pause = isSure ? `${play}. The DM can prepare and resume play in Multiplayer.` : play
  const text = viewOnly ? pause : turn || `${place} · ${play}`
  return (
    <p className="small hint">
      {turn && room.mine ? (
        // The turn ends there.
        <AppLink href="/share" className="link">
          {text}
        </AppLink>
      ) : (
        text
      )}
    </p>
  )
}
