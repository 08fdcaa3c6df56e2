/*
 * Makes one report for each calendar day and keeps it as JSON in monitorReport. On each call
 * makeDueReport makes at most one: the oldest missing day comes first, and only when none is
 * missing is a report made anew whose day has got later entries. refreshReport does the same on
 * request, and both go through makeReport, which stores the report and its log entry in one
 * transaction. Failed attempts to renew a report are counted in its row, and a success sets them
 * back to 0.
 */
import type { Kysely } from 'kysely'
import type { DailyMonitorReport, MonitorSettings, reportInput } from '#contract/accounts/monitor-journal.ts'
import { redactMonitorText } from '#contract/redact-monitor-text.ts'
import { must } from '#model/base/refusal.ts'
import type { z } from '#model/base/schema.ts'
import type { Schema } from '../database/schema.ts'
import { reportFault } from '../report-fault.ts'
import { type CalendarDay, calendarDay, dayAt, momentOf } from './calendar-days.ts'
import { composeReport } from './compose-report.ts'
import { collections, writeEntry } from './journal.ts'
import { readMonitorSettings } from './settings.ts'
import { halfHour } from './traffic.ts'

const reportsPerPage = 31
/**
 * With this many failures makeDueReport leaves a report alone, and shownReport tells that its
 * renewal has stopped.
 */
const mostFailures = 5

/** How far back a server looks for days on which none made the report. */
const daysMadeUpFor = 31

type Day = CalendarDay & { timezone: string }

/**
 * Makes a report, or makes it anew, and keeps it. Of two servers that make the first one of a day, the faster one's stays,
 * and only that one says so in the log.
 */
async function makeReport(
  db: Kysely<Schema>,
  day: Day,
  settings: MonitorSettings,
  now: number,
  isFirst: boolean,
): Promise<DailyMonitorReport> {
  // Read before composing. An entry that arrives meanwhile gets a higher number, so the report
  // counts as stale and is made again; read afterwards, the number would hide that the entry is
  // missing.
  const { value: sequence = 0 } =
    (await db.selectFrom('monitorCounter').select('value').where('name', '=', 'entry').executeTakeFirst()) ?? {}
  const report = await composeReport(db, day, settings, now)
  return db.transaction().execute(async (change) => {
    const outcome = isFirst ? 'made' : 'made-anew'
    const summary = `The report of ${day.day} was made${isFirst ? '' : ' anew'}. ${report.summary}`
    // The first report of a day has the same id on every server, so the second one’s entry is
    // recognised as a repeat. Making it anew adds the time, as it needs an entry of its own.
    const id = isFirst ? report.id : `${report.id}-${now}`
    // This also holds up whoever writes an entry, which would be missing here without anybody noticing.
    const told = await writeEntry(change, { id, source: 'reports', observedAt: now, outcome, summary }, now)
    // The slower server drops its own report and returns the stored one.
    if (isFirst && told) return (await readReport(change, day.day)) ?? report
    // The newest entry observed within the day. If 40 was read above and entry 42 came while
    // composing, the row is stored with 40 and 42, and is due again. The entry just written
    // doesn’t count, being observed after the day ended.
    const { latest } = await change
      .selectFrom('monitorEntry')
      .select(({ fn }) => fn.max<number | null>('sequence').as('latest'))
      .where('observedAt', '>=', day.startsAt)
      .where('observedAt', '<', day.endsAt)
      .executeTakeFirstOrThrow()
    const { timezone, startsAt, endsAt } = day
    const row = {
      timezone,
      startsAt,
      endsAt,
      sequence,
      latestSequence: latest ?? 0,
      failures: 0,
      failedAt: 0,
      failure: '',
      report: JSON.stringify(report),
    }
    await change
      .insertInto('monitorReport')
      .values({ day: day.day, ...row })
      .onConflict((conflict) => conflict.column('day').doUpdateSet(row))
      .execute()
    return report
  })
}

async function readReport(db: Kysely<Schema>, day: string): Promise<DailyMonitorReport | undefined> {
  const row = await db.selectFrom('monitorReport').selectAll().where('day', '=', day).executeTakeFirst()
  return row && shownReport(row)
}

function shownReport({ report, failures, failedAt, failure }: Schema['monitorReport']): DailyMonitorReport {
  return {
    ...(JSON.parse(report) as DailyMonitorReport),
    ...(failures >= mostFailures && { refreshStopped: { at: failedAt, attempts: failures, error: failure } }),
  }
}

