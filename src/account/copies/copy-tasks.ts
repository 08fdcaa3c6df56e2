import type { SentTo } from '#contract/accounts/account-operations.ts'
import type { MapAssetBundle } from '#contract/maps/map-asset.ts'
import { refuse } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { reportShortener, wholeReports } from '#model/rules/journal/shortened-reports.ts'
import { type MapMediaRef, mediaOfMap } from '#model/records/world/map-media.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { jsonBlob, packedJson } from '#platform/json-blob.ts'
import { backupSummary, type BackupSummary } from '#storage/backup/backup-summary.ts'
import { exportCampaign } from '#storage/backup/export-campaign.ts'
import { restoreIntoDatabase } from '#storage/backup/restore-backup.ts'
import { withDatabase } from '#storage/db/campaign-db.ts'
import { missingMedia } from './missing-media.ts'

/** A copy as the account answered it, with the files of maps that were fetched for it. */
export interface FetchedCopy {
  answer: Blob
  /** Each a bundle as JSON. */
  assets: readonly Blob[]
  /** The files that nobody has any more. */
  lost: readonly string[]
}

interface OpenCampaign extends Omit<SentTo<'backup'>, 'payload'> {
  database: string
  /** What its owner called it. */
  campaignName: string | undefined
}

/**
 * What is done with the text of a copy. It has up to hundreds of megabytes, so a worker does it: reading them would hold
 * up the page for seconds.
 */
export const copyTasks = {
  /** The open campaign as the account receives it, and the ids of the files that its maps name. */
  pack: async ({ database, campaignName, ...copy }: OpenCampaign): Promise<{ body: Blob; assets: string[] }> => {
    const whole = await withDatabase(database, (db) => exportCampaign(db, campaignName))
    const { mapAssets = [], ...backup } = whole
    // Private PDFs, and what was read out of them, never leave the device.
    const catalog = backup.catalog?.filter(({ origin }) => origin !== 'pdf')
    const payload = { ...backup, books: [], articles: [], lexicon: [], catalog }
    const body = await packedJson({ ...copy, payload } satisfies SentTo<'backup'>)
    return { body, assets: mapAssets.map(({ manifest }) => manifest.id) }
  },
  /** A campaign of this device as a file, whoever is signed in. */
  exportFile: async ({ database, campaignName }: Pick<OpenCampaign, 'database' | 'campaignName'>): Promise<Blob> =>
    jsonBlob(await withDatabase(database, (db) => exportCampaign(db, campaignName))),
  summarize: async (answer: Blob): Promise<BackupSummary> => backupSummary(await payloadIn(answer)),
  findMissingMedia: async (answer: Blob): Promise<MapMediaRef[]> => missingMedia(await payloadIn(answer)),
  /** The copy as a file that Settings can load. */
  writeFile: async (copy: FetchedCopy): Promise<Blob> => jsonBlob(await wholeCopy(copy)),
  restore: async ({ copy, database }: { copy: FetchedCopy; database: string }): Promise<void> =>
    restoreIntoDatabase(database, await wholeCopy(copy)),
}

export type CopyTasks = typeof copyTasks

type Payload = Pick<CampaignTable, 'journal'> & { mapAssets?: readonly MapAssetBundle[] }

async function payloadIn(answer: Blob): Promise<Payload> {
  try {
    return (JSON.parse(await answer.text()) as { payload: Payload }).payload
  } catch {
    refuse('This copy could not be read. Nothing was changed; try again.')
  }
}

async function wholeCopy({ answer, assets, lost }: FetchedCopy): Promise<Payload> {
  const payload = await payloadIn(answer)
  const mapAssets = [...(payload.mapAssets ?? [])]
  for (const asset of assets) mapAssets.push(JSON.parse(await asset.text()) as MapAssetBundle)
  const whole = lost.length > 0 ? withoutMedia(payload, new Set(lost)) : payload
  return { ...whole, ...(mapAssets.length > 0 && { mapAssets }) }
}

/** A copy that names files which nobody has could never be loaded. The maps keep their small pictures. */
function withoutMedia<Table extends Pick<CampaignTable, 'journal'>>(table: Table, lost: ReadonlySet<string>): Table {
  const { world, reports } = table.journal
  const isLost = ({ id }: MapMediaRef) => lost.has(id)
  const mend = (map: MapRecord): MapRecord => {
    if (!map.tabletop || !mediaOfMap(map).some(isLost)) return map
    const { media, frames, ...rest } = map.tabletop
    const kept = media && !isLost(media) ? { media } : {}
    return { ...map, tabletop: { ...rest, ...kept, frames: frames.filter((frame) => !isLost(frame.media)) } }
  }
  const shortened = reportShortener()
  const mendedReports =
    reports &&
    Array.from(wholeReports(reports), (report) => {
      if (![...lost].some((id) => report.snapshot.includes(id))) return shortened(report)
      const snapshot = JSON.stringify(withoutMedia(JSON.parse(report.snapshot) as Table, lost))
      return shortened({ ...report, snapshot })
    })
  const journal = {
    ...table.journal,
    ...(world && { world: { ...world, maps: world.maps.map(mend) } }),
    ...(mendedReports && { reports: mendedReports }),
  }
  return { ...table, journal }
}
