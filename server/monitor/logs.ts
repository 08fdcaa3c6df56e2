/*
 * Keeps the registry of logs, retires and reinstates them, and takes the entries that are written
 * by hand. The server's own logs stand in a constant and can be neither retired nor registered
 * again; the others are rows with a revision that guards against changes made elsewhere.
 * Retirements and entries pass through writeEntry with an ID from the caller. A request that is
 * repeated with the same content is therefore accepted without a second entry, while other content
 * under the same ID is refused.
 */
import type { Kysely } from 'kysely'
import type { logEntryInput, MonitorLog, monitorLogInput, retirementInput } from '#contract/accounts/monitor-journal.ts'
import { redactMonitorText } from '#contract/redact-monitor-text.ts'
import { must } from '#model/base/refusal.ts'
import type { z } from '#model/base/schema.ts'
import type { Account } from '../accounts/read-account.ts'
import type { Schema } from '../database/schema.ts'
import { HttpRefusal } from '../http-refusal.ts'
import { otherEntryWithId, writeEntry } from './journal.ts'
import { halfHour } from './traffic.ts'

/** The logs that the server fills by itself, with what stands in them. */
const builtinLogs = {
  monitoring: ['Monitoring', 'How the service was, every half hour by the clock.'],
  performance: ['Performance', 'When requests began to fail.'],
  development: ['Development', 'What was told of development tasks.'],
  diagnostics: ['Diagnostics', 'When a component stopped working.'],
  devices: ['Devices', 'Widgets that were connected or disconnected.'],
  multiplayer: ['Shared campaigns', 'When the number of stored shared campaigns changed.'],
  'room-storage': ['Shared storage', 'When shared campaigns came close to their limit.'],
  'campaign-limit': ['Hosting limit', 'When the number of members who may host no further campaign changed.'],
  reports: ['Daily reports', 'Reports that were made, and those that couldn’t be.'],
  recovery: ['Recovery', 'When a component worked again.'],
} as const satisfies Record<string, readonly [string, string]>

/**
 * Follows the keys above by itself, so a log added there needs no change here.
 */
export type BuiltinLog = keyof typeof builtinLogs

/**
 * In the table, retiredBy and reinstatedBy hold account ids. As readRetirements gives it, they
 * hold names, or null.
 */
export type LogRetirement = Schema['monitorRetirement']

/** How far the clock of whoever writes an entry may be ahead of ours. */
const clockTolerance = 5 * 60_000

/** Who is told for an account that is gone. */
const somebody = 'owner'

/** A log that the owner registered also tells since when it is there. */
export type KnownLog = MonitorLog & { createdAt?: number }

/** All logs, first those of the server. */
export async function readLogs(db: Kysely<Schema>): Promise<KnownLog[]> {
  const latest = await db
    .selectFrom('monitorEntry')
    .select(({ fn }) => ['source', fn.max('observedAt').as('at')])
    .groupBy('source')
    .execute()
  // PostgreSQL's driver may give the greatest of large integers as a string, hence Number.
  const lastSuccess = new Map(latest.map(({ source, at }) => [source, Number(at)]))
  const registered = await db.selectFrom('monitorLog').selectAll().orderBy('createdAt').orderBy('id').execute()
  const retirements = await readRetirements(db)
  // A log without entries gets no such key at all, rather than one that is undefined.
  const lastOf = (id: string) => (lastSuccess.has(id) ? { lastSuccessAt: lastSuccess.get(id) } : {})
  return [
    ...Object.entries(builtinLogs).map(([id, [name, description]]): MonitorLog => {
      // Of the server's logs only this one has an interval, so it is the only one of them in which
      // coverageOf looks for gaps.
      const kind = id === 'monitoring' ? ({ mode: 'external', expectedMs: halfHour } as const) : events
      return { id, name, description, ...kind, builtin: true, revision: 0, retirements: [], ...lastOf(id) }
    }),
    ...registered.map((log): KnownLog => {
      const spans = retirements.filter(({ logId }) => logId === log.id)
      // There is at most one open span, since changeRetirement refuses to retire what is retired
      // already. It becomes "retired", and the finished ones go into "retirements".
      const current = spans.find(({ reinstatedAt }) => reinstatedAt === null)
      return {
        ...log,
        ...lastOf(log.id),
        builtin: false,
        ...(current && { retired: { ...retiredOf(current), reason: current.reason } }),
        retirements: spans.flatMap((span) =>
          span.reinstatedAt === null
            ? []
            : {
                ...retiredOf(span),
                reinstatedAt: span.reinstatedAt,
                reinstatedBy: { name: span.reinstatedBy ?? somebody },
              },
        ),
      }
    }),
  ]
}

/**
 * The interval of 0 makes coverageOf skip the search for gaps. Standing below readLogs is no
 * problem, as it is read only once that function runs.
 */
const events = { mode: 'event', expectedMs: 0 } as const

function retiredOf({ retiredAt, retiredBy }: LogRetirement) {
  return { retiredAt, retiredBy: { name: retiredBy ?? somebody } }
}

/** Every span in which a log was retired, with the names of who did it. */
export function readRetirements(db: Kysely<Schema>): Promise<LogRetirement[]> {
  // Left joins keep a span whose account is gone, and one that nobody has ended yet; an inner join
  // would drop both and turn excused silences into gaps.
  return db
    .selectFrom('monitorRetirement')
    .leftJoin('user as retiring', 'retiring.id', 'retiredBy')
    .leftJoin('user as reinstating', 'reinstating.id', 'reinstatedBy')
    .select(['logId', 'retiredAt', 'reason', 'reinstatedAt'])
    .select(['retiring.name as retiredBy', 'reinstating.name as reinstatedBy'])
    .orderBy('retiredAt')
    .orderBy('logId')
    .execute()
}

