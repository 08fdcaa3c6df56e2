/*
 * Creates the tables for counts, checks, problems, log entries, task events, daily reports and
 * widget sessions. Most stand alone and are filled on their own. Only retirements and widget
 * sessions refer to others, so monitorLog comes before monitorRetirement, and the user table must
 * be there before this runs. Times are bigint, as one in milliseconds would overflow PostgreSQL's
 * 32-bit integer.
 */
import { type Kysely, sql } from 'kysely'

/** What is known and written down about the service itself. */
export async function up(db: Kysely<unknown>): Promise<void> {
  // The name is the key, so servers that raise the same counter meet in one row and must add to
  // its value instead of inserting another.
  await db.schema
    .createTable('monitorCounter')
    .addColumn('name', 'text', (column) => column.primaryKey())
    .addColumn('value', 'bigint', (column) => column.notNull())
    .execute()
  await db.schema
    .createTable('monitorMinute')
    .addColumn('startsAt', 'bigint', (column) => column.primaryKey())
    .addColumn('requests', 'integer', (column) => column.notNull())
    .addColumn('errors', 'integer', (column) => column.notNull())
    .execute()

  // One row for each component, with its last success and nothing older. A failed check has no
  // column here.
  await db.schema
    .createTable('monitorCheck')
    .addColumn('component', 'text', (column) => column.primaryKey())
    .addColumn('succeededAt', 'bigint', (column) => column.notNull())
    .execute()
  // Only resolvedAt may be null, and null means that the problem is still open. The unique index
  // below rests on that: a component may have rows resolved at 100 and 200 and one open row, but a
  // second open row is refused, even for another symptom.
  await db.schema
    .createTable('monitorProblem')
    .addColumn('id', 'text', (column) => column.primaryKey())
    .addColumn('component', 'text', (column) => column.notNull())
    .addColumn('severity', 'text', (column) => column.notNull())
    .addColumn('symptom', 'text', (column) => column.notNull())
    .addColumn('impact', 'text', (column) => column.notNull())
    .addColumn('action', 'text', (column) => column.notNull())
    .addColumn('startedAt', 'bigint', (column) => column.notNull())
    .addColumn('resolvedAt', 'bigint')
    .execute()
  // Several servers may notice a problem at once, and it is one problem.
  await db.schema
    .createIndex('monitorProblem_open_idx')
    .on('monitorProblem')
    .column('component')
    .unique()
    .where(sql<boolean>`"resolvedAt" is null`)
    .execute()
  // Unlike the partial index above, this one holds resolved problems too, so they can be found by
  // when they ended.
  await db.schema.createIndex('monitorProblem_resolvedAt_idx').on('monitorProblem').column('resolvedAt').execute()

  // The database doesn't hand out the sequence, so the writer must bring the next number. The
  // unique id refuses an entry that is written again under a new number.
  await db.schema
    .createTable('monitorEntry')
    .addColumn('sequence', 'bigint', (column) => column.primaryKey())
    .addColumn('id', 'text', (column) => column.notNull().unique())
    .addColumn('source', 'text', (column) => column.notNull())
    .addColumn('observedAt', 'bigint', (column) => column.notNull())
    .addColumn('collectedAt', 'bigint', (column) => column.notNull())
    .addColumn('outcome', 'text', (column) => column.notNull())
    .addColumn('coverage', 'integer', (column) => column.notNull())
    .addColumn('summary', 'text', (column) => column.notNull())
    .addColumn('plainSummary', 'text', (column) => column.notNull())
    .addColumn('details', 'text', (column) => column.notNull())
    .execute()
  // Source comes first, so the entries of one source within a span of time lie side by side. A
  // search by time alone gets little from this order and has the next index.
  await db.schema.createIndex('monitorEntry_source_idx').on('monitorEntry').columns(['source', 'observedAt']).execute()
  await db.schema.createIndex('monitorEntry_observedAt_idx').on('monitorEntry').column('observedAt').execute()

  await db.schema
    .createTable('monitorLog')
    .addColumn('id', 'text', (column) => column.primaryKey())
    .addColumn('name', 'text', (column) => column.notNull())
    .addColumn('description', 'text', (column) => column.notNull())
    .addColumn('mode', 'text', (column) => column.notNull())
    .addColumn('expectedMs', 'integer', (column) => column.notNull())
    .addColumn('createdAt', 'bigint', (column) => column.notNull())
    .addColumn('revision', 'integer', (column) => column.notNull())
    .execute()
  // The time is part of the key, so a log can be retired more than once: retired at 100,
  // reinstated at 200 and retired at 300 makes two rows, the second with reinstatedAt still null.
  // Deleting an account empties retiredBy or reinstatedBy and keeps the row.
  await db.schema
    .createTable('monitorRetirement')
    .addColumn('logId', 'text', (column) => column.notNull().references('monitorLog.id'))
    .addColumn('retiredAt', 'bigint', (column) => column.notNull())
    .addColumn('retiredBy', 'text', (column) => column.references('user.id').onDelete('set null'))
    .addColumn('reason', 'text', (column) => column.notNull())
    .addColumn('reinstatedAt', 'bigint')
    .addColumn('reinstatedBy', 'text', (column) => column.references('user.id').onDelete('set null'))
    .addPrimaryKeyConstraint('monitorRetirement_pk', ['logId', 'retiredAt'])
    .execute()

  await db.schema
    .createTable('monitorSettings')
    .addColumn('place', 'integer', (column) => column.primaryKey())
    .addColumn('settings', 'text', (column) => column.notNull())
    .execute()
  // The sequence orders the events of all tasks together, the revision those of one task. If two
  // writers both take a task from revision 4 to 5, the unique pair lets only one of them in. The
  // unique eventId refuses the same event a second time.
  await db.schema
    .createTable('monitorTaskEvent')
    .addColumn('sequence', 'bigint', (column) => column.primaryKey())
    .addColumn('taskId', 'text', (column) => column.notNull())
    .addColumn('revision', 'integer', (column) => column.notNull())
    .addColumn('eventId', 'text', (column) => column.notNull().unique())
    .addColumn('sent', 'text', (column) => column.notNull())
    .addColumn('at', 'bigint', (column) => column.notNull())
    .addColumn('expectedUntil', 'bigint')
    .addColumn('task', 'text', (column) => column.notNull())
    .addUniqueConstraint('monitorTaskEvent_revision_key', ['taskId', 'revision'])
    .execute()

  // The day alone is the key, so another attempt at a day's report has to update its row. Nothing
  // here may be null or has a default: the first insert must fill failure and report alike.
  await db.schema
    .createTable('monitorReport')
    .addColumn('day', 'text', (column) => column.primaryKey())
    .addColumn('timezone', 'text', (column) => column.notNull())
    .addColumn('startsAt', 'bigint', (column) => column.notNull())
    .addColumn('endsAt', 'bigint', (column) => column.notNull())
    .addColumn('sequence', 'bigint', (column) => column.notNull())
    .addColumn('latestSequence', 'bigint', (column) => column.notNull())
    .addColumn('failures', 'integer', (column) => column.notNull())
    .addColumn('failedAt', 'bigint', (column) => column.notNull())
    .addColumn('failure', 'text', (column) => column.notNull())
    .addColumn('report', 'text', (column) => column.notNull())
    .execute()

  // A session is looked up by its hash and goes with its account, through the cascade.
  await db.schema
    .createTable('widgetSession')
    .addColumn('hash', 'text', (column) => column.primaryKey())
    .addColumn('userId', 'text', (column) => column.notNull().references('user.id').onDelete('cascade'))
    .addColumn('expiresAt', 'bigint', (column) => column.notNull())
    .execute()
}
