import type { Kysely } from 'kysely'

/** What people point at on a map for a few seconds: those who see it may ask different servers. */
export async function up(db: Kysely<unknown>): Promise<void> {
  await db.schema
    .createTable('mapPing')
    .addColumn('code', 'text', (column) => column.notNull())
    .addColumn('id', 'text', (column) => column.notNull())
    .addColumn('seatId', 'text', (column) => column.notNull())
    .addColumn('expiresAt', 'bigint', (column) => column.notNull())
    .addColumn('ping', 'text', (column) => column.notNull())
    .addPrimaryKeyConstraint('mapPing_pk', ['code', 'id'])
    .execute()
}
