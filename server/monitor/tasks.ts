/*
 * Keeps development tasks as a chain of revisions: recordTaskEvent works out the whole task from
 * its previous row and the new event, and adds it as a new row without changing older ones. That
 * is why readTasks can tell how tasks stood at a past moment, by taking the last row of each up to
 * then. It adds a warning to tasks under way that seem stuck, and readDevelopment shows the task
 * that changed last.
 */
import { createHash } from 'node:crypto'
import type { Kysely } from 'kysely'
import type {
  DevelopmentStatus,
  DevelopmentTask,
  MonitorSettings,
  TaskState,
  taskEventInput,
  TaskWarning,
} from '#contract/accounts/monitor-journal.ts'
import { redactMonitorText } from '#contract/redact-monitor-text.ts'
import { must } from '#model/base/refusal.ts'
import type { z } from '#model/base/schema.ts'
import type { Schema } from '../database/schema.ts'
import { HttpRefusal } from '../http-refusal.ts'
import { otherEntryWithId, writeEntry } from './journal.ts'

type TaskEvent = z.output<typeof taskEventInput>

/**
 * Tasks in these states are no longer active and have a time of completion.
 */
const ended = new Set<TaskState>(['completed', 'failed', 'idle'])
/**
 * Only these can get a warning. A paused or blocked task is in neither set: it stays active, but
 * its silence is expected.
 */
const underWay = new Set<TaskState>(['active', 'testing', 'deploying'])

/** Records what happened with a task; the same event sent again changes nothing. */
export async function recordTaskEvent(db: Kysely<Schema>, sent: TaskEvent, settings: MonitorSettings, now: number) {
  const { id, revision, eventId, expectedUntil, state } = sent
  // Its texts are kept only as they are after the redaction.
  const content = createHash('sha256').update(JSON.stringify(sent)).digest('base64url')
  await db.transaction().execute(async (change) => {
    const clean = Object.fromEntries(
      (['title', 'objective', 'phase', 'progress', 'blocker', 'nextAction'] as const).map((field) => [
        field,
        redactMonitorText(sent[field]),
      ]),
    ) as Pick<TaskEvent, 'title' | 'objective' | 'phase' | 'progress' | 'blocker' | 'nextAction'>
    const summary = `${clean.title}: ${state}. ${clean.progress || clean.objective}`
    const entry = { id: eventId, source: 'development', observedAt: now, outcome: state, summary }
    // The id is already in the log. With the same hash this is a repeat and ends quietly; another
    // content, or an id that belongs to no task event, is refused. This has to come before the
    // revision is compared, as a repeat carries the old revision and would be turned down.
    if (await writeEntry(change, entry, now)) {
      const known = await change.selectFrom('monitorTaskEvent').select('sent').where('eventId', '=', eventId).execute()
      must(known[0]?.sent === content, otherEntryWithId)
      return
    }
    const previous = await change
      .selectFrom('monitorTaskEvent')
      .selectAll()
      .where('taskId', '=', id)
      .orderBy('revision', 'desc')
      .executeTakeFirst()
    // The sender names the revision it knows, 0 for a new task. If 3 is stored, an event with 3 is
    // saved as 4, and a second one with 3 gets the 409. Throwing also undoes the log entry written
    // above.
    if ((previous?.revision ?? 0) !== revision)
      throw new HttpRefusal(
        409,
        'This task was changed elsewhere, and nothing was saved. Refresh the overview, then publish your update again.',
      )
    const before = previous && (JSON.parse(previous.task) as DevelopmentTask)
    // A task that had already ended keeps its time of completion: completed at 10:00 and idle at
    // 11:00, it still says 10:00. The time of progress moves only when the redacted text of the
    // progress differs, while every event renews the heartbeat.
    const task: DevelopmentTask = {
      ...timesAfter(before, settings.heartbeatMs, now),
      ...clean,
      id,
      revision: revision + 1,
      state,
      active: !ended.has(state),
      startedAt: before?.startedAt ?? now,
      ...(ended.has(state) && { completedAt: before && !before.active ? (before.completedAt ?? now) : now }),
      progressAt: before && before.progress === clean.progress ? (before.progressAt ?? before.startedAt) : now,
      heartbeatAt: now,
      links: [],
    }
    // The log entry’s number becomes the number of this row, and readTasks finds and orders the
    // latest rows by it.
    const { sequence } = await change
      .selectFrom('monitorEntry')
      .select('sequence')
      .where('id', '=', eventId)
      .executeTakeFirstOrThrow()
    const row = { sequence, taskId: id, revision: revision + 1, eventId, sent: content, at: now, expectedUntil }
    await change
      .insertInto('monitorTaskEvent')
      .values({ ...row, task: JSON.stringify(task) })
      .execute()
  })
}

