import type { Kysely } from 'kysely'
import type { HostingCount, LibraryMember } from '#contract/accounts/account-operations.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { assertDiskSpace } from '../database/disk-space.ts'
import type { Schema } from '../database/schema.ts'
import { accountIsFull, roomsOfAccount } from './store/space-of-account.ts'
import { readUnsentTurns, roomsWithUnsentTurns, type UnsentTurn } from './unsent-turns.ts'

export const hostedCampaigns = 2

/** How many rooms an account runs that aren't closed, and how many it may. */
export async function readHosting(
  db: Kysely<Schema>,
  { id, role }: { id: string; role: string },
): Promise<HostingCount & { atLimit: boolean }> {
  const { hosted } = await db
    .selectFrom('seat')
    .innerJoin('room', 'room.code', 'seat.code')
    .select(({ fn }) => fn.countAll<number>().as('hosted'))
    .where('seat.userId', '=', id)
    .where('seat.role', '=', 'dm')
    .where('room.closed', '=', 0)
    .where('room.testSetup', '=', '')
    .executeTakeFirstOrThrow()
  const exempt = role === 'owner'
  return { hosted, limit: hostedCampaigns, atLimit: !exempt && hosted >= hostedCampaigns, exempt }
}

/** Refuses a campaign too many. Lock the account before, or several at once slip past. */
export async function assertMayHost(transaction: Kysely<Schema>, account: { id: string; role: string }): Promise<void> {
  const { atLimit, limit } = await readHosting(transaction, account)
  must(
    !atLimit,
    `You can host up to ${limit} online campaigns. End (close) or delete one of your online campaigns to free a slot.`,
  )
}

/** Campaigns that an account closed and keeps. */
const mostClosed = 100

/** Refuses another campaign to an account whose others fill its space. Closed ones that it forgot are listed again. */
export async function assertSpaceForRoom(db: Kysely<Schema>, userId: string): Promise<void> {
  await assertDiskSpace(db)
  const { rooms, hasSpace } = await roomsOfAccount(db, userId)
  const closed = rooms.filter((room) => room.closed)
  if (closed.length < mostClosed && hasSpace()) return
  for (const { code } of closed) await saveMembership(db, { userId, code })
  refuse(accountIsFull)
}

/** From here on, other requests of this account that count something wait for the end of this one. */
export async function lockAccount(transaction: Kysely<Schema>, userId: string): Promise<void> {
  await transaction
    .updateTable('user')
    .set((value) => ({ name: value.ref('name') }))
    .where('id', '=', userId)
    .execute()
}

/**
 * Puts a room into an account's library, or to its top, and gives its name there: an empty one as long as it goes by the
 * campaign's own. Without a name, it keeps the one it has.
 */
export async function saveMembership(
  db: Kysely<Schema>,
  { name, ...membership }: { userId: string; code: string; name?: string },
): Promise<string> {
  const updatedAt = Date.now()
  const saved = await db
    .insertInto('membership')
    .values({ ...membership, name: name ?? '', archived: 0, updatedAt })
    .onConflict((conflict) =>
      conflict.columns(['userId', 'code']).doUpdateSet({ updatedAt, ...(name !== undefined && { name }) }),
    )
    .returning('name')
    .executeTakeFirstOrThrow()
  return saved.name
}

const gone = 'This campaign is no longer in your library. Refresh the page.'

type MembershipKey = Pick<Schema['membership'], 'userId' | 'code'>

/** Changes how a room stands in an account's library, and nothing about the room. */
export async function changeMembership(
  db: Kysely<Schema>,
  { userId, code }: MembershipKey,
  change: Partial<Pick<Schema['membership'], 'name' | 'archived'>>,
): Promise<void> {
  const { numUpdatedRows } = await db
    .updateTable('membership')
    .set(change)
    .where('userId', '=', userId)
    .where('code', '=', code)
    .executeTakeFirst()
  must(numUpdatedRows === 1n, gone)
}

/** Takes a room out of an account's library. Its DM would never find it again, and it would count as hosted for ever. */
export async function removeMembership(db: Kysely<Schema>, { userId, code }: MembershipKey): Promise<void> {
  const runs = await db
    .selectFrom('seat')
    .innerJoin('room', 'room.code', 'seat.code')
    .select('seat.id')
    .where('seat.code', '=', code)
    .where('seat.userId', '=', userId)
    .where('seat.role', '=', 'dm')
    .where('room.closed', '=', 0)
    .executeTakeFirst()
  must(!runs, 'You are the DM of this online campaign. Close it in Multiplayer or delete it first, then forget it.')
  const { numDeletedRows } = await db
    .deleteFrom('membership')
    .where('userId', '=', userId)
    .where('code', '=', code)
    .executeTakeFirst()
  must(numDeletedRows === 1n, gone)
}

/** What was taken off an account's own seats in a room, never what others did there: so much of it, and where to go on. */
export async function readRecoveryRecords(
  db: Kysely<Schema>,
  { userId, code }: MembershipKey,
  after: string | undefined,
): Promise<{ records: UnsentTurn[]; next?: string }> {
  const { turns: records, ...more } = await readUnsentTurns(db, { 'seat.userId': userId, 'seat.code': code }, after)
  must(records.length > 0, 'There are no recovery records for this campaign.')
  return { records, ...more }
}

/** The rooms of an account's library, those used last first. */
export async function readMembers(db: Kysely<Schema>, userId: string): Promise<LibraryMember[]> {
  const members = await db
    .selectFrom('membership')
    .innerJoin('room', 'room.code', 'membership.code')
    .leftJoin('seat', (join) =>
      join
        .onRef('seat.code', '=', 'membership.code')
        .onRef('seat.userId', '=', 'membership.userId')
        .on('seat.status', '=', 'seated'),
    )
    .selectAll('membership')
    .select(['room.campaignName', 'room.closed', 'room.viewOnly', 'room.live', 'room.revision'])
    .select(['seat.id as seatId', 'seat.role'])
    .where('membership.userId', '=', userId)
    .orderBy('membership.updatedAt', 'desc')
    .execute()
  const withUnsent = await roomsWithUnsentTurns(db, userId)
  return members.map((member) => ({
    code: member.code,
    name: member.name || member.campaignName,
    campaignName: member.campaignName,
    role: member.role ?? '',
    seat_id: member.seatId ?? '',
    archived: member.archived === 1,
    closed: member.closed === 1,
    viewOnly: member.viewOnly === 1,
    live: member.live === 1,
    updated_at: member.updatedAt,
    has_recovery: withUnsent.has(member.code),
    room_revision: member.revision,
  }))
}
