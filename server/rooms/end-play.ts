import { randomUUID } from 'node:crypto'
import type { RoomInput } from '#contract/rooms/room-inputs.ts'
import { must } from '#model/base/refusal.ts'
import { archivePlay } from '#model/commands/finance/archive-play.ts'
import { withTalkOf } from '#model/rules/journal/keep-talk.ts'
import { runCommand } from '../campaign-work.ts'
import { findSeat, seatIn } from './admit-seat.ts'
import { archivedFor, withoutAwaited } from './archives.ts'
import { assertNoDrafts } from './drafts.ts'
import type { Room, Seat } from './room.ts'
import type { RoomService } from './room-service.ts'
import { actorOf, assertDm, seated } from './seats.ts'
import { hasRoomForSessions } from './store/ended-sessions.ts'

/**
 * Ends the play session, and closes the room unless it stays online for looking. What is done already is done: the
 * answer may have been lost.
 */
export async function endPlay(service: RoomService, input: RoomInput<'close'>): Promise<null> {
  const caller = await findSeat(service, input)
  if (caller.closed) return null
  await service.rooms.change(caller.code, async (room, transaction) => {
    if (room.closed || (input.keepOnline && room.viewOnly)) return room
    const dm = seatIn(room, caller)
    assertDm(dm)
    must(input.revision === undefined || input.revision === room.revision, 'The table changed.')
    assertNoDrafts(room)
    // By when it was played last, its DM tells it from another one of the same name.
    await transaction
      .updateTable('membership')
      .set({ updatedAt: Date.now() })
      .where('userId', '=', dm.userId ?? '')
      .where('code', '=', room.code)
      .execute()
    if (input.keepOnline) return archived(room, dm)
    // What is closed and in nobody's library is deleted: nobody comes back to an old test.
    if (room.testSetup) await transaction.deleteFrom('membership').where('code', '=', room.code).execute()
    return closedRoom(room, dm)
  })
  return null
}

/** The room between two play sessions, with the last one in the archive if anything happened in it. */
function archived(room: Room, dm: Seat): Room {
  const between: Room = { ...room, viewOnly: 1, playSession: '', cleanedAt: room.revision + 1 }
  // Where no more fit, what was played stays in the campaign: closing it must always be possible.
  if (!room.playedSince || !hasRoomForSessions(room.table, 1)) return between
  const name = room.campaignName || 'Play session'
  const play = { kind: archivePlay.kind, id: room.playSession || randomUUID(), name }
  const table = runCommand(room.table, actorOf(room, dm), archivePlay, play, { source: 'server' })
  return { ...between, playedSince: 0, table: archivedFor(room, table) }
}

/** The room without its players, who lose their seats for good. The DM's stays, and can open the room again. */
export function closedRoom(room: Room, dm: Seat): Room {
  const seats = room.seats.map((seat): Seat => {
    const status = seat.role === 'player' && seat.status === 'seated' ? 'ended' : seat.status
    return { ...seat, status, invited: 0 }
  })
  const last = archived(room, dm)
  // The room may open again, with others as these characters.
  const players = seated(room).filter(({ role }) => role === 'player')
  const table = players.reduce((earlier, player) => withTalkOf(earlier, player), withoutAwaited(last.table))
  return { ...last, table, closed: 1, seats }
}
