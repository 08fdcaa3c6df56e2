import type { Kysely } from 'kysely'

/** The ended sessions of shared campaigns, each a whole campaign as text. */
export async function up(db: Kysely<unknown>): Promise<void> {
  await db.schema
    .createTable('endedSession')
    .addColumn('code', 'text', (column) => column.notNull())
    .addColumn('hash', 'text', (column) => column.notNull())
    .addColumn('snapshot', 'text', (column) => column.notNull())
    .addPrimaryKeyConstraint('endedSession_pk', ['code', 'hash'])
    .execute()
}
