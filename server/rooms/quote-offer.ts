/*
 * Admits the seat, checks that it may trade from the offered purse, and only then works out the
 * quote; nothing is written to the room.
 */
import { must } from '#model/base/refusal.ts'
import { type PlayerBarterQuote, playerBarterQuote, quoteNpcBarter } from '#model/rules/npcs/barter/quote-npc-barter.ts'
import type { RoomInput } from '#contract/rooms/room-inputs.ts'
import { briefly } from '../thread-time.ts'
import { admitSeat, roomOf } from './admit-seat.ts'
import type { RoomService } from './room-service.ts'
import { actorOf } from './seats.ts'
import { ownsPurse } from '#model/records/actor.ts'

/** What an NPC would make of a character's offer. How it came to that stays with the DM. */
export async function quoteOffer(
  service: RoomService,
  { offer, ...credential }: RoomInput<'npcOffer'>,
): Promise<PlayerBarterQuote> {
  const { room, seat } = await roomOf(service, await admitSeat(service, credential))
  const actor = actorOf(room, seat)
  // This comes before the quote, so a seat learns nothing about offers from purses it doesn't own.
  must(ownsPurse(actor, offer.purseId), "Only this character's player or the DM can make this offer.")
  // The full quote stays inside this call; only what `playerBarterQuote` makes of it is returned.
  return briefly(() => playerBarterQuote(quoteNpcBarter(room.table, actor, offer)))
}
