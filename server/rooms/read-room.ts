import {
  type RoomResponse,
  type SeatCredential,
  unchangedProtocol,
  type UnchangedResponse,
} from '#contract/rooms/room-answers.ts'
import { roomImageRef } from '#contract/rooms/room-images.ts'
import type { RoomInput } from '#contract/rooms/room-inputs.ts'
import { HttpRefusal } from '../http-refusal.ts'
import { assertCampaign } from '../campaign-work.ts'
import { briefly } from '../thread-time.ts'
import { admitSeat, roomOf } from './admit-seat.ts'
import { roomAnswer } from './room-answer.ts'
import { recentViewOf, viewOf } from './seat-view.ts'
import { newestRoll } from './roll-log.ts'
import { seated } from './seats.ts'
import type { RoomService } from './room-service.ts'
import { shownMedia } from './shown-media.ts'
import { fillAnswer, readImage, withImages } from './store/room-images.ts'
import { readSections } from './view-sections.ts'

/** The protocol of a device that asks for the campaign with all map pictures in it, which takes much memory. */
const withPictures = 3

export async function readRoom(service: RoomService, input: RoomInput<'read'>): Promise<RoomResponse> {
  const { room, seat } = await roomOf(service, await admitSeat(service, input))
  const answer = await roomAnswer(service, room, seat, input)
  if (input.tabletopProtocol !== withPictures) return answer
  const fill = (most: number) => withImages(service.db, room.code, answer.table, most)
  return { ...answer, table: await fillAnswer(room.code, fill) }
}

/**
 * Makes rooms that are played ready for their next questions and commands, as far as that is quick. Some change while the
 * others are read: a second look at each takes no time.
 */
export async function readAhead({ db, rooms }: RoomService, codes: readonly string[]): Promise<void> {
  for (const code of [...codes, ...codes]) {
    try {
      const newest = db.selectFrom('room').select('revision').where('code', '=', code)
      const { revision } = await newest.executeTakeFirstOrThrow()
      const room = await rooms.read(code, revision)
      assertCampaign(room.table)
      for (const seat of seated(room)) recentViewOf(room, seat)
    } catch {
      // Whoever asks next hears what is wrong.
    }
  }
}

/** A map's picture, for a seat that sees the map or did a moment ago. Of any other, nobody hears whether it exists. */
export async function readRoomImage(
  service: RoomService,
  { fingerprint, ...credential }: SeatCredential & { fingerprint: string },
): Promise<string> {
  const { room, seat } = await roomOf(service, await admitSeat(service, credential))
  const ref = roomImageRef(fingerprint)
  const image = shownMedia(seat, viewOf(room, seat)).has(ref) && (await readImage(service.db, room.code, ref))
  if (!image) throw new HttpRefusal(404, 'This picture is on no map that you see.')
  return image
}

/** Tells what is new; of an unchanged room, only that it is. */
export async function pollRoom(
  service: RoomService,
  input: RoomInput<'poll'>,
): Promise<RoomResponse | UnchangedResponse> {
  const caller = await admitSeat(service, input)
  const { code, id, userId, sessionId, revision, encounterActive, isFighting } = caller
  const dice = input.watchRolls && { rollSeq: await newestRoll(service, caller) }
  if (input.knownRevision !== revision || input.knownSeatId !== id) {
    const { room, seat } = await roomOf(service, caller)
    return { ...(await roomAnswer(service, room, seat, input)), ...dice }
  }
  return {
    unchanged: true,
    protocol: unchangedProtocol,
    code,
    seatId: id,
    ...(userId !== null && { userId }),
    sessionId,
    revision,
    encounterActive: encounterActive === 1 || Boolean(isFighting),
    ...dice,
  }
}

export async function readRoomSections(service: RoomService, input: RoomInput<'sections'>) {
  const { room, seat } = await roomOf(service, await admitSeat(service, input))
  return briefly(() => readSections(seat.id, recentViewOf(room, seat, input).table, input.hashes))
}
