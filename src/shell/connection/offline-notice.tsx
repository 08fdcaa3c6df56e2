import { useLocation } from '@tanstack/react-router'
import { CloudOff } from 'lucide-react'
import { useRoomState } from '#ledger/use-room-state.ts'
import { useIsOnline } from '#platform/online-status.ts'
import { useBetweenTaps } from '#platform/use-between-taps.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'

/** These screens say themselves how the room is. */
export function tellsOfRoom(pathname: string): boolean {
  return pathname === '/share' || pathname === '/maps'
}

/**
 * What is safe, and what isn't, while there is no connection. In a room, what tells of the room says it: on a map, this would
 * move the picture under the finger that plays or uncovers there, at each tunnel.
 */
export function OfflineNotice() {
  const isOnline = useBetweenTaps(useIsOnline())
  const { joined } = useRoomState()
  const isTold = useLocation({ select: ({ pathname }) => joined && pathname !== '/share' })
  if (isOnline || isTold) return null
  return (
    <div role="status" className="banner">
      <CloudOff className="ico" aria-hidden />
      <p>{offlineText()}</p>
    </div>
  )
}

export function offlineText(): string {
  const copy = isGuestSession()
    ? 'Keep this page open: once it is closed, your player campaign comes back only with a connection.'
    : 'This device keeps its owned local campaign.'
  return `Offline. ${copy} A shared change is not saved until the server accepts it.`
}
