import type { Kysely, Selectable, Transaction } from 'kysely'
import { must } from '#model/base/refusal.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import type { DeviceEncounter, EncounterAward } from '#model/records/encounters/kept-encounter.ts'
import type { Schema } from '../../database/schema.ts'
import { HttpRefusal } from '../../http-refusal.ts'

/*
 * Encounters belong to an account, as drafts of its own, or to a shared campaign: then to whoever runs it. Each has one
 * revision, and a change that began from an older one is refused or merged.
 */

/** An encounter as the rules know it. */
export interface KeptEncounter extends Omit<DeviceEncounter, 'code' | 'rolls' | 'saves'> {
  /** The shared campaign that it belongs to, if any. */
  room?: OwnRoom
}

/** A campaign that an account runs. Closed ones keep their encounters, too. */
type OwnRoom = Pick<Selectable<Schema['room']>, 'code' | 'closed' | 'revision' | 'campaignName'> & {
  /** The account's own name for it. */
  name: string | null
}

/** Unknown ids and those of others get the same answer. */
export function refuseEncounter(): never {
  throw new HttpRefusal(404, 'This encounter is neither in your account nor in your campaigns. Refresh the list.')
}

/** The campaigns that an account runs, those used last first. */
export function roomsRunBy(db: Kysely<Schema>, userId: string) {
  return db
    .selectFrom('seat')
    .innerJoin('room', 'room.code', 'seat.code')
    .leftJoin('membership', (join) =>
      join.onRef('membership.code', '=', 'seat.code').onRef('membership.userId', '=', 'seat.userId'),
    )
    .select(['room.code', 'room.closed', 'room.revision', 'room.campaignName', 'membership.name'])
    .where('seat.userId', '=', userId)
    .where('seat.role', '=', 'dm')
    .where('seat.status', '=', 'seated')
    .orderBy('membership.updatedAt', 'desc')
}

export async function keptEncounter(db: Kysely<Schema>, userId: string, id: string): Promise<KeptEncounter> {
  const found = await db.selectFrom('encounter').selectAll().where('id', '=', id).executeTakeFirst()
  if (!found) refuseEncounter()
  const { code, revision, status, updatedAt, award, body } = found
  const room = code === null ? undefined : await roomsRunBy(db, userId).where('room.code', '=', code).executeTakeFirst()
  if (!room && found.userId !== userId) refuseEncounter()
  return {
    id,
    revision,
    status,
    updated_at: updatedAt,
    body: JSON.parse(body) as Encounter,
    award: award === '' ? null : (JSON.parse(award) as EncounterAward),
    ...(room && { room }),
  }
}

/** The same, held until the transaction ends: two changes at once come one after the other. */
export async function lockedEncounter(
  transaction: Transaction<Schema>,
  userId: string,
  id: string,
): Promise<KeptEncounter> {
  await transaction
    .updateTable('encounter')
    .set((value) => ({ revision: value.ref('revision') }))
    .where('id', '=', id)
    .execute()
  return keptEncounter(transaction, userId, id)
}

export function assertOpen(room: Pick<OwnRoom, 'closed'> | undefined): void {
  must(!room?.closed, 'Reopen this campaign before changing its encounters.')
}

/** A hundred creatures with their texts fit in; without a limit, one account could fill the server's disk. */
const longestBody = 1_000_000

export function writtenBody(body: Encounter): { name: string; body: string } {
  const text = JSON.stringify(body)
  must(text.length <= longestBody, 'This encounter is too large to keep. Shorten its notes or take creatures out.')
  return { name: body.name, body: text }
}

/** Writes a locked encounter's next revision. */
export async function writeEncounter(
  transaction: Transaction<Schema>,
  { id, revision }: Pick<KeptEncounter, 'id' | 'revision'>,
  changes: Partial<Pick<Selectable<Schema['encounter']>, 'status' | 'name' | 'body' | 'award' | 'revision'>>,
): Promise<void> {
  await transaction
    .updateTable('encounter')
    .set({ revision: revision + 1, updatedAt: Date.now(), ...changes })
    .where('id', '=', id)
    .execute()
}
