/*
 * Creates one profile per user and a separate table of reports. They share no reference to each
 * other, only to user, and treat a deleted account differently: its profile goes, while reports by
 * or about it stay with that id set to null.
 */
import type { Kysely } from 'kysely'

/** Members who look for a table, and what others report of them. */
export async function up(db: Kysely<unknown>): Promise<void> {
  // The user id is the primary key, so a user can't have two profiles. handleKey is unique but may
  // be null, and any number of profiles can be without one. Columns with a default may be left out
  // of an insert; the others must be given.
  await db.schema
    .createTable('communityProfile')
    .addColumn('userId', 'text', (column) => column.primaryKey().references('user.id').onDelete('cascade'))
    .addColumn('handle', 'text', (column) => column.notNull())
    .addColumn('handleKey', 'text', (column) => column.unique())
    .addColumn('visibility', 'text', (column) => column.notNull())
    .addColumn('hidden', 'integer', (column) => column.notNull().defaultTo(0))
    .addColumn('listedAt', 'bigint', (column) => column.notNull())
    .addColumn('playRole', 'text', (column) => column.notNull())
    .addColumn('lfg', 'text', (column) => column.notNull())
    .addColumn('lfgNote', 'text', (column) => column.notNull())
    .addColumn('games', 'text', (column) => column.notNull())
    .addColumn('timeZone', 'text', (column) => column.notNull())
    .addColumn('zoneKey', 'text', (column) => column.notNull())
    .addColumn('playTimes', 'text', (column) => column.notNull())
    .addColumn('discord', 'text', (column) => column.notNull())
    .addColumn('revision', 'integer', (column) => column.notNull())
    .addColumn('portraitName', 'text', (column) => column.notNull().defaultTo(''))
    .addColumn('portraitRevision', 'integer', (column) => column.notNull().defaultTo(-1))
    .execute()
  await db.schema
    .createIndex('communityProfile_portraitName_idx')
    .on('communityProfile')
    .column('portraitName')
    .execute()

  // Both user columns must accept null for their delete action to work. With a not-null rule,
  // deleting a reported or reporting account would fail.
  await db.schema
    .createTable('communityReport')
    .addColumn('id', 'text', (column) => column.primaryKey())
    .addColumn('userId', 'text', (column) => column.references('user.id').onDelete('set null'))
    .addColumn('reporterId', 'text', (column) => column.references('user.id').onDelete('set null'))
    .addColumn('reason', 'text', (column) => column.notNull())
    .addColumn('createdAt', 'bigint', (column) => column.notNull())
    .addColumn('open', 'integer', (column) => column.notNull())
    .execute()
  // Makes communityReport_userId_idx and communityReport_reporterId_idx. Deleting a user has to
  // find rows by each column on its own, which one index over both couldn't do for the second.
  for (const column of ['userId', 'reporterId'])
    await db.schema.createIndex(`communityReport_${column}_idx`).on('communityReport').column(column).execute()
}
