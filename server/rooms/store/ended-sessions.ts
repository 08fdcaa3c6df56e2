import { createHash } from 'node:crypto'
import type { Kysely } from 'kysely'
import { deepFreeze } from '#model/base/frozen.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { keptElsewhere, placeOfText } from '#model/rules/journal/deferred-report.ts'
import { extractSession } from '../../campaign-work.ts'
import { mostValues, ValueCount } from '../../value-count.ts'
import type { Schema } from '../../database/schema.ts'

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
    const hash = createHash('sha256').update(bytes).digest('hex')
    snapshots.set(hash, snapshot)
    return keptElsewhere(report, `${hash}.${bytes.length}`, extractSession(snapshot, links))
  })
  if (snapshots.size === 0) return { table, snapshots }
  return { table: deepFreeze({ ...table, journal: { ...table.journal, reports } }), snapshots }
}

const whereabouts = (report: CampaignReport) => placeOfText(report)?.split('.') ?? []

/** How much text the database keeps for a campaign's ended sessions. */
export function snapshotBytes({ journal }: CampaignTable): number {
  return journal.reports?.reduce((sum, report) => sum + Number(whereabouts(report)[1] ?? 0), 0) ?? 0
}

export async function saveSnapshots(db: Kysely<Schema>, code: string, snapshots: Snapshots): Promise<void> {
  for (const [hash, snapshot] of snapshots) {
    const insert = db.insertInto('endedSession').values({ code, hash, snapshot })
    await insert.onConflict((conflict) => conflict.doNothing()).execute()
  }
}

/** The ended sessions of these rooms without their contents, also of rooms that nobody plays any more. */
export async function readSessionNames(
  db: Kysely<Schema>,
  codes: readonly string[],
): Promise<{ code: string; report: CampaignReport }[]> {
  if (codes.length === 0) return []
  const rows = await db
    .selectFrom('campaignRecord')
    .select(['code', 'body'])
    .where('code', 'in', codes)
    .where('store', '=', 'journal.reports.')
    .where('body', '!=', '')
    .execute()
  return rows.map(({ code, body }) => ({ code, report: JSON.parse(body) as CampaignReport }))
}

/** The text of an ended session. */
export async function readSnapshot(db: Kysely<Schema>, code: string, report: CampaignReport): Promise<string> {
  const [hash] = whereabouts(report)
  if (hash === undefined) return report.snapshot
  const { snapshot } = await db
    .selectFrom('endedSession')
    .select('snapshot')
    .where('code', '=', code)
    .where('hash', '=', hash)
    .executeTakeFirstOrThrow()
  return snapshot
}
