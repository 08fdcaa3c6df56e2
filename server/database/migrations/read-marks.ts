import type { Kysely } from 'kysely'

/** How far each seat has read the chat, whichever of its devices did. */
export async function up(db: Kysely<unknown>): Promise<void> {
  await db.schema
    .createTable('readMarks')
    .addColumn('seatId', 'text', (column) => column.primaryKey())
    .addColumn('code', 'text', (column) => column.notNull())
    .addColumn('marks', 'text', (column) => column.notNull())
    .execute()
}
