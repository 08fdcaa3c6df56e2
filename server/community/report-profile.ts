import { randomUUID } from 'node:crypto'
import type { Kysely } from 'kysely'
import { must } from '#model/base/refusal.ts'
import type { Schema } from '../database/schema.ts'
import { HttpRefusal } from '../http-refusal.ts'
import { refuseHidden } from './directory.ts'
import { isVisible } from './visible-profiles.ts'

const day = 24 * 60 * 60_000
const mostReports = 10

/** Tells the staff what is wrong with a profile. Another report of the same member about it takes the place of the first. */
export async function reportProfile(
  db: Kysely<Schema>,
  reporterId: string,
  { handle, reason }: { handle: string; reason: string },
): Promise<void> {
  const profile = await db
    .selectFrom('communityProfile')
    .innerJoin('user', 'user.id', 'communityProfile.userId')
    .select('userId')
    .where('handleKey', '=', handle.toLowerCase())
    .where((eb) => eb.or([isVisible(true)(eb), eb('userId', '=', reporterId)]))
    .executeTakeFirst()
  if (!profile) refuseHidden()
  const { userId } = profile
  must(userId !== reporterId, 'This is your own profile.')

  const createdAt = Date.now()
  await db.transaction().execute(async (change) => {
    // Holds the account until the end, so that many at once can't slip past the limit.
    await change
      .updateTable('user')
      .set((value) => ({ name: value.ref('name') }))
      .where('id', '=', reporterId)
      .execute()
    const { count } = await change
      .selectFrom('communityReport')
      .select((eb) => eb.fn.countAll<number>().as('count'))
      .where('reporterId', '=', reporterId)
      .where('createdAt', '>', createdAt - day)
      .executeTakeFirstOrThrow()
    if (count >= mostReports) throw new HttpRefusal(429, 'You have sent ten reports today. Try again tomorrow.')
    await change
      .updateTable('communityReport')
      .set({ open: 0 })
      .where('reporterId', '=', reporterId)
      .where('userId', '=', userId)
      .execute()
    await change
      .insertInto('communityReport')
      .values({ id: randomUUID(), userId, reporterId, reason, createdAt, open: 1 })
      .execute()
  })
}
