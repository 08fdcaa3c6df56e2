/*
 * Composes the report of one calendar day from the logs, problems and tasks that were recorded.
 * Retirements and logs are read first, because the coverage of each log depends on them; the day's
 * collections come before the open problems, which take their latest check from them. Summary,
 * recommendations, gaps and correlations are then derived from these readings. A day includes its
 * startsAt and excludes its endsAt, so an entry at midnight belongs to one report only.
 */
import { type Kysely, sql } from 'kysely'
import type {
  DailyMonitorReport,
  LogCoverage,
  MonitoringEntry,
  MonitorSettings,
  ReportedTask,
  UnresolvedObservation,
} from '#contract/accounts/monitor-journal.ts'
import type { Schema } from '../database/schema.ts'
import type { CalendarDay } from './calendar-days.ts'
import { coverageOf } from './coverage.ts'
import { collections, readEntry } from './journal.ts'
import { readLogs, readRetirements } from './logs.ts'
import { faultLogs } from './problems.ts'
import { readTasks } from './tasks.ts'
import { halfHour } from './traffic.ts'

const shownEntries = 200
/**
 * The related entries are taken in order of time, so around a busy fault the later ones are left
 * out.
 */
const shownRelated = 10

/** Puts together what is known of a day that is over. */
export async function composeReport(
  db: Kysely<Schema>,
  span: CalendarDay & { timezone: string },
  settings: MonitorSettings,
  now: number,
): Promise<DailyMonitorReport> {
  const { day, timezone, startsAt, endsAt } = span
  const retirements = await readRetirements(db)
  const logs = await readLogs(db)
  const coverage: LogCoverage[] = []
  // One log after another, which keeps the coverage in the order of readLogs.
  for (const log of logs) coverage.push(await coverageOf(db, log, retirements, span))
  // Within this function the name hides the imported query of the same name, which readCollections
  // uses.
  const collections = await readCollections(db, span)
  const unresolved = await readUnresolved(db, span, collections)
  const evidence = await readEvidence(db, span)
  // Counts what the logs hold, not what is shown. With 350 entries and 200 of them as evidence,
  // the report gets its note on being summarized.
  const total = coverage.reduce((sum, { entries }) => sum + entries, 0)
  const silent = coverage.filter(({ gap }) => gap)
  // endsAt - 1 is the last millisecond that still belongs to the day. A task that is no longer
  // active stays in the report only if it was completed on or after the day's start.
  const development = (await readTasks(db, settings, endsAt - 1)).filter(
    ({ task }) => task.active || (task.completedAt ?? 0) >= startsAt,
  )
  // The id follows from the day alone, so composing the same day again gives the same id.
  return {
    id: `report-${day}`,
    day,
    timezone,
    generatedAt: now,
    summary: [
      `${count(collections.length, 'collection')}, ${count(total, 'entry', 'entries')} in all logs.`,
      unresolved.length > 0
        ? `Open at the day’s end: ${unresolved.map(({ component }) => component).join(', ')}.`
        : 'No problem was open at the day’s end.',
      silent.length > 0 ? `With gaps: ${silent.map(({ name }) => name).join(', ')}.` : 'No log has a gap.',
    ].join(' '),
    recommendations: [
      ...unresolved.map(({ component, action }) => `${component}: ${action}`),
      ...silent.map(({ id, name }) =>
        id === 'monitoring'
          ? `${name}: find out why no server ran, or why none could reach the database.`
          : `${name}: look whether its source still runs, or retire the log.`,
      ),
    ],
    gaps: silent.map(({ name, gap }) => `${name}: ${gap}`),
    unresolved,
    trends: collections.map(({ observedAt, collectedAt, comparisons = [] }) => ({
      scheduledAt: observedAt,
      collectedAt,
      comparisons,
    })),
    development: development.map(({ task, warning }): ReportedTask => {
      // The fields are picked by name, so whatever else a task carries stays out of the report.
      const { id, title, state, phase, progress, objective, progressAt, heartbeatAt, links } = task
      // A task that isn't completed is measured to the day's end, not to the moment of composing:
      // started at 18:00, it shows 6 hours, however late the report is made.
      const totalElapsedMs = (task.completedAt ?? endsAt) - task.startedAt
      const shown = { id, title, state, phase, progress, objective, progressAt, heartbeatAt, links, totalElapsedMs }
      return { task: shown, ...(warning && { warning }) }
    }),
    // Only owners retire logs. Their names stay out of what is kept for ever.
    retiredLogs: retirements
      .filter(({ retiredAt, reinstatedAt }) => retiredAt < endsAt && (reinstatedAt ?? endsAt) > startsAt)
      .map(({ logId, retiredAt, reason, reinstatedAt }) => ({
        id: logId,
        name: logs.find(({ id }) => id === logId)?.name ?? logId,
        retiredAt,
        reason,
        // What happened later is told by the report of that day.
        ...(reinstatedAt !== null && reinstatedAt < endsAt && { reinstatedAt }),
      })),
    coverage,
    evidence,
    correlations: correlate(evidence),
    ...(total > evidence.length && {
      summarized: {
        note: 'This report shows a part of the day’s entries. All of them stay in the monitoring logs.',
        sections: { evidence: { shown: evidence.length, total } },
      },
    }),
  }
}

