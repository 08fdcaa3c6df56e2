/*
 * Gives each account a standing, then creates the tables for staff decisions, the notice to
 * visitors and the totals. The user table must be there first, as it is altered and moderation
 * refers to it. Accounts that exist already become active at revision 0, without a ban. The site's
 * settings get their row at once, so later changes can be plain updates.
 */
import { type Kysely, sql } from 'kysely'

/** What staff decide about accounts, what the owner tells visitors, and the totals of all shared campaigns. */
export async function up(db: Kysely<unknown>): Promise<void> {
  // The default is needed for accounts that exist already: a column that can't be null has to have
  // a value in their rows. Each column is added by a statement of its own, as SQLite adds only one
  // at a time.
  await db.schema
    .alterTable('user')
    .addColumn('status', 'text', (column) => column.notNull().defaultTo('active'))
    .execute()
  await db.schema.alterTable('user').addColumn('banUntil', 'bigint').execute()
  await db.schema
    .alterTable('user')
    .addColumn('revision', 'integer', (column) => column.notNull().defaultTo(0))
    .execute()

  // Both accounts may be deleted and the entry stays, with null in their place. What must outlast
  // them has to be in detail or reason.
  await db.schema
    .createTable('moderation')
    .addColumn('id', 'text', (column) => column.primaryKey())
    .addColumn('userId', 'text', (column) => column.references('user.id').onDelete('set null'))
    .addColumn('actorId', 'text', (column) => column.references('user.id').onDelete('set null'))
    .addColumn('action', 'text', (column) => column.notNull())
    .addColumn('detail', 'text', (column) => column.notNull())
    .addColumn('reason', 'text', (column) => column.notNull())
    .addColumn('createdAt', 'bigint', (column) => column.notNull())
    .execute()
  await db.schema.createIndex('moderation_userId_idx').on('moderation').column('userId').execute()

  await db.schema
    .createTable('siteSettings')
    .addColumn('place', 'integer', (column) => column.primaryKey())
    .addColumn('title', 'text', (column) => column.notNull())
    .addColumn('message', 'text', (column) => column.notNull())
    .addColumn('published', 'integer', (column) => column.notNull())
    .addColumn('revision', 'integer', (column) => column.notNull())
    .addColumn('donationUrl', 'text', (column) => column.notNull())
    .addColumn('donationRevision', 'integer', (column) => column.notNull())
    .addColumn('updatedAt', 'bigint', (column) => column.notNull())
    .execute()
  // The values go by the order of the columns above, as none is named: place 1, empty title and
  // message, unpublished, revision 0, and so on. Moving a column there would put them in the wrong
  // ones.
  await sql`insert into "siteSettings" values (1, '', '', 0, 0, '', 0, 0)`.execute(db)

  await db.schema
    .createTable('roomTotals')
    .addColumn('code', 'text', (column) => column.primaryKey())
    .addColumn('revision', 'integer', (column) => column.notNull())
    .addColumn('totals', 'text', (column) => column.notNull())
    .execute()
  // A second row for the same campaign and hash is refused, so a session's lines can't be entered
  // twice.
  await db.schema
    .createTable('sessionMoney')
    .addColumn('code', 'text', (column) => column.notNull())
    .addColumn('hash', 'text', (column) => column.notNull())
    .addColumn('lines', 'text', (column) => column.notNull())
    .addPrimaryKeyConstraint('sessionMoney_pk', ['code', 'hash'])
    .execute()
}
