import { type Kysely, sql } from 'kysely'

/** Since when a record of a shared campaign is gone: its row tells other servers so, and may go a day later. */
export async function up(db: Kysely<unknown>): Promise<void> {
  await db.schema
    .alterTable('campaignRecord')
    .addColumn('goneSince', 'bigint', (column) => column.notNull().defaultTo(0))
    .execute()
  await sql`update "campaignRecord" set "goneSince" = 1 where "body" = ''`.execute(db)
  await db.schema
    .createIndex('campaignRecord_goneSince_idx')
    .on('campaignRecord')
    .column('goneSince')
    .where(sql<boolean>`"goneSince" > 0`)
    .execute()
}
