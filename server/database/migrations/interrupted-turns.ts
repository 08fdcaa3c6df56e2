import type { Kysely } from 'kysely'

/** Rooms remember whose turn the DM took. */
export async function up(db: Kysely<unknown>): Promise<void> {
  await db.schema
    .alterTable('room')
    .addColumn('interruptedSeatId', 'text', (column) => column.notNull().defaultTo(''))
    .execute()
}
