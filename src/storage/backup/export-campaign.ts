import { appVersion } from '#contract/app-version.ts'
import { must } from '#model/base/refusal.ts'
import type { Journal } from '#model/records/journal/journal.ts'
import { reportShortener } from '#model/rules/journal/shortened-reports.ts'
import { openCampaignDb, storeNames } from '../db/campaign-db.ts'
import type { DeviceRecords, DeviceStore } from '../db/device-records.ts'
import { withRoomEncounters } from '../db/encounter-records.ts'
import { idbRequest } from '../db/idb.ts'
import { readPlayerLinkRecords } from '../db/player-link-records.ts'
import { withEstateRules } from '../db/mend-estates.ts'
import { readTable } from '../db/read-table.ts'
import { withTexts } from '../db/report-snapshots.ts'
import { normalizeSeatLock } from '../lock/seat-lock.ts'
import { givenCampaignName } from '../device/campaign-registry.ts'
import { assertNotPreviewing } from '../state/preview.ts'
import { withEncounterDrafts } from '../ops/encounter-drafts.ts'
import type { CampaignBackup } from './campaign-backup.ts'
import { collectMapMedia } from '../map-assets/collect-map-media.ts'

/**
 * Browsers hold no text of more than some 530 million characters, and a locked backup takes a third more than a plain one.
 * What could be written but not read again would be no backup.
 */
const mostCharacters = 380_000_000

/** The open campaign as one file, all of it as it was at one moment. */
export async function exportDeviceCampaign(): Promise<CampaignBackup> {
  assertNotPreviewing()
  return exportCampaign(await openCampaignDb(), givenCampaignName())
}

/** The same for a worker, which knows nothing of the campaigns on this device but what it is told. */
export function exportCampaign(db: IDBDatabase, campaignName: string | undefined): Promise<CampaignBackup> {
  return withEstateRules(() => readWholeCampaign(db, campaignName))
}

async function readWholeCampaign(db: IDBDatabase, campaignName: string | undefined): Promise<CampaignBackup> {
  const transaction = db.transaction(storeNames)
  const all = <K extends DeviceStore>(name: K) =>
    idbRequest<DeviceRecords[K][]>(transaction.objectStore(name).getAll(), 'The ledger could not be read.')
  const meta = (id: string) =>
    idbRequest<Record<string, unknown> | undefined>(transaction.objectStore('meta').get(id)).then(
      (found) => found ?? {},
    )
  const [{ table, encounters }, books, articles, catalog, lexicon, gifts, sales, lock, ...kept] = await Promise.all([
    readTable(transaction)
      .then(({ table: read }) => ({ ...read, journal: withReadableReports(read.journal) }))
      .then((read) => withTexts(read, transaction.objectStore('meta'), reportShortener()))
      .then((whole) => withRoomEncounters(whole, transaction.objectStore('meta')))
      .then((whole) => withEncounterDrafts(whole, transaction.objectStore('meta'))),
    all('books'),
    all('articles'),
    all('catalog'),
    all('lexicon'),
    readPlayerLinkRecords(transaction, 'gifts'),
    readPlayerLinkRecords(transaction, 'sales'),
    meta('seatLock'),
    ...['campaignRecovery', 'recoveryDiagnostics', 'shareBase'].map(meta),
  ])
  const [campaignRecovery, recoveryDiagnostics, shareBase] = kept.map(({ value }) => value)
  const { purses, holdings, shops, stock, ledger, realm, listings, loans, sheets, notes, handouts, journal } = table

  let length = 0
  const countIn = (texts: readonly string[]) => {
    length = texts.reduce((sum, text) => sum + text.length, length)
    must(length < mostCharacters, tooLarge)
  }
  countIn([...articles.map(({ text }) => text), ...(journal.reports ?? []).map(({ snapshot }) => snapshot)])
  const media = await collectMapMedia(journal.world?.maps, journal.reports)
  const mapAssets = media.length > 0 ? await (await loadMapAssets()).mapBackupAssets(db, media, countIn) : []

  // Files have their fields in this order.
  return {
    kind: 'velto',
    campaignRecovery,
    recoveryDiagnostics: recoveryDiagnostics as string[] | undefined,
    localEncounters: encounters,
    shareBase,
    version: 2,
    exportedAt: Date.now(),
    books,
    articles,
    purses,
    holdings,
    shops,
    stock,
    ledger,
    catalog,
    lexicon,
    settings: realm,
    seatLock: normalizeSeatLock(lock) ?? undefined,
    appVersion,
    campaignName,
    listings,
    loans,
    sheets,
    notes,
    handouts,
    journal,
    gifts,
    sales,
    ...(mapAssets.length > 0 && { mapAssets }),
  }
}

/** Of an archived session that is lost only the name is left, and no device takes a backup with one. */
function withReadableReports(journal: Journal): Journal {
  const { reports } = journal
  const readable = reports?.filter(({ error }) => error === undefined)
  return readable?.length === reports?.length ? journal : { ...journal, reports: readable }
}

/** Most campaigns have no maps, and the first copy is made while one opens. */
const loadMapAssets = () => import('./map-backup-assets.ts')

const tooLarge =
  'This campaign is too large for one backup file. Remove map pictures or imported books that you no longer need, then try again.'
