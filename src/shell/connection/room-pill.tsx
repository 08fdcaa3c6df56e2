import { useLocation } from '@tanstack/react-router'
import { useEffect } from 'react'
import { useCampaignName } from '#ledger/use-campaign-name.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { useIsOnline } from '#platform/online-status.ts'
import { loadRoomTools } from '#rooms/resume-room.ts'
import { isRoomFullySynced, roomStatusLines } from '#rooms/status/room-status.ts'
import { AppLink } from '../links/app-link.tsx'
import { tellsOfRoom } from './offline-notice.tsx'
import { useSettledRoom } from './use-settled-room.ts'
import './sync-status-banner.css'

/** Says in a word how play goes in the room. What needs more words has the banner. */
export function RoomPill() {
  const room = useSettledRoom()
  const { joined, lastSync, error } = useRoomState()
  const isOnline = useIsOnline()
  const isTold = useLocation({ select: ({ pathname }) => tellsOfRoom(pathname) })
  useRoomNameSync()
  if (isTold) return null
  // Its room beside the campaign's name is kept until the first answer.
  if (joined && lastSync === 0 && isOnline && !error)
    return (
      <span aria-hidden className="state room-pill">
        <i className="dot dot--off" />
      </span>
    )
  if (!isRoomFullySynced(room, isOnline)) return null
  const { mode, room: place, play, turn, save } = roomStatusLines(room)
  const summary = [mode, place, play, turn, save].filter(Boolean).join(' · ')
  const text = room.mine ? 'Your turn' : 'Waiting'
  const isWaiting = turn && !room.mine
  return (
    <AppLink href="/share" className="state room-pill" aria-label={`${summary}. Open Campaign`}>
      <i className={isWaiting ? 'dot dot--off' : turn ? 'dot dot--mine' : 'dot'} />
      <span aria-hidden className="room-pill-text">
        {turn ? text : mode}
      </span>
    </AppLink>
  )
}

/** What the DM calls the campaign, players read as well. */
function useRoomNameSync(): void {
  const { role, lastSync, code, campaignName } = useRoomState()
  const name = useCampaignName()
  const isDm = role === 'dm' && lastSync > 0
  useEffect(() => {
    if (isDm) void loadRoomTools().then((room) => room.syncRoomName())
  }, [isDm, code, campaignName, name])
}
