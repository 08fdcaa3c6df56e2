import { refuse } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { clearCampaignDb } from '../db/clear-campaign-db.ts'
import { noteRoomCopy } from '../db/room-copy.ts'
import { forgetLentPlayers } from '../device/whose.ts'
import { shareUnchanged } from '../rules/share-unchanged.ts'
import { validateTable } from '#model/checks/validate-table.ts'
import { changeOnce } from './change-once.ts'
import { prepareTable } from './prepare-table.ts'
import { seedStarterCatalog } from './seed-campaign.ts'

/**
 * Puts a whole campaign that came from elsewhere in the place of this device's copy. What belongs to the device alone
 * stays: its receipts, catalog and books.
 */
export async function writeDeviceTable(value: unknown): Promise<CampaignTable> {
  const table = validateTable(value) ?? refuse('That table could not be read.')
  return replaceDeviceTable(() => table)
}

/** The same with a campaign that was checked already, made when nobody else writes. */
export function replaceDeviceTable(make: () => CampaignTable): Promise<CampaignTable> {
  return changeOnce({}, (before, _, transaction) => {
    // Whatever it holds, it never gets the sample campaign on top.
    transaction.objectStore('meta').put({ id: 'seeded' })
    noteRoomCopy(transaction.objectStore('meta'))
    return shareUnchanged(before, make())
  })
}

/** Empties the open campaign with all that this device keeps for it, and begins anew. */
export async function resetDeviceCampaign(): Promise<void> {
  await clearCampaignDb()
  forgetLentPlayers()
  await prepareTable()
  await seedStarterCatalog()
}
