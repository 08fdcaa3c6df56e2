import { createHash } from 'node:crypto'
import { promisify } from 'node:util'
import { gunzip, gzip } from 'node:zlib'
import { type Insertable, type Kysely, sql } from 'kysely'
import { deepFreeze } from '#model/base/frozen.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { keptElsewhere, placeOfText } from '#model/rules/journal/deferred-report.ts'
import { extractSession } from '../../campaign-work.ts'
import { letOthersWrite } from '../../database/let-others-write.ts'
import { firstThatFit } from '../../database/growth.ts'
import type { Schema } from '../../database/schema.ts'
import { assertShort } from '../../thread-time.ts'
import { mostValues, ValueCount } from '../../value-count.ts'
import { bytesOf } from './record-body.ts'

/*
 * Every ended session is a whole campaign as text, and years of play leave a hundred of them. They stay in the database:
 * the campaign in memory only names them, with the little that it still needs of each.
 */

/** The texts by their hashes. */
type Snapshots = ReadonlyMap<string, string>

/** The campaign without the texts of its ended sessions, and those that it still had. */
export function withoutSnapshots(table: CampaignTable): { table: CampaignTable; snapshots: Snapshots } {
  const snapshots = new Map<string, string>()
  const links = table.journal.quests?.quests.flatMap(({ rewardLinks }) => rewardLinks) ?? []
  const reports = table.journal.reports?.map((report) => {
    const { snapshot } = report
    if (snapshot === '' || placeOfText(report) !== undefined) return report
    const bytes = Buffer.from(snapshot)
    new ValueCount(mostValues).add(bytes)
    const hash = hashOf(bytes)
    snapshots.set(hash, snapshot)
    return keptElsewhere(report, `${hash}.${bytes.length}`, extractSession(snapshot, links))
  })
  if (snapshots.size === 0) return { table, snapshots }
  return { table: deepFreeze({ ...table, journal: { ...table.journal, reports } }), snapshots }
}

const whereabouts = (report: CampaignReport) => placeOfText(report)?.split('.') ?? []

/** Weekly evenings of many years, with what the campaign needs of each, and their texts: nobody can remove one. */
const mostSessions = 1500
const mostNamesBytes = 16_000_000
const mostSnapshotBytes = 5_000_000_000

export const fullOfSessions =
  'This campaign has as many archived sessions as the server keeps. Download a copy of it in My account, and go on in a new campaign; nothing was changed.'

/** Whether a campaign has room for its ended sessions, and for some more of them. */
export function hasRoomForSessions(table: CampaignTable, more = 0): boolean {
  const { reports = [] } = table.journal
  return (
    reports.length + more <= mostSessions &&
    bytesOf(reports) + more * 1_000_000 <= mostNamesBytes &&
    snapshotBytes(table) + more * 10_000_000 <= mostSnapshotBytes
  )
}

/** How much text the database keeps for a campaign's ended sessions. */
export function snapshotBytes({ journal }: CampaignTable): number {
  return journal.reports?.reduce((sum, report) => sum + Number(whereabouts(report)[1] ?? 0), 0) ?? 0
}

const hashOf = (bytes: Buffer) => createHash('sha256').update(bytes).digest('hex')

const [pack, unpack] = [promisify(gzip), promisify(gunzip)]

/** Everybody else may wait for the embedded database meanwhile: a little larger is much faster. */
const packing = { level: 3 }

/** By its hash, what waits to be saved. */
const packedAhead = new Map<string, Buffer>()

/** Packs long texts before they are saved with a room: others can't write while one is changed. */
export async function withPacked<T>(snapshots: readonly string[], save: () => Promise<T>): Promise<T> {
  const hashes: string[] = []
  try {
    for (const snapshot of snapshots) {
      const text = Buffer.from(snapshot)
      const hash = hashOf(text)
      hashes.push(hash)
      packedAhead.set(hash, await pack(text, packing))
    }
    return await save()
  } finally {
    for (const hash of hashes) packedAhead.delete(hash)
  }
}

/** So much is written at a stretch, if no session is longer, and so many: a pause after each small one would take long. */
const bytesAtOnce = 1_000_000
const sessionsAtOnce = 500

export async function saveSnapshots(db: Kysely<Schema>, code: string, snapshots: Snapshots): Promise<void> {
  let some: Insertable<Schema['endedSession']>[] = []
  let bytes = 0
  const write = async () => {
    if (some.length === 0) return
    const insert = db.insertInto('endedSession').values(some)
    await insert.onConflict((conflict) => conflict.doNothing()).execute()
    ;[some, bytes] = [[], 0]
    await letOthersWrite(db)
  }
  for (const [hash, snapshot] of snapshots) {
    const text = Buffer.from(snapshot)
    const packed = packedAhead.get(hash) ?? (await pack(text, packing))
    if (bytes + packed.length > bytesAtOnce || some.length === sessionsAtOnce) await write()
    some.push({ code, hash, snapshot: '', packed, bytes: text.length })
    bytes += packed.length
  }
  await write()
}

/** Packs an ended session of the time when they were kept as they are. */
export async function packEndedSession(db: Kysely<Schema>): Promise<boolean> {
  const found = await db
    .selectFrom('endedSession')
    .select(['code', 'hash', 'snapshot'])
    .where('packed', 'is', null)
    .limit(1)
    .executeTakeFirst()
  if (!found) return false
  const text = Buffer.from(found.snapshot)
  await db
    .updateTable('endedSession')
    .set({ snapshot: '', packed: await pack(text, packing), bytes: text.length })
    .where('code', '=', found.code)
    .where('hash', '=', found.hash)
    .execute()
  return true
}

/** So much of what a campaign needs of its ended sessions is read at once. */
const mostNamesAtOnce = 4_000_000

/** The ended sessions of a room without their contents, also of one that nobody plays any more. */
export async function readSessionNames(db: Kysely<Schema>, code: string): Promise<Omit<CampaignReport, 'snapshot'>[]> {
  const rows = db
    .selectFrom('campaignRecord')
    .where('code', '=', code)
    .where('store', '=', 'journal.reports.')
    .where('body', '!=', '')
  const sizes = await rows.select(['id', sql<number>`octet_length("body")`.as('bytes')]).execute()
  const names: Omit<CampaignReport, 'snapshot'>[] = []
  for (let left = sizes; left.length > 0;) {
    const some = firstThatFit(left, mostNamesAtOnce).slice(0, 1000)
    left = left.slice(some.length)
    const ids = some.map(({ id }) => id)
    for (const { body } of await rows.select('body').where('id', 'in', ids).execute()) {
      const { snapshot: _, ...name } = JSON.parse(body) as CampaignReport
      names.push(name)
    }
  }
  return names
}

/** The text of an ended session is unpacked, read, written and hashed. */
export const timesCopied = 4

/** The text of an ended session. */
export async function readSnapshot(db: Kysely<Schema>, code: string, report: CampaignReport): Promise<string> {
  const [hash, length] = whereabouts(report)
  if (hash === undefined) return report.snapshot
  assertShort(timesCopied * Number(length))
  const { snapshot, packed, bytes } = await db
    .selectFrom('endedSession')
    .select(['snapshot', 'packed', 'bytes'])
    .where('code', '=', code)
    .where('hash', '=', hash)
    .executeTakeFirstOrThrow()
  return packed ? String(await unpack(packed, { maxOutputLength: Math.max(1, bytes) })) : snapshot
}
