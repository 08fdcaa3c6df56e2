import { useRoomState } from '#ledger/use-room-state.ts'
import { useIsOnline } from '#platform/online-status.ts'
import { roomStatusLines } from '#rooms/status/room-status.ts'
import { TextLink } from '../links/text-link.tsx'

/** Whose turn it is, or why nobody plays; `always` also says that everybody may act, once the room has told. */
export function RoomStatusLine({ always = false }: { always?: boolean }) {
  const room = useRoomState()
  const isOnline = useIsOnline()
  const { joined, live, viewOnly, lastSync } = room
  const isCalm = live && !viewOnly
  if (!joined || (always ? isOnline && lastSync === 0 : isCalm)) return null
  const { mode, room: place, play, turn } = roomStatusLines(room, { online: isOnline })
  const isSure = isOnline && lastSync > 0
  const pause = isSure ? `${play}. The DM can prepare and resume play in Multiplayer.` : play
  const state = [isCalm && mode, place, play].filter(Boolean).join(' · ')
  // Until the room has answered, the line is as short as what takes its place: nothing below it jumps.
  const text = viewOnly || lastSync === 0 ? pause : turn || state
  return (
    <p className="small hint">
      {turn && room.mine ? (
        // The turn ends there.
        <TextLink href="/share">{text}</TextLink>
      ) : (
        text
      )}
    </p>
  )
}