async function hasLog(db: Kysely<Schema>, id: string): Promise<boolean> {
  // hasOwn and not "in", which would also find inherited names such as "constructor".
  if (Object.hasOwn(builtinLogs, id)) return true
  return (await db.selectFrom('monitorLog').select('id').where('id', '=', id).executeTakeFirst()) !== undefined
}

export async function registerLog(
  db: Kysely<Schema>,
  log: z.output<typeof monitorLogInput>,
  now: number,
): Promise<void> {
  must(
    log.mode === 'event' || log.expectedMs > 0,
    'Say how often the scheduled source is expected: at least every minute.',
  )
  // A log of events is stored with an interval of 0, whatever was sent. The revision starts at 0,
  // and changeRetirement counts it up.
  const row = { ...log, expectedMs: log.mode === 'event' ? 0 : log.expectedMs, createdAt: now, revision: 0 }
  // The table knows nothing of the server's logs, so its unique id alone wouldn't catch a clash
  // with them.
  const taken = Object.hasOwn(builtinLogs, log.id)
  // On a conflict nothing is inserted and no row comes back. If two register the same id at once,
  // only one of them gets a row, with no need to look beforehand.
  const added =
    !taken &&
    (await db
      .insertInto('monitorLog')
      .values(row)
      .onConflict((conflict) => conflict.column('id').doNothing())
      .returning('id')
      .executeTakeFirst())
  must(added, `There is already a log with the ID "${log.id}". Choose another one.`)
}

/** Retires a log, or reinstates it. Its entries stay, and the change becomes one of them. */
export async function changeRetirement(
  db: Kysely<Schema>,
  { id: owner }: Account,
  { id, revision, eventId, reason, retires }: z.output<typeof retirementInput> & { retires: boolean },
  now: number,
): Promise<void> {
  must(!Object.hasOwn(builtinLogs, id), 'This log is maintained in the server’s code and can’t be retired.')
  // One transaction for the entry, the revision and the span: any refusal below also takes back
  // the entry that was written first.
  await db.transaction().execute(async (change) => {
    const summary = retires ? `This log was retired. ${reason}`.trim() : 'This log was reinstated.'
    const outcome = retires ? 'retired' : 'reinstated'
    // This has to come before the check of the revision. A repeated request still carries the old
    // revision and would be refused there, though its change was made.
    const known = await writeEntry(change, { id: eventId, source: id, observedAt: now, outcome, summary }, now)
    if (known) {
      // The stored summary has been redacted, so the new one must be too before they are compared.
      const isSame = known.source === id && known.outcome === outcome && known.summary === redactMonitorText(summary)
      must(isSame, otherEntryWithId)
      return
    }
    // Matches only if nobody changed the log in between. If two people open it at revision 3, the
    // first makes it 4, and the second finds no row and gets the 409. An id that isn't registered
    // ends the same way.
    const next = await change
      .updateTable('monitorLog')
      .set({ revision: revision + 1 })
      .where('id', '=', id)
      .where('revision', '=', revision)
      .returning('id')
      .executeTakeFirst()
    if (!next)
      throw new HttpRefusal(409, 'This log was changed elsewhere, and nothing was saved. Open the registry once more.')
    const open = change.selectFrom('monitorRetirement').select('logId').where('logId', '=', id)
    const isRetired = (await open.where('reinstatedAt', 'is', null).executeTakeFirst()) !== undefined
    // Retiring needs a log that isn't retired, and reinstating one that is, so the two values must
    // differ.
    must(isRetired !== retires, retires ? 'This log is retired already.' : 'This log isn’t retired.')
    if (retires) {
      const span = { logId: id, retiredAt: now, retiredBy: owner, reason: redactMonitorText(reason) }
      await change.insertInto('monitorRetirement').values(span).execute()
    } else {
      // Only the open span is closed; earlier ones keep when and by whom they were ended.
      await change
        .updateTable('monitorRetirement')
        .set({ reinstatedAt: now, reinstatedBy: owner })
        .where('logId', '=', id)
        .where('reinstatedAt', 'is', null)
        .execute()
    }
  })
}

/** What the owner writes down by hand. */
export async function recordEntry(
  db: Kysely<Schema>,
  entry: z.output<typeof logEntryInput>,
  now: number,
): Promise<void> {
  // Only the future is limited, to five minutes ahead. Observations may be written down long after
  // they were made.
  must(
    entry.observedAt <= now + clockTolerance,
    'The observation time lies in the future. Look at it, and at the clock of this device.',
  )
  must(await hasLog(db, entry.source), 'This log isn’t registered. Register it before its first entry.')
  // writeEntry takes its number from a counter that stays locked until the transaction ends, so it
  // needs one even for a single entry.
  const known = await db.transaction().execute((change) => writeEntry(change, entry, now))
  // Coverage is stored as 1 or 0 and the summary redacted, so the new entry is brought into the
  // same form before the comparison.
  const isSame =
    known?.source === entry.source &&
    known.observedAt === entry.observedAt &&
    known.outcome === entry.outcome &&
    known.coverage === Number(entry.coverage) &&
    known.summary === redactMonitorText(entry.summary)
  // Nothing known means that the entry was just written. A known one passes only if it is the
  // same, which lets a request be sent again.
  must(!known || isSame, otherEntryWithId)
}
