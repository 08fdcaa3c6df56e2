/*
 * Creates one row for each file of a campaign's maps, then the numbered parts that hold its text.
 * A part finds its file by code and assetId, but no foreign key ties them, so whoever deletes a
 * file must delete its parts too.
 */
import { type Kysely, sql } from 'kysely'

/** The files of the maps in shared campaigns, in the parts that devices send and fetch. */
export async function up(db: Kysely<unknown>): Promise<void> {
  await db.schema
    .createTable('mapAsset')
    .addColumn('code', 'text', (column) => column.notNull())
    .addColumn('id', 'text', (column) => column.notNull())
    .addColumn('sha256', 'text', (column) => column.notNull())
    .addColumn('manifest', 'text', (column) => column.notNull())
    .addColumn('bytes', 'integer', (column) => column.notNull())
    .addColumn('complete', 'integer', (column) => column.notNull())
    .addColumn('keptUntil', 'bigint', (column) => column.notNull())
    .addColumn('archived', 'integer', (column) => column.notNull())
    .addPrimaryKeyConstraint('mapAsset_pk', ['code', 'id'])
    .execute()
  // Files that a map has stay at 0 and out of this index. A query must itself ask for keptUntil
  // above 0, or the database can't use it.
  await db.schema
    .createIndex('mapAsset_keptUntil_idx')
    .on('mapAsset')
    .column('keptUntil')
    .where(sql<boolean>`"keptUntil" > 0`)
    .execute()
  // With place in the key, a part that is sent twice can't become two rows.
  await db.schema
    .createTable('mapAssetPart')
    .addColumn('code', 'text', (column) => column.notNull())
    .addColumn('assetId', 'text', (column) => column.notNull())
    .addColumn('place', 'integer', (column) => column.notNull())
    .addColumn('text', 'text', (column) => column.notNull())
    .addPrimaryKeyConstraint('mapAssetPart_pk', ['code', 'assetId', 'place'])
    .execute()
}
