/*
 * Turns a kept copy back into a room with a new code. The copy's parts are joined, unpacked and
 * parsed, the campaign is validated, and its encounters get new ids before the room is put
 * together. Files of maps are copied first; then one transaction writes the room, its recovery
 * records, the membership and the request key, so a failure there leaves none of these rows. A
 * repeated request key leads to the room made earlier.
 */
import type { Kysely } from 'kysely'
import { must, refuse } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { wholeReports } from '#model/rules/journal/shortened-reports.ts'
import { validateTable } from '../../campaign-work.ts'
import type { Schema } from '../../database/schema.ts'
import { newCode, newRoom } from '../../rooms/create-room.ts'
import { assertMayHost, lockAccount, saveMembership } from '../../rooms/memberships.ts'
import { newSeat } from '../../rooms/seats.ts'
import type { Room } from '../../rooms/room.ts'
import { makeRoom } from '../../rooms/store/new-rooms.ts'
import { mediaOwner } from '../../rooms/store/space-of-account.ts'
import { copyMedia } from './account-media.ts'
import { namedMedia } from './named-media.ts'
import { renewed, restoreRecovery, type RoomRecovery } from './room-recovery.ts'
import { unpacked } from './save-copy.ts'

interface Restoring {
  account: { id: string; name: string; role: string }
  copy: { id: string; name: string }
  requestKey: string
}

type Payload = CampaignTable & { settings: CampaignTable['realm']; campaignRecovery: RoomRecovery }

/** The open room that an earlier request with this key made, if the account still runs it. */
export async function roomMadeBefore(
  db: Kysely<Schema>,
  userId: string,
  requestKey: string,
): Promise<string | undefined> {
  // A room that has been closed since, or that the account no longer runs, doesn't count, so the
  // same key may then make another.
  const made = await db
    .selectFrom('restoredRoom')
    .innerJoin('room', 'room.code', 'restoredRoom.code')
    .innerJoin('seat', 'seat.code', 'room.code')
    .select('room.code')
    .where('restoredRoom.userId', '=', userId)
    .where('requestKey', '=', requestKey)
    .where('room.closed', '=', 0)
    .where('seat.userId', '=', userId)
    .where('seat.role', '=', 'dm')
    .executeTakeFirst()
  return made?.code
}

/** Makes a room of what the server kept of a deleted one; gives its code. */
export async function restoreRoom(db: Kysely<Schema>, { account, copy, requestKey }: Restoring): Promise<string> {
  const { id: userId } = account
  // The backup holds the realm under the name `settings`; validation expects it as `realm` again.
  const { campaignRecovery: recovery, settings: realm, ...payload } = await readPayload(db, copy.id)
  const sound = validateTable({ ...payload, realm }) ?? refuse('This backup is damaged. Nothing was changed.')
  const { table, encounterIds } = renewed(sound, recovery)
  const code = newCode()
  const dm = newSeat({ code, place: 0, role: 'dm', name: account.name, userId })
  const room: Room = {
    ...newRoom(dm, table),
    campaignName: recovery.campaignName,
    origin: '',
    viewOnly: 1,
    playSession: '',
    live: recovery.live ?? 1,
    manualRolls: recovery.manualRolls,
  }
  // The ids that sessions name go along separately, while `namedMedia(payload)` below covers the
  // current maps and the sessions together.
  const archived = namedMedia({ journal: { reports: payload.journal.reports } })
  const ids = new Set(archived.map(({ id }) => id))
  return makeRoom(db, room, async (save) => {
    await copyMedia(db, { from: mediaOwner(userId), to: code }, namedMedia(payload), ids)
    return db.transaction().execute(async (transaction) => {
      // The lock comes before the look-up: of two requests with one key, the second waits here and
      // then finds the room of the first, instead of making its own.
      await lockAccount(transaction, userId)
      const made = await roomMadeBefore(transaction, userId, requestKey)
      if (made !== undefined) return made
      await assertMayHost(transaction, account)
      await save(transaction)
      await restoreRecovery(transaction, dm, { recovery, encounterIds })
      await saveMembership(transaction, { userId, code, name: copy.name })
      // The key may still point to a room that `roomMadeBefore` passed over, such as a closed one;
      // its row then moves to the new code.
      await transaction
        .insertInto('restoredRoom')
        .values({ userId, requestKey, code })
        .onConflict((conflict) => conflict.columns(['userId', 'requestKey']).doUpdateSet({ code }))
        .execute()
      return code
    })
  })
}

async function readPayload(db: Kysely<Schema>, copyId: string): Promise<Payload> {
  // The parts are slices of one gzip stream and unpack only when joined in order.
  const parts = await db
    .selectFrom('accountCopyPart')
    .select('bytes')
    .where('copyId', '=', copyId)
    .orderBy('place')
    .execute()
  must(parts.length > 0, 'This backup is no longer in your library. Refresh the page.')
  const text = (await unpacked(Buffer.concat(parts.map(({ bytes }) => bytes)))).toString()
  const { payload } = JSON.parse(text) as { payload: Payload }
  const { journal } = payload
  // Packing shortened the reports against one another; validation and the search for files get
  // them whole.
  return { ...payload, journal: { ...journal, reports: [...wholeReports(journal.reports ?? [])] } }
}
