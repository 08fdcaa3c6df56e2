import { lazy, Suspense } from 'react'
import { useRoomState } from '#ledger/use-room-state.ts'

/*
 * What the frame says of a shared room. Most campaigns are played in none: it loads with the first one.
 */

const RoomPill = lazy(async () => ({ default: (await import('./room-pill.tsx')).RoomPill }))
const SyncNotice = lazy(async () => ({ default: (await import('./sync-status-banner.tsx')).SyncNotice }))

export function RoomPillSlot() {
  const { joined } = useRoomState()
  return <Suspense>{joined && <RoomPill />}</Suspense>
}

export function SyncNoticeSlot() {
  const { joined, recoveries, unverifiedRecoveries } = useRoomState()
  const hasNews = joined || recoveries.length > 0 || unverifiedRecoveries > 0
  return <Suspense>{hasNews && <SyncNotice />}</Suspense>
}
