import type { MapAssetBundle } from '#contract/maps/map-asset.ts'
import { randomId } from '#contract/cryptography.ts'
import { storeNames, withDatabase } from '../db/campaign-db.ts'
import { encounterRecords, newerEncounters } from '../db/encounter-records.ts'
import { idbRequest } from '../db/idb.ts'
import { replaceRoomCopy } from '../db/room-copy.ts'
import { writeDifference } from '../db/write-table.ts'
import { writeInto, writeTransaction } from '../db/write-transaction.ts'
import { markSafe } from '../device/backup-keys.ts'
import { forgetLentPlayers } from '../device/whose.ts'
import { normalizeSeatLock } from '../lock/seat-lock.ts'
import { catalogRevision } from '../rules/starter-catalog.ts'
import { assertActionContext, captureActionContext } from '../state/action-context.ts'
import { assertOutsideRoom } from '../state/room-link.ts'
import { mapAssetRecords } from '../map-assets/kept-map-assets.ts'
import { tellEncounterDrafts } from '../ops/encounter-drafts.ts'
import { readMapAssets } from './read-map-assets.ts'
import { readBackup, type ReadBackup } from './parse-backup.ts'

/** Puts a backup in the place of the open campaign: all of it, or nothing. */
export async function restoreCampaignBackup(value: unknown): Promise<void> {
  assertOutsideRoom()
  const begun = captureActionContext()
  const write = await backupWriter(value)
  await writeTransaction(storeNames, (transaction) => {
    // A large file takes a while to read: the campaign may be a room by now, or another one may be open.
    assertActionContext(begun)
    assertOutsideRoom()
    return replaceRoomCopy(transaction.objectStore('meta'), () => write(transaction))
  })
  tellEncounterDrafts()
  markSafe(begun.campaignId)
  forgetLentPlayers()
}

/** Fills a database that no campaign has yet. */
export async function restoreIntoDatabase(name: string, value: unknown): Promise<void> {
  const write = await backupWriter(value)
  await withDatabase(name, (db) => writeInto(db, storeNames, write))
}

/** Looks a backup through, and gives what writes it. */
async function backupWriter(value: unknown): Promise<(transaction: IDBTransaction) => Promise<void>> {
  const backup = await readBackup(value)
  const bundles = await readMapAssets(backup)
  return async (transaction) => {
    const meta = transaction.objectStore('meta')
    const encounters = await newerEncounters(meta, backup.file.localEncounters ?? [])
    for (const name of storeNames) transaction.objectStore(name).clear()
    await writeDifference(transaction, {}, backup.table)
    const { file } = backup
    for (const name of ['books', 'articles', 'catalog', 'lexicon'] as const) {
      for (const record of file[name] ?? []) transaction.objectStore(name).put(record)
    }
    // One after the other, so that the window can draw between the parts of large maps.
    for (const record of [...encounterRecords(encounters), ...metaRecords(backup, bundles)])
      await idbRequest(meta.put(record))
  }
}

function metaRecords({ file, gifts, sales, warnings }: ReadBackup, bundles: readonly MapAssetBundle[]) {
  const lock = normalizeSeatLock(file.seatLock)
  return [
    ...bundles.flatMap((bundle) => [...mapAssetRecords(bundle)]),
    { id: 'gifts', gifts },
    { id: 'sales', sales },
    { id: 'recoveryDiagnostics', value: warnings },
    ...(file.campaignRecovery === undefined ? [] : [{ id: 'campaignRecovery', value: file.campaignRecovery }]),
    ...(file.shareBase === undefined ? [] : [{ id: 'shareBase', value: file.shareBase }]),
    ...(lock ? [{ id: 'seatLock', ...lock }] : []),
    // A campaign that was restored never gets the sample content on top.
    { id: 'seeded' },
    { id: 'catalogSeeded' },
    // Without it, the campaign gets the starter goods when it opens: the first version's files have none.
    ...(file.catalog ? [{ id: 'catalogRevision', n: catalogRevision }] : []),
    // Other windows know a campaign that is gone.
    { id: 'revision', stamp: randomId() },
  ]
}