/** What the owner asks for: the report of a day that is over, made anew. */
export async function refreshReport(
  db: Kysely<Schema>,
  asked: z.output<typeof reportInput>,
  now: number,
): Promise<DailyMonitorReport> {
  const settings = await readMonitorSettings(db)
  // Without a day this means yesterday in the time zone of the settings; a given day brings its
  // own zone.
  const { day, timezone } =
    'day' in asked ? asked : { day: dayAt(now, settings.timezone, -1), timezone: settings.timezone }
  const span = calendarDay(day, timezone)
  must(span, 'No calendar has this day.')
  // The end is exclusive: a day that ends exactly now is over.
  must(span.endsAt <= now, 'This day isn’t over yet. Its report can be made tomorrow.')
  const begin = await firstEntryAt(db)
  // Only days that ended before the first entry are refused. A later day without any entries still
  // gets a report.
  must(begin !== undefined && begin < span.endsAt, 'Nothing was recorded yet on that day.')
  return makeReport(db, { ...span, timezone }, settings, now, (await readReport(db, day)) === undefined)
}

async function firstEntryAt(db: Kysely<Schema>): Promise<number | undefined> {
  const first = await collections(db).select('observedAt').orderBy('observedAt').limit(1).executeTakeFirst()
  return first?.observedAt
}

/** Makes the report that is due, one at a time: of the day before, of days on which no server ran, or one anew. */
export async function makeDueReport(db: Kysely<Schema>, now: number): Promise<void> {
  const settings = await readMonitorSettings(db)
  const missing = await findMissingDay(db, settings, now)
  // An error here goes to the caller, unlike one from renewing a report, which is counted below.
  if (missing) {
    await makeReport(db, missing, settings, now, true)
    return
  }
  // A report that failed at 10:00 is tried again from 10:30 on. One that never failed has failedAt
  // 0 and needn’t wait.
  const stale = await db
    .selectFrom('monitorReport')
    .selectAll()
    .whereRef('latestSequence', '>', 'sequence')
    .where('failures', '<', mostFailures)
    .where('failedAt', '<=', now - halfHour)
    .orderBy('day')
    .executeTakeFirst()
  if (!stale) return
  try {
    // The stored row serves as the day, so the report keeps its time zone and bounds even if the
    // settings have changed since.
    await makeReport(db, stale, settings, now, false)
  } catch (error) {
    reportFault(`The report of ${stale.day} could not be made anew`, error)
    // Redacted before it is cut, so that the redaction sees the whole message.
    const failure = redactMonitorText(error instanceof Error ? error.message : String(error)).slice(0, 500)
    await db
      .updateTable('monitorReport')
      .set({ failures: stale.failures + 1, failedAt: now, failure })
      .where('day', '=', stale.day)
      .execute()
  }
}

async function findMissingDay(
  db: Kysely<Schema>,
  { timezone, reportTime }: MonitorSettings,
  now: number,
): Promise<Day | undefined> {
  const begin = await firstEntryAt(db)
  if (begin === undefined) return undefined
  const today = dayAt(now, timezone)
  const isDue = now >= momentOf(today, reportTime, timezone)
  // With a report time of 07:00, at 06:30 the newest day looked at is the one before yesterday;
  // from 07:00 on it is yesterday.
  const latest = isDue ? -1 : -2
  const oldest = dayAt(now, timezone, -daysMadeUpFor)
  // Days are compared as text, so their form has to sort in the order of the calendar.
  const rows = await db.selectFrom('monitorReport').select('day').where('day', '>=', oldest).execute()
  const made = new Set(rows.map(({ day }) => day))
  for (let back = -daysMadeUpFor; back <= latest; back += 1) {
    const day = dayAt(now, timezone, back)
    const span = made.has(day) ? undefined : calendarDay(day, timezone)
    // The day of the first entry counts, and those that ended before it don’t.
    if (span && span.endsAt > begin) return { ...span, timezone }
  }
  return undefined
}

/** The newest day first. */
export async function readReports(
  db: Kysely<Schema>,
  { before, most = reportsPerPage }: { before?: string; most?: number } = {},
): Promise<DailyMonitorReport[]> {
  let query = db.selectFrom('monitorReport').selectAll()
  // The day itself is left out, so the last day of one page can be passed on to get the next.
  if (before) query = query.where('day', '<', before)
  const rows = await query.orderBy('day', 'desc').limit(most).execute()
  return rows.map(shownReport)
}
