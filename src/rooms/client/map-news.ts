import type { MapSignals, SentPing } from '#contract/maps/map-ping.ts'
import type { ReadMarks } from '#contract/rooms/read-marks.ts'
import type { SeatCredential } from '#contract/rooms/room-answers.ts'
import { readTold } from '#model/base/read-told.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { type MapCombatOrder, mapCombatOrderSchema } from '#model/records/world/map-combat.ts'
import type { BarterOffer, PlayerBarterQuote } from '#model/rules/npcs/barter/quote-npc-barter.ts'
import { expectRoomSeat, readRoomSeat, roomSeatKey } from '#storage/device/room/room-seat.ts'
import { guardedCombatRead, guardedMarksShare, guardedOfferQuote, guardedSignalsRead } from './ask-room.ts'

/*
 * What changes too often for the campaign, or is no part of it: the pings on a map, whose turn it is there, what an NPC would
 * make of an offer, and how far somebody has read the chat.
 */

/** An answer that comes after the window went to another campaign is none. */
async function askAsSeat<Answer>(ask: (seat: SeatCredential) => Promise<Answer>): Promise<Answer> {
  const { code, token } = expectRoomSeat()
  const key = roomSeatKey()
  const answer = await ask({ code, token })
  must(key === roomSeatKey() && readRoomSeat()?.token === token, 'The campaign changed.')
  return answer
}

/** The pings on a map, with the room's clock as it is when they arrive; a ping of one's own is added first. */
export async function requestMapSignals(mapId: string, ping?: SentPing): Promise<MapSignals> {
  const asked = performance.now()
  const answer = await askAsSeat((seat) => guardedSignalsRead({ ...seat, mapId, ping }))
  return { ...answer, serverNow: answer.serverNow + performance.now() - asked }
}

/** The order of the fight on a map, as far as this seat sees who fights; nothing where none is shown. */
export async function readCombatOrder(mapId: string): Promise<MapCombatOrder | null> {
  const order = await askAsSeat((seat) => guardedCombatRead({ ...seat, mapId, fallen: true }))
  return order && (readTold(mapCombatOrderSchema, order) ?? refuse('The order of the fight couldn’t be read.'))
}

/** What an NPC makes of an offer: a player's copy doesn't know its rules. */
export function requestNpcBarterQuote(offer: BarterOffer): Promise<PlayerBarterQuote> {
  return askAsSeat((seat) => guardedOfferQuote({ ...seat, offer }))
}

/** How far this seat has read the chat on all of its devices; the room hears how far on this one. */
export function shareReadMarks(marks: ReadMarks): Promise<ReadMarks> {
  return askAsSeat((seat) => guardedMarksShare({ ...seat, marks }))
}
