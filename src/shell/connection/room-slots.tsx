import { lazy, Suspense, useSyncExternalStore } from 'react'
import { useRoomState } from '#ledger/use-room-state.ts'
import { getLargeLoadState, subscribeLargeLoad } from '#platform/large-load.ts'
import { loadRoomClient } from '#rooms/resume-room.ts'

/*
 * What the frame says of a shared room. Most campaigns are played in none: it loads with the first one.
 */

const RoomPill = lazy(async () => ({ default: (await import('./room-pill.tsx')).RoomPill }))
const SyncNotice = lazy(async () => ({ default: (await import('./sync-status-banner.tsx')).SyncNotice }))
const ScreenTurnNotice = lazy(async () => ({ default: (await import('./turn-notice.tsx')).ScreenTurnNotice }))
const CampaignLoadingPill = lazy(async () => ({
  default: (await import('#ui/loading/campaign-loading-pill.tsx')).CampaignLoadingPill,
}))

export function RoomPillSlot() {
  const { joined } = useRoomState()
  return <Suspense>{joined && <RoomPill />}</Suspense>
}

export function SyncNoticeSlot() {
  const { joined, recoveries, unverifiedRecoveries } = useRoomState()
  const hasNews = joined || recoveries.length > 0 || unverifiedRecoveries > 0
  return <Suspense>{hasNews && <SyncNotice />}</Suspense>
}

export function TurnNoticeSlot() {
  const { joined } = useRoomState()
  return <Suspense>{joined && <ScreenTurnNotice />}</Suspense>
}

/** How far a large campaign has come on its way here. */
export function RoomLoadingSlot() {
  const { joined } = useRoomState()
  const isLoading = useSyncExternalStore(subscribeLargeLoad, () => getLargeLoadState().loading !== null)
  return <Suspense>{(joined || isLoading) && <CampaignLoadingPill refreshRoom={refreshRoom} />}</Suspense>
}

const refreshRoom = async () => (await loadRoomClient()).refreshRoom()
