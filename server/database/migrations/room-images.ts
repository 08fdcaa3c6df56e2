/*
 * Creates the table of map pictures and an index of those that are gone from the maps. The key is
 * campaign and fingerprint, so a picture on two maps of one campaign is one row, and in two
 * campaigns it is two.
 */
import { type Kysely, sql } from 'kysely'

/** The pictures of maps in shared campaigns, which devices fetch by themselves. */
export async function up(db: Kysely<unknown>): Promise<void> {
  await db.schema
    .createTable('roomImage')
    .addColumn('code', 'text', (column) => column.notNull())
    .addColumn('fingerprint', 'text', (column) => column.notNull())
    .addColumn('text', 'text', (column) => column.notNull())
    .addColumn('goneSince', 'bigint', (column) => column.notNull())
    .addColumn('archived', 'integer', (column) => column.notNull())
    .addPrimaryKeyConstraint('roomImage_pk', ['code', 'fingerprint'])
    .execute()
  // Pictures in use have 0 and stay out of the index, which keeps it small.
  await db.schema
    .createIndex('roomImage_goneSince_idx')
    .on('roomImage')
    .column('goneSince')
    .where(sql<boolean>`"goneSince" > 0`)
    .execute()
}
