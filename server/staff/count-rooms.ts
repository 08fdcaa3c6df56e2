import { setImmediate } from 'node:timers/promises'
import type { Kysely } from 'kysely'
import type { GameAnalyticsSnapshot } from '#contract/accounts/monitor-snapshot.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { placeOfText } from '#model/rules/journal/deferred-report.ts'
import type { CleaningStep } from '../cleaning.ts'
import type { Schema } from '../database/schema.ts'
import { nextNumber } from '../monitor/journal.ts'
import { reportFault } from '../report-fault.ts'
import type { RoomService } from '../rooms/room-service.ts'
import { readSnapshot } from '../rooms/store/ended-sessions.ts'
import { briefly, TookTooLong } from '../thread-time.ts'
import { add, type MoneyLine, moneyLines, noTotals, type Totals, totalsOf } from './room-totals.ts'

const betweenCounts = 30 * 60_000
const cacheTime = 60_000

/** Weekly evenings of many years have no more lines; all of them are in memory at once. */
const mostLines = 300_000

/** The shared campaigns that are stored, without test rooms. Of one that is closed and nobody keeps, only the code is left. */
export function storedRooms(db: Kysely<Schema>) {
  return db.selectFrom('room').where('room.testSetup', '=', '').where('room.bytes', '>', 0)
}

/**
 * Counts shared campaigns, one at a time: a new one at the next round, and every half hour all that changed since. The
 * totals are of the last round that looked at all.
 */
export function roomCounter(service: RoomService): CleaningStep {
  let nextCount = 0
  let begunAt = 0
  // Rooms that are played change all the time: each has its turn once.
  let last = ''
  return async () => {
    if (!last) begunAt = Date.now()
    const countsAll = begunAt >= nextCount
    const room = await storedRooms(service.db)
      .leftJoin('roomTotals', 'roomTotals.code', 'room.code')
      .select(['room.code', 'room.revision'])
      .where('room.code', '>', last)
      .where((is) =>
        is.or([
          is('roomTotals.revision', 'is', null),
          ...(countsAll ? [is('roomTotals.revision', '!=', is.ref('room.revision'))] : []),
        ]),
      )
      .orderBy('room.code')
      .limit(1)
      .executeTakeFirst()
    last = room?.code ?? ''
    if (room) await countRoom(service, room).catch((error: unknown) => leaveAsCounted(service, room, error))
    else if (countsAll) {
      await nextNumber(service.db, 'roomsCountedAt', begunAt)
      nextCount = Date.now() + betweenCounts
    }
    return room !== undefined
  }
}

/** One that takes too long, or can't be read, keeps its last totals until it changes. */
async function leaveAsCounted(
  { db }: RoomService,
  { code, revision }: { code: string; revision: number },
  error: unknown,
) {
  if (!(error instanceof TookTooLong)) reportFault('Counting a campaign failed', error)
  const insert = db.insertInto('roomTotals').values({ code, revision, totals: JSON.stringify(noTotals) })
  await insert.onConflict((conflict) => conflict.column('code').doUpdateSet({ revision })).execute()
}

async function countRoom({ db, rooms }: RoomService, { code, revision }: { code: string; revision: number }) {
  const room = await rooms.read(code, revision)
  const sessions: MoneyLine[][] = []
  let count = 0
  // Where there are too many, the latest count.
  for (const report of room.table.journal.reports?.toReversed() ?? []) {
    const lines = await readMoney(db, code, report)
    count += lines.length
    if (count > mostLines) break
    sessions.unshift(lines)
    // Each is a whole campaign as text: whoever waits for an answer has a turn in between.
    await setImmediate()
  }
  const row = { revision: room.revision, totals: JSON.stringify(briefly(() => totalsOf(room.table, sessions))) }
  const insert = db.insertInto('roomTotals').values({ code, ...row })
  await insert.onConflict((conflict) => conflict.column('code').doUpdateSet(row)).execute()
}

/** The money of an ended session, which is taken out of its text once and for all. */
async function readMoney(db: Kysely<Schema>, code: string, report: CampaignReport): Promise<MoneyLine[]> {
  const hash = placeOfText(report)
  const known =
    hash !== undefined &&
    (await db
      .selectFrom('sessionMoney')
      .select('lines')
      .where('code', '=', code)
      .where('hash', '=', hash)
      .executeTakeFirst())
  if (known) return JSON.parse(known.lines) as MoneyLine[]
  const snapshot = await readSnapshot(db, code, report)
  const lines = briefly(() => moneyLines(ledgerIn(snapshot)))
  if (hash !== undefined) {
    const insert = db.insertInto('sessionMoney').values({ code, hash, lines: JSON.stringify(lines) })
    await insert.onConflict((conflict) => conflict.doNothing()).execute()
  }
  return lines
}

/** None where a session can't be read. */
function ledgerIn(snapshot: string): LedgerLine[] {
  try {
    const { ledger } = JSON.parse(snapshot) as { ledger?: unknown }
    return Array.isArray(ledger) ? (ledger as LedgerLine[]) : []
  } catch {
    return []
  }
}

/** The same for pages: whoever asks within a minute gets the same answer. */
export function analyticsReader(db: Kysely<Schema>): () => Promise<GameAnalyticsSnapshot> {
  let latest: { until: number; snapshot: Promise<GameAnalyticsSnapshot> } | undefined
  return () => {
    if (latest && Date.now() < latest.until) return latest.snapshot
    const reading = { until: Date.now() + cacheTime, snapshot: readAnalytics(db) }
    reading.snapshot.catch(() => {
      if (latest === reading) latest = undefined
    })
    latest = reading
    return reading.snapshot
  }
}

/** Reads what all shared campaigns came to when they were last counted. */
export async function readAnalytics(db: Kysely<Schema>): Promise<GameAnalyticsSnapshot> {
  const rooms = await storedRooms(db)
    .innerJoin('roomTotals', 'roomTotals.code', 'room.code')
    .select('roomTotals.totals')
    .execute()
  const counted = await db
    .selectFrom('monitorCounter')
    .select('value')
    .where('name', '=', 'roomsCountedAt')
    .executeTakeFirst()
  // A server that has just been set up hasn't counted yet.
  const asOf = counted?.value ?? Date.now()
  const metrics = { ...noTotals }
  for (const { totals } of rooms) add(metrics, JSON.parse(totals) as Totals)
  return { version: 1, scope: 'current-shared-campaigns', asOf, sharedCampaigns: rooms.length, metrics }
}
