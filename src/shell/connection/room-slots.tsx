import { useSyncExternalStore } from 'react'
import { preloadEngine } from '#ledger/engine.ts'
import { useActiveCampaign } from '#ledger/use-campaign-name.ts'
import { useLedgerState, useSeat } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { getLargeLoadState, subscribeLargeLoad } from '#platform/large-load.ts'
import { painted } from '#platform/painted.ts'
import { loadRoomClient } from '#rooms/resume-room.ts'
import { lazyPart, Nothing } from '#ui/lazy-part.tsx'

/*
 * What the frame says of a shared room. Most campaigns are played in none: it loads with the first one.
 */

const RoomPill = lazyPart(async () => (await import('./room-pill.tsx')).RoomPill, Nothing)
const SyncNotice = lazyPart(async () => (await import('./sync-status-banner.tsx')).SyncNotice, Nothing)
const ScreenTurnNotice = lazyPart(async () => (await import('./turn-notice.tsx')).ScreenTurnNotice, Nothing)
/** It comes after all that the first screen needs. */
const LeftRoomNotice = lazyPart(async () => {
  await painted()
  await preloadEngine().catch(() => {})
  return (await import('./left-room-notice.tsx')).LeftRoomNotice
}, Nothing)
const CampaignLoadingPill = lazyPart(
  async () => (await import('#ui/loading/campaign-loading-pill.tsx')).CampaignLoadingPill,
  Nothing,
)

export function RoomPillSlot() {
  const { joined } = useRoomState()
  return joined && <RoomPill />
}

export function SyncNoticeSlot() {
  const { joined, recoveries, unverifiedRecoveries } = useRoomState()
  const hasNews = joined || recoveries.length > 0 || unverifiedRecoveries > 0
  return hasNews && <SyncNotice />
}

export function LeftRoomSlot() {
  const { joined } = useRoomState()
  const { db, name, isRemoved } = useActiveCampaign()
  const { ready } = useLedgerState()
  const isDm = useSeat().role === 'dm'
  return ready && !joined && isDm && !isRemoved && <LeftRoomNotice key={`${db} ${name}`} />
}

export function TurnNoticeSlot() {
  const { joined } = useRoomState()
  return joined && <ScreenTurnNotice />
}

/** How far a large campaign has come on its way here. */
export function RoomLoadingSlot() {
  const { joined } = useRoomState()
  const isLoading = useSyncExternalStore(subscribeLargeLoad, () => getLargeLoadState().loading !== null)
  return (joined || isLoading) && <CampaignLoadingPill refreshRoom={refreshRoom} />
}

const refreshRoom = async () => (await loadRoomClient()).refreshRoom()
