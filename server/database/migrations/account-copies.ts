/*
 * Creates the storage for copies: one row in accountCopy describes a copy, while its bytes lie in
 * accountCopyPart and the assets it names in accountCopyMedia. Both hang on the copy by a cascade,
 * so deleting a copy, or the user who owns it, clears them too. restoredRoom depends on the user
 * alone and outlives the copies.
 */
import { type Kysely, sql } from 'kysely'

/** The private copies of campaigns that accounts keep, packed and in parts, and the rooms that were made from them. */
export async function up(db: Kysely<unknown>): Promise<void> {
  await db.schema
    .createTable('accountCopy')
    .addColumn('id', 'text', (column) => column.primaryKey())
    .addColumn('userId', 'text', (column) => column.notNull().references('user.id').onDelete('cascade'))
    .addColumn('campaignKey', 'text', (column) => column.notNull())
    .addColumn('name', 'text', (column) => column.notNull())
    .addColumn('createdAt', 'bigint', (column) => column.notNull())
    .addColumn('sharedRecovery', 'integer', (column) => column.notNull())
    .addColumn('bytes', 'integer', (column) => column.notNull())
    .addColumn('complete', 'integer', (column) => column.notNull())
    .execute()
  await db.schema.createIndex('accountCopy_userId_idx').on('accountCopy').column('userId').execute()
  // Holds only rows whose complete is 0, ordered by age, so it stays small however many finished
  // copies there are. A row drops out once complete is set to 1. A query has to carry the same
  // condition for the index to serve it.
  await db.schema
    .createIndex('accountCopy_incomplete_idx')
    .on('accountCopy')
    .column('createdAt')
    .where(sql<boolean>`"complete" = 0`)
    .execute()

  // The key keeps two parts of a copy from taking the same place, and also lets them be read in
  // order of place without a sort.
  await db.schema
    .createTable('accountCopyPart')
    .addColumn('copyId', 'text', (column) => column.notNull().references('accountCopy.id').onDelete('cascade'))
    .addColumn('place', 'integer', (column) => column.notNull())
    // The embedded database takes any name of a type, and keeps bytes as they are.
    .addColumn('bytes', 'bytea', (column) => column.notNull())
    .addPrimaryKeyConstraint('accountCopyPart_pk', ['copyId', 'place'])
    .execute()
  // An asset may appear once in each copy, and in several copies of the same user. The key begins
  // with userId and assetId, which finds the copies that still name an asset.
  await db.schema
    .createTable('accountCopyMedia')
    .addColumn('userId', 'text', (column) => column.notNull())
    .addColumn('assetId', 'text', (column) => column.notNull())
    .addColumn('copyId', 'text', (column) => column.notNull().references('accountCopy.id').onDelete('cascade'))
    .addPrimaryKeyConstraint('accountCopyMedia_pk', ['userId', 'assetId', 'copyId'])
    .execute()
  // copyId stands last in the primary key, which therefore can't find rows by copy alone. The
  // cascade from accountCopy needs this index.
  await db.schema.createIndex('accountCopyMedia_copyId_idx').on('accountCopyMedia').column('copyId').execute()

  // One request of a user leads to one code. The code has no reference to room, so this row
  // neither holds a room back from deletion nor goes with it.
  await db.schema
    .createTable('restoredRoom')
    .addColumn('userId', 'text', (column) => column.notNull().references('user.id').onDelete('cascade'))
    .addColumn('requestKey', 'text', (column) => column.notNull())
    .addColumn('code', 'text', (column) => column.notNull())
    .addPrimaryKeyConstraint('restoredRoom_pk', ['userId', 'requestKey'])
    .execute()
}
