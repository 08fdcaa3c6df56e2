/*
 * Counts the entries a log got on one day and, for a log with an expected interval, puts its
 * overlong silences into words. Entries become spans without length and retirements become spans
 * that excuse silence; silencesBetween then finds what lies between them. The search begins before
 * the day, and its results are cut to the day only for the text.
 */
import type { LogCoverage } from '#contract/accounts/monitor-journal.ts'
import type { Kysely } from 'kysely'
import type { Schema } from '../database/schema.ts'
import { type CalendarDay, clockTime } from './calendar-days.ts'
import type { KnownLog, LogRetirement } from './logs.ts'
import { minute } from './traffic.ts'

/** Nobody records to the second. */
const tolerance = 2 * minute

interface Span {
  from: number
  to: number
}

/** How a log was kept on a day. A gap is a silence longer than its interval, while it wasn't retired. */
export async function coverageOf(
  db: Kysely<Schema>,
  log: KnownLog,
  retirements: readonly LogRetirement[],
  { startsAt, endsAt, timezone }: CalendarDay & { timezone: string },
): Promise<LogCoverage> {
  const own = db.selectFrom('monitorEntry').where('source', '=', log.id)
  const rows = await own
    .select('observedAt')
    .where('observedAt', '>=', startsAt)
    .where('observedAt', '<', endsAt)
    .orderBy('observedAt')
    .execute()
  const times = rows.map(({ observedAt }) => observedAt)
  // These are retirements that overlap the day, even if they began long before it. One that still
  // lasts has no reinstatedAt.
  const spans = retirements
    .filter(
      ({ logId, retiredAt, reinstatedAt }) =>
        logId === log.id && retiredAt < endsAt && (reinstatedAt ?? endsAt) > startsAt,
    )
    .map(({ retiredAt, reinstatedAt }) => ({ retiredAt, ...(reinstatedAt !== null && { reinstatedAt }) }))
  const lastObservationAt = times.at(-1)
  const coverage = {
    id: log.id,
    name: log.name,
    entries: times.length,
    gap: '',
    mode: log.mode,
    ...(lastObservationAt !== undefined && { lastObservationAt }),
    retiredSpans: spans,
  }
  // Without an expected interval, silence tells nothing.
  if (log.mode === 'event' || log.expectedMs === 0) return coverage

  const before = await own
    .where('observedAt', '<', startsAt)
    .select(({ fn }) => fn.max<number | null>('observedAt').as('at'))
    .executeTakeFirstOrThrow()
  // Nothing was expected of a log before it was there.
  const since = before.at ?? log.createdAt ?? times[0]
  // Undefined for a log of the server that has no entry up to the day's end, since those have no
  // createdAt.
  if (since === undefined || since >= endsAt) return coverage
  const kept = [
    ...times.map((time) => ({ from: time, to: time })),
    ...spans.map(({ retiredAt, reinstatedAt = endsAt }) => ({ from: retiredAt, to: reinstatedAt })),
  ]
  // A half-hourly log may be silent for 32 minutes. Entries at 23:50 and 00:25 are 35 minutes
  // apart, which counting from midnight would miss; the text then says 00:00 to 00:25.
  const silences = silencesBetween(kept, { from: since, to: endsAt }, log.expectedMs + tolerance)
  // One may have ended just as the day began.
  const today = silences.filter(({ to }) => to > startsAt)
  const texts = today.map(({ from, to }) => {
    const [begin, end] = [Math.max(from, startsAt), Math.min(to, endsAt)]
    return `${clockTime(begin, timezone)} to ${end === endsAt ? '24:00' : clockTime(end, timezone)}`
  })
  return { ...coverage, gap: texts.length > 0 ? `Nothing was recorded from ${texts.join(', and from ')}.` : '' }
}

/** Where nothing was kept for longer than `most`. */
function silencesBetween(kept: readonly Span[], { from, to }: Span, most: number): Span[] {
  const silences: Span[] = []
  let quietSince = from
  // The end is added as a last span, so that the silence leading up to it is tested as well.
  for (const span of [...kept.toSorted((a, b) => a.from - b.from), { from: to, to }]) {
    if (span.from - quietSince > most) silences.push({ from: quietSince, to: span.from })
    // Spans may overlap. After a retirement from 9:00 to 12:00 with an entry at 10:00, the quiet
    // begins at 12:00, not at 10:00.
    quietSince = Math.max(quietSince, span.to)
  }
  return silences
}
