import type { Kysely } from 'kysely'
import type { HostingCount } from '#contract/accounts/account-operations.ts'
import { must } from '#model/base/refusal.ts'
import type { Schema } from '../database/schema.ts'

const hostedCampaigns = 2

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
    .executeTakeFirstOrThrow()
  const exempt = role === 'owner'
  return { hosted, limit: hostedCampaigns, atLimit: !exempt && hosted >= hostedCampaigns, exempt }
}

/** Refuses a campaign too many. The account stays locked until the end, so that several at once can't slip past. */
export async function assertMayHost(transaction: Kysely<Schema>, account: { id: string; role: string }): Promise<void> {
  const { atLimit, limit } = await readHosting(transaction, account)
  must(
    !atLimit,
    `You can host up to ${limit} online campaigns. End (close) or delete one of your online campaigns to free a slot.`,
  )
}

/** Two requests of one account that count something wait for each other from here on. */
export async function lockAccount(transaction: Kysely<Schema>, userId: string): Promise<void> {
  await transaction
    .updateTable('user')
    .set((value) => ({ name: value.ref('name') }))
    .where('id', '=', userId)
    .execute()
}

/** Puts a room into an account's library, or to its top. */
export async function saveMembership(
  transaction: Kysely<Schema>,
  membership: { userId: string; code: string; name: string },
): Promise<void> {
  const updatedAt = Date.now()
  await transaction
    .insertInto('membership')
    .values({ ...membership, archived: 0, updatedAt })
    .onConflict((conflict) => conflict.columns(['userId', 'code']).doUpdateSet({ updatedAt }))
    .execute()
}
