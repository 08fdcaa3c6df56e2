import type { Kysely } from 'kysely'

/** The owner's test rooms, told by how their campaign begins. */
export async function up(db: Kysely<unknown>): Promise<void> {
  await db.schema
    .alterTable('room')
    .addColumn('testSetup', 'text', (column) => column.notNull().defaultTo(''))
    .execute()
}