/**
 * Every amount but 1 takes the plural, 0 too: "0 collections", "1 entry", "3 entries".
 */
function count(amount: number, one: string, many = `${one}s`): string {
  return `${amount} ${amount === 1 ? one : many}`
}

async function readCollections(db: Kysely<Schema>, day: CalendarDay): Promise<MonitoringEntry[]> {
  // The ascending order matters: readUnresolved takes the last of these as the latest collection.
  const rows = await collections(db)
    .selectAll()
    .where('observedAt', '>=', day.startsAt)
    .where('observedAt', '<', day.endsAt)
    .orderBy('observedAt')
    .execute()
  return rows.map(readEntry)
}

/** In their order; where there are too many, collections at which all was well give way. */
async function readEvidence(db: Kysely<Schema>, day: CalendarDay): Promise<MonitoringEntry[]> {
  // The healthy ones are sorted last before the limit cuts. Of 230 entries with 48 healthy
  // collections, the other 182 all stay, and the 18 earliest healthy ones fill the rest. The sort
  // after the query brings them back into the order of time.
  const rows = await db
    .selectFrom('monitorEntry')
    .selectAll()
    .where('observedAt', '>=', day.startsAt)
    .where('observedAt', '<', day.endsAt)
    .orderBy(sql`case when "source" = 'monitoring' and "outcome" = 'healthy' then 1 else 0 end`)
    .orderBy('observedAt')
    .orderBy('sequence')
    .limit(shownEntries)
    .execute()
  return rows
    .map((row) => {
      // The report has them as its trends.
      const { comparisons: _, ...entry } = readEntry(row)
      return entry
    })
    .toSorted((a, b) => a.observedAt - b.observedAt || a.sequence - b.sequence)
}

async function readUnresolved(
  db: Kysely<Schema>,
  { endsAt }: CalendarDay,
  collections: readonly MonitoringEntry[],
): Promise<UnresolvedObservation[]> {
  // Open is judged at the day's end, not now. A problem that began at 22:00 and was resolved at
  // 01:00 the next day is still open in this report.
  const open = await db
    .selectFrom('monitorProblem')
    .selectAll()
    .where('startedAt', '<', endsAt)
    .where((is) => is.or([is('resolvedAt', 'is', null), is('resolvedAt', '>=', endsAt)]))
    .orderBy('startedAt')
    .orderBy('id')
    .execute()
  // The latest check is the day's last collection, or the start of the problem if that is later or
  // nothing was collected.
  return open.map(({ id, component, severity, symptom, action, startedAt }) => ({
    component,
    color: severity === 'critical' ? 'red' : 'yellow',
    coverageLimit: false,
    state: severity === 'critical' ? 'failed' : 'warning',
    symptom,
    action,
    latestCheckAt: Math.max(startedAt, collections.at(-1)?.collectedAt ?? 0),
    entryId: id,
  }))
}

/** Joins each fault with what else was recorded in the half hour around it. */
function correlate(evidence: readonly MonitoringEntry[]): DailyMonitorReport['correlations'] {
  // Widened to plain strings, so that includes accepts any source.
  const logs: readonly string[] = faultLogs
  return evidence
    .filter(({ source }) => logs.includes(source))
    .flatMap((fault) => {
      // Both sides count: a fault at 10:00 is joined with entries from 9:45 to 10:15. Comparing by
      // identity leaves out the fault itself, as both come from the same list. Entries that the
      // limit on evidence cut off can't appear here.
      const related = evidence
        .filter((entry) => entry !== fault && Math.abs(entry.observedAt - fault.observedAt) <= halfHour / 2)
        .slice(0, shownRelated)
        .map(({ id }) => id)
      const statement = `${fault.summary} This was recorded within a quarter of an hour of it, which proves no cause:`
      // A fault with nothing around it gets no correlation at all.
      return related.length > 0 ? [{ entry: fault.id, related, statement }] : []
    })
}