/**
 * The time since the last event belongs to the state that began with it, as far as somebody can be taken to have worked
 * on without telling; nobody saw the rest.
 */
function timesAfter(
  before: DevelopmentTask | undefined,
  heartbeatMs: number,
  now: number,
): Pick<DevelopmentTask, 'timings' | 'unobservedMs'> {
  const timings = { active: 0, testing: 0, deploying: 0, paused: 0, blocked: 0, ...before?.timings }
  if (!before) return { timings, unobservedMs: 0 }
  const { state, unobservedMs, heartbeatAt = now } = before
  // States that have ended have no timing, so the time spent in them counts neither as work nor as
  // unobserved.
  if (!(state in timings)) return { timings, unobservedMs }
  const passed = Math.max(0, now - heartbeatAt)
  // With a heartbeat of 15 minutes, an event 40 minutes after the last one adds 15 minutes to the
  // earlier state and 25 to the unobserved time.
  const seen = Math.min(passed, heartbeatMs)
  const kind = state as keyof typeof timings
  return { timings: { ...timings, [kind]: timings[kind] + seen }, unobservedMs: unobservedMs + passed - seen }
}

interface KnownTask {
  task: DevelopmentTask
  warning?: TaskWarning
}

/** Each task as it was at a moment, the one that changed last first. */
export async function readTasks(db: Kysely<Schema>, settings: MonitorSettings, at: number): Promise<KnownTask[]> {
  // The highest number of each task up to the moment, which itself is included.
  const latest = db
    .selectFrom('monitorTaskEvent')
    .select(({ fn }) => fn.max('sequence').as('sequence'))
    .where('at', '<=', at)
    .groupBy('taskId')
  const rows = await db
    .selectFrom('monitorTaskEvent')
    .select(['task', 'expectedUntil'])
    .where('sequence', 'in', latest)
    .orderBy('sequence', 'desc')
    .execute()
  return rows.map(({ task: text, expectedUntil }) => {
    const task = JSON.parse(text) as DevelopmentTask
    // Judged by the moment asked for, not by the clock, so an older overview shows the warnings
    // that held then.
    const message = underWay.has(task.state) && warningOf(task, expectedUntil, settings, at)
    if (!message) return { task }
    return { task, warning: { message, blocker: task.blocker, nextAction: task.nextAction } }
  })
}

function warningOf(
  { heartbeatAt = 0, progressAt = 0 }: DevelopmentTask,
  expectedUntil: number | null,
  { heartbeatMs, progressMs }: MonitorSettings,
  now: number,
): string | undefined {
  // The first reason that applies is the only one told, and silence comes first. With limits of 15
  // and 30 minutes, a task last heard of 40 minutes ago is reported as silent, not as lacking
  // progress. Reaching a limit exactly is still in time.
  if (now - heartbeatAt > heartbeatMs) return 'Nothing was heard of this task for longer than expected.'
  if (now - progressAt > progressMs) return 'This task has made no progress for longer than expected.'
  if (expectedUntil !== null && now > expectedUntil) return 'This stage takes longer than expected.'
  return undefined
}

export async function readDevelopment(
  db: Kysely<Schema>,
  settings: MonitorSettings,
  now: number,
): Promise<DevelopmentStatus> {
  // This may be a task that has ended, which still lends its title. The other label appears only
  // when no task was recorded up to now.
  const [latest] = await readTasks(db, settings, now)
  return latest ? { label: latest.task.title, ...latest } : { label: 'No development task active' }
}
