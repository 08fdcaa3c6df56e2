/*
 * Hands out the loot and the experience of a concluded encounter to its campaign. Both entry
 * points give `award` a callback that works out the new table and a receipt, and `award` does the
 * rest: it finds the campaign, locks the room and then the encounter, and writes both. A repeat of
 * an award already made comes back as a duplicate with its receipt and changes nothing.
 */
import { randomUUID } from 'node:crypto'
import type { EncounterInput } from '#contract/encounters/encounter-inputs.ts'
import type { EncounterRequests } from '#contract/encounters/encounter-requests.ts'
import { refuse } from '#model/base/refusal.ts'
import type { AwardedEncounter } from '#model/engine/award-encounter.ts'
import type { Actor } from '#model/records/actor.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { missingInRoom } from '#model/rules/encounters/award-readiness.ts'
import { awardEncounter, awardEncounterXp } from '../../campaign-work.ts'
import { refuseCampaign } from '../../rooms/account-seat.ts'
import { draftOf } from '../../rooms/drafts.ts'
import type { Room, Seat } from '../../rooms/room.ts'
import type { RoomService } from '../../rooms/room-service.ts'
import { actorOf, seated } from '../../rooms/seats.ts'
import { mayAct } from '../../rooms/turns.ts'
import type { Account } from '../read-account.ts'
import { assertOpen, type KeptEncounter, keptEncounter, lockedEncounter, writeEncounter } from './stored-encounters.ts'

type Awarded = EncounterRequests['encounters/award']['answer']

export function awardLoot(
  service: RoomService,
  account: Account,
  { id, revision, xp }: EncounterInput<'award'>,
): Promise<Awarded> {
  return award(service, account, id, (table, actor, kept) => ({
    ...awardEncounter(table, actor, kept, { revision, xp, receiptId: randomUUID() }),
    revision: revision + 1,
  }))
}

/**
 * Gives no revision back, so `award` falls back to the kept one: an encounter at revision 2 after
 * its loot stays at 2.
 */
export function awardXp(
  service: RoomService,
  account: Account,
  { id, xp }: EncounterInput<'awardXp'>,
): Promise<Awarded> {
  return award(service, account, id, (table, actor, kept) => awardEncounterXp(table, actor, kept, xp))
}

/**
 * Changes a shared campaign and its encounter, which keeps the receipt, in one transaction: all of it is written, or
 * nothing. The room's lock comes first, so two DMs at once come one after the other, and the second hears what was done.
 */
async function award(
  service: RoomService,
  { id: userId }: Account,
  id: string,
  give: (table: CampaignTable, actor: Actor, kept: KeptEncounter) => AwardedEncounter & { revision?: number },
): Promise<Awarded> {
  // Read without a lock, just to learn which room to change; the encounter is read again under its
  // lock below.
  const { room: own } = await keptEncounter(service.db, userId, id)
  if (!own) refuse('Account-only drafts cannot award campaign loot. Import into a campaign to award it.')
  const given: Awarded[] = []
  await service.rooms.change(own.code, async (room, transaction) => {
    const kept = await lockedEncounter(transaction, userId, id)
    const dm = seated(room).find((seat) => seat.role === 'dm' && seat.userId === userId) ?? refuseCampaign()
    const { table, award: receipt, duplicate, revision = kept.revision } = give(room.table, actorOf(room, dm), kept)
    given.push({ award: receipt, duplicate })
    // Stands before the two checks, so a repeated award gets its receipt without having to pass
    // them.
    if (duplicate) return room
    assertOpen(room)
    assertNothingWaits(room, dm)
    // The revision is passed outright and so replaces the + 1 that `writeEncounter` would set.
    await writeEncounter(transaction, kept, { status: 'awarded', award: JSON.stringify(receipt), revision })
    return { ...room, table, playedSince: 1 }
  })
  return given[0] ?? refuse('The award could not be recorded.')
}

/**
 * Counts the drafts of everybody seated, not just the DM's, and refuses with the first thing
 * missing.
 */
function assertNothingWaits(room: Room, dm: Seat): void {
  const pending = seated(room).reduce((sum, seat) => sum + draftOf(room, seat).length, 0)
  const [missing] = missingInRoom({ live: room.live === 1, mine: mayAct(room, dm), pending })
  if (missing) refuse(missing)
}
