import { type Kysely, sql } from 'kysely'
import type { Schema } from '../../database/schema.ts'

/** Longer than any process remembers a campaign that it doesn't use. */
const day = 24 * 60 * 60_000

/** Deletes some of the rows that told other processes which of a campaign's records are gone. */
export async function deleteGoneRecords(db: Kysely<Schema>): Promise<boolean> {
  const gone = db
    .selectFrom('campaignRecord')
    .where('goneSince', '>', 0)
    .where('goneSince', '<', Date.now() - day)
  const room = await gone.select('code').limit(1).executeTakeFirst()
  if (!room) return false
  await sql`delete from "campaignRecord" where "code" = ${room.code} and ("store", "id") in (
    select "store", "id" from "campaignRecord"
    where "code" = ${room.code} and "goneSince" > 0 and "goneSince" < ${Date.now() - day} limit 1000)`.execute(db)
  return true
}
