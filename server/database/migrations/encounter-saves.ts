import type { Kysely } from 'kysely'

/** The requests that saved an encounter, so that one whose answer was lost saves nothing twice. */
export async function up(db: Kysely<unknown>): Promise<void> {
  await db.schema
    .createTable('encounterSave')
    .addColumn('encounterId', 'text', (column) => column.notNull().references('encounter.id').onDelete('cascade'))
    .addColumn('requestKey', 'text', (column) => column.notNull())
    .addPrimaryKeyConstraint('encounterSave_pk', ['encounterId', 'requestKey'])
    .execute()
}
