/*
 * Keeps each report as one row with its present state, and its course as numbered rows in
 * bugReportUpdate. The two ends of a report's life differ: when the user is deleted the report
 * stays without an owner, but when the report is deleted its updates go with it. bugReport has to
 * be created first, since the updates refer to it.
 */
import type { Kysely } from 'kysely'

/** What members report as broken, and what became of it. */
export async function up(db: Kysely<unknown>): Promise<void> {
  // userId may be null, because deleting an account sets it so. Nulls don't collide in a unique
  // constraint: two ownerless reports may both have the request key "a", while one user can't have
  // it twice.
  await db.schema
    .createTable('bugReport')
    .addColumn('id', 'text', (column) => column.primaryKey())
    .addColumn('userId', 'text', (column) => column.references('user.id').onDelete('set null'))
    .addColumn('requestKey', 'text', (column) => column.notNull())
    .addColumn('createdAt', 'bigint', (column) => column.notNull())
    .addColumn('updatedAt', 'bigint', (column) => column.notNull())
    .addColumn('revision', 'integer', (column) => column.notNull())
    .addColumn('status', 'text', (column) => column.notNull())
    .addColumn('priority', 'text', (column) => column.notNull())
    .addColumn('area', 'text', (column) => column.notNull())
    .addColumn('title', 'text', (column) => column.notNull())
    .addColumn('description', 'text', (column) => column.notNull())
    .addColumn('steps', 'text', (column) => column.notNull())
    .addColumn('expected', 'text', (column) => column.notNull())
    .addColumn('diagnostics', 'text', (column) => column.notNull())
    .addColumn('response', 'text', (column) => column.notNull())
    .addUniqueConstraint('bugReport_request_key', ['userId', 'requestKey'])
    .execute()
  // Finds one user's reports in order of time, and serves the lookup by userId when an account is
  // deleted.
  await db.schema
    .createIndex('bugReport_userId_createdAt_idx')
    .on('bugReport')
    .columns(['userId', 'createdAt'])
    .execute()
  // The index above starts with userId, so it can't order the reports of all users by time. This
  // one does.
  await db.schema.createIndex('bugReport_createdAt_idx').on('bugReport').column('createdAt').execute()

  // A revision can be written once per report, so two writers who both try to add revision 3 can't
  // both succeed. Status, priority and response are repeated in each row, which keeps earlier
  // values readable after bugReport has moved on.
  await db.schema
    .createTable('bugReportUpdate')
    .addColumn('reportId', 'text', (column) => column.notNull().references('bugReport.id').onDelete('cascade'))
    .addColumn('revision', 'integer', (column) => column.notNull())
    .addColumn('createdAt', 'bigint', (column) => column.notNull())
    .addColumn('status', 'text', (column) => column.notNull())
    .addColumn('priority', 'text', (column) => column.notNull())
    .addColumn('response', 'text', (column) => column.notNull())
    .addPrimaryKeyConstraint('bugReportUpdate_pk', ['reportId', 'revision'])
    .execute()
}
