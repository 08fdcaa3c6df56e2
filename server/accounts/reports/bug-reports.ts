/*
 * Takes bug reports from members and lets owners and admins work through them. A report is one
 * `bugReport` row with its present state, and each update adds a `bugReportUpdate` row, from which
 * the history is read. Updates carry the revision they are based on, and sending carries a request
 * key, so neither a stale form nor a repeated request does its work twice.
 */
import { randomUUID } from 'node:crypto'
import type { Kysely, Selectable } from 'kysely'
import type {
  BugReportDetails,
  BugReportItem,
  DeviceDetails,
  reportOperations,
} from '#contract/accounts/reports-operations.ts'
import type { ParsedInputOf } from '#contract/operation.ts'
import { refuse } from '#model/base/refusal.ts'
import type { Schema } from '../../database/schema.ts'
import { HttpRefusal } from '../../http-refusal.ts'
import { lockAccount } from '../../rooms/memberships.ts'
import { type Account, assertStaff } from '../read-account.ts'

/**
 * The input of an operation after its schema has parsed it, looked up by the operation's name.
 */
type Input<Name extends keyof typeof reportOperations> = ParsedInputOf<(typeof reportOperations)[Name]>

/** Moderators look after people, not after the program. */
const readersOfAll = ['owner', 'admin'] as const

const day = 24 * 60 * 60_000
const mostADay = 5
const pageLength = 20

/**
 * Gives the id of the new report, or of the one that this request already made.
 */
export async function sendBugReport(
  db: Kysely<Schema>,
  { id: userId }: Account,
  { diagnostics, ...report }: Input<'POST reports'>,
  now = Date.now(),
): Promise<{ id: string }> {
  return db.transaction().execute(async (change) => {
    // Has to come before the reads: two sends at once could otherwise both count four recent
    // reports and both insert a fifth.
    await lockAccount(change, userId)
    const own = change.selectFrom('bugReport').where('userId', '=', userId)
    // Looked up before the limit, so that repeating a request whose answer got lost gives the same
    // id even when five reports are already there.
    const sent = await own.select('id').where('requestKey', '=', report.requestKey).executeTakeFirst()
    if (sent) return sent
    const recent = await own
      .select('id')
      .where('createdAt', '>', now - day)
      .execute()
    // Four recent reports let a fifth in; five refuse the next. One made exactly 24 hours ago no
    // longer counts.
    if (recent.length >= mostADay)
      throw new HttpRefusal(429, 'You have sent five reports within 24 hours. Send this one tomorrow; it stays here.')
    const id = randomUUID()
    await change
      .insertInto('bugReport')
      .values({
        ...report,
        id,
        userId,
        diagnostics: JSON.stringify(diagnostics),
        createdAt: now,
        updatedAt: now,
        revision: 0,
        status: 'new',
        priority: 'normal',
        response: '',
      })
      .execute()
    return { id }
  })
}

export async function listBugReports(
  db: Kysely<Schema>,
  account: Account,
  { scope, status, offset }: Input<'GET reports'>,
): Promise<{ reports: BugReportItem[]; hasMore: boolean }> {
  // Only the scope "all" needs a role, as it is the one that leaves out the filter by account
  // below.
  if (scope === 'all') assertStaff(account, readersOfAll)
  // Asks for one row more than a page: 21 found means 20 shown and `hasMore`. The id settles the
  // order of reports from the same millisecond, so that pages don't overlap on them.
  const found = await db
    .selectFrom('bugReport')
    .select(['id', 'title', 'status', 'priority', 'createdAt as created_at'])
    .$if(scope === 'mine', (reports) => reports.where('userId', '=', account.id))
    .$if(status !== 'all', (reports) => reports.where('status', '=', status as BugReportItem['status']))
    .orderBy('createdAt', 'desc')
    .orderBy('id')
    .limit(pageLength + 1)
    .offset(offset)
    .execute()
  return { reports: found.slice(0, pageLength), hasMore: found.length > pageLength }
}

export async function readBugReport(db: Kysely<Schema>, account: Account, id: string): Promise<BugReportDetails> {
  const report = await db.selectFrom('bugReport').selectAll().where('id', '=', id).executeTakeFirst()
  // `refuseReport` never returns, so `report` is known to exist from here on.
  if (!report || (report.userId !== account.id && !readersOfAll.some((role) => role === account.role))) refuseReport()
  const history = await db
    .selectFrom('bugReportUpdate')
    .select(['createdAt as created_at', 'status', 'priority', 'response'])
    .where('reportId', '=', id)
    .orderBy('revision', 'desc')
    .execute()
  return { ...shown(report), history }
}

/**
 * Leaves out whose report it is and its request key, and turns the diagnostics back from the JSON
 * text that `sendBugReport` stored.
 */
function shown({ userId: _, requestKey: _key, createdAt, updatedAt, ...report }: Selectable<Schema['bugReport']>) {
  const diagnostics = JSON.parse(report.diagnostics) as DeviceDetails
  return { ...report, diagnostics, created_at: createdAt, updated_at: updatedAt }
}

export async function updateBugReport(
  db: Kysely<Schema>,
  account: Account,
  { id, revision, ...update }: Input<'POST reports/update'>,
  now = Date.now(),
): Promise<void> {
  assertStaff(account, readersOfAll)
  await db.transaction().execute(async (change) => {
    // The same values go into the report and its history, so the newest history row matches the
    // report's state.
    const next = { ...update, revision: revision + 1 }
    // Of two updates based on revision 2, the first writes 3; the second then finds no row with 2
    // and changes nothing.
    const updated = await change
      .updateTable('bugReport')
      .set({ ...next, updatedAt: now })
      .where('id', '=', id)
      .where('revision', '=', revision)
      .returning('id')
      .executeTakeFirst()
    // Nothing updated has two causes, and this second read tells them apart: no such report, or
    // another revision.
    if (!updated) {
      if (!(await change.selectFrom('bugReport').select('id').where('id', '=', id).executeTakeFirst())) refuseReport()
      throw new HttpRefusal(409, 'Somebody else has updated this report. Reload it; nothing was saved.')
    }
    await change
      .insertInto('bugReportUpdate')
      .values({ ...next, reportId: id, createdAt: now })
      .execute()
  })
}

/** Whoever asks for somebody else's report hears the same as for one that never was. */
function refuseReport(): never {
  refuse('This report is not in your list. Refresh the reports.')
}
