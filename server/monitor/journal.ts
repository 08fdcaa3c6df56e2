import { type Kysely, type Selectable, sql } from 'kysely'
import type { historyInput, MonitoringEntry } from '#contract/accounts/monitor-journal.ts'
import { redactMonitorText } from '#contract/redact-monitor-text.ts'
import type { z } from '#model/base/schema.ts'
import { contains } from '../database/contains.ts'
import type { Schema } from '../database/schema.ts'

const entriesPerPage = 50

interface NewEntry extends Omit<MonitoringEntry, 'sequence' | 'collectedAt' | 'evidence'> {
  outcome: string
  coverage?: boolean
}

/**
 * Counts one up. Whoever does it in a transaction holds up all others who want to until it ends: entries are seen in the
 * order of their numbers, and no page of the history misses one.
 */
export async function nextNumber(
  change: Kysely<Schema>,
  name: Schema['monitorCounter']['name'],
  atLeast = 1,
): Promise<number> {
  const { value } = await change
    .insertInto('monitorCounter')
    .values({ name, value: atLeast })
    .onConflict((conflict) =>
      conflict.column('name').doUpdateSet({
        value: sql<number>`case when "monitorCounter"."value" < excluded."value" then excluded."value" else "monitorCounter"."value" + 1 end`,
      }),
    )
    .returning('value')
    .executeTakeFirstOrThrow()
  return value
}

/** Writes an entry, in a transaction; gives the one that has its id already, and stays as it is. */
export async function writeEntry(
  change: Kysely<Schema>,
  { id, source, observedAt, outcome, coverage = false, summary: written, ...details }: NewEntry,
  now: number,
): Promise<Selectable<Schema['monitorEntry']> | undefined> {
  const sequence = await nextNumber(change, 'entry')
  const known = await change.selectFrom('monitorEntry').selectAll().where('id', '=', id).executeTakeFirst()
  if (known) return known
  const summary = redactMonitorText(written)
  const row = { id, sequence, source, observedAt, collectedAt: now, outcome, coverage: coverage ? 1 : 0 } as const
  const texts = { summary, plainSummary: summary.toLowerCase(), details: JSON.stringify(details) }
  await change
    .insertInto('monitorEntry')
    .values({ ...row, ...texts })
    .execute()
  // The report of that day is out of date.
  await change
    .updateTable('monitorReport')
    .set({ latestSequence: sequence })
    .where('startsAt', '<=', observedAt)
    .where('endsAt', '>', observedAt)
    .execute()
  return undefined
}

export const otherEntryWithId =
  'Another entry with this ID was recorded before, and stays as it is. Give this one an ID of its own.'

/** The newest first. */
export async function readHistory(
  db: Kysely<Schema>,
  { q, source, before }: z.output<typeof historyInput>,
): Promise<{ entries: MonitoringEntry[]; next?: number }> {
  let query = db.selectFrom('monitorEntry').selectAll()
  if (q) query = query.where(contains(sql.ref('plainSummary'), q))
  if (source) query = query.where(contains(sql.ref('source'), source))
  if (before) query = query.where('sequence', '<', before)
  const found = await query
    .orderBy('sequence', 'desc')
    .limit(entriesPerPage + 1)
    .execute()
  const entries = found.slice(0, entriesPerPage).map(readEntry)
  const next = found.length > entriesPerPage ? entries.at(-1)?.sequence : undefined
  return { entries, ...(next !== undefined && { next }) }
}

/** How the ids of what the server collects begin. */
export const collectionId = 'monitoring-'

/** What the server collected each half hour, without what the owner wrote into the same log. */
export function collections(db: Kysely<Schema>) {
  return db.selectFrom('monitorEntry').where('source', '=', 'monitoring').where('id', 'like', `${collectionId}%`)
}

/** The latest collection before a moment, or of all. */
export async function readCollection(db: Kysely<Schema>, before = Infinity): Promise<MonitoringEntry | undefined> {
  let query = collections(db).selectAll()
  if (before < Infinity) query = query.where('observedAt', '<', before)
  const row = await query.orderBy('observedAt', 'desc').limit(1).executeTakeFirst()
  return row && readEntry(row)
}

export function readEntry(row: Selectable<Schema['monitorEntry']>): MonitoringEntry {
  const { id, sequence, source, observedAt, collectedAt, outcome, summary, details } = row
  const more = JSON.parse(details) as Pick<MonitoringEntry, 'sources' | 'comparisons'>
  return { id, sequence, source, observedAt, collectedAt, outcome, summary, evidence: [], ...more }
}
