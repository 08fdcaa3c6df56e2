import { type Kysely, sql } from 'kysely'

/** Rooms know which fight the DM keeps from the players: any other one is theirs. */
export async function up(db: Kysely<unknown>): Promise<void> {
  await db.schema
    .alterTable('room')
    .addColumn('hiddenEncounterId', 'text', (column) => column.notNull().defaultTo(''))
    .execute()
  // 2 meant that some fight is hidden, which one wasn't told.
  await sql`update "room" set "encounterActive" = 0, "hiddenEncounterId" = coalesce(
    (select min("id") from "encounter" where "code" = "room"."code" and "status" = 'active'), '')
    where "encounterActive" = 2`.execute(db)
}
