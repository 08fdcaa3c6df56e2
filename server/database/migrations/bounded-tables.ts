import { type Kysely, sql } from 'kysely'

/**
 * Ended sessions are kept packed from now on: cleaning up packs those that are here already. Lists whose oldest rows go
 * have a number to tell which these are, and of turns that were taken back it is known what is in them without reading
 * them.
 */
export async function up(db: Kysely<unknown>): Promise<void> {
  await db.schema.alterTable('endedSession').addColumn('packed', 'bytea').execute()
  await db.schema
    .alterTable('endedSession')
    .addColumn('bytes', 'integer', (column) => column.notNull().defaultTo(0))
    .execute()
  await db.schema
    .createIndex('endedSession_unpacked_idx')
    .on('endedSession')
    .columns(['code', 'hash'])
    .where(sql<boolean>`"packed" is null`)
    .execute()
  // The names of ended sessions no longer count towards what a campaign may hold. What is left is counted anew: an update
  // that was broken off may have done this already.
  await sql`update "room" set "bytes" = (
    select sum(octet_length("body")) from "campaignRecord" as "record"
    where "record"."code" = "room"."code" and "record"."store" <> 'journal.reports.')
    where "bytes" > 0`.execute(db)

  for (const table of ['batchReceipt', 'encounterSave'])
    await db.schema
      .alterTable(table)
      .addColumn('revision', 'integer', (column) => column.notNull().defaultTo(0))
      .execute()
  await db.schema
    .createIndex('batchReceipt_seatId_revision_idx')
    .on('batchReceipt')
    .columns(['seatId', 'revision'])
    .execute()

  await db.schema
    .createIndex('seat_forgotten_idx')
    .on('seat')
    .column('id')
    .where(sql<boolean>`"status" = 'forgotten'`)
    .execute()

  await db.schema
    .createTable('unsentCommand')
    .addColumn('turnId', 'text', (column) => column.notNull().references('unsentTurn.id').onDelete('cascade'))
    .addColumn('commandId', 'text', (column) => column.notNull())
    .addPrimaryKeyConstraint('unsentCommand_pk', ['turnId', 'commandId'])
    .execute()
}
