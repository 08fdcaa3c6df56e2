import type { CampaignTable } from '#model/records/campaign-table.ts'
import { previewProjection } from '#model/view/preview-projection.ts'
import { readCampaign } from '../db/change-table.ts'
import type { DeviceRecords } from '../db/device-records.ts'
import { getPreviewSeat } from '../device/seat.ts'
import type { CatalogItem } from '../rules/catalog-item.ts'
import { starterCatalogItems } from '../rules/starter-catalog.ts'
import { listCatalog, listLexicon } from './catalog.ts'
import { tableForSeat } from './table-for-seat.ts'

/** The open campaign as this device has it; while the DM previews as a player, what that player would see of it. */
export async function readDeviceTable(): Promise<CampaignTable> {
  const table = await readCampaign()
  const preview = getPreviewSeat()
  return preview ? previewProjection(table, preview) : table
}

export interface DeviceSnapshot {
  table: CampaignTable
  /** This device's own goods and names, by name. */
  catalog: readonly CatalogItem[]
  lexicon: readonly DeviceRecords['lexicon'][]
}

/** All that screens show of the open campaign, as far as whoever sits here may know it. */
export async function readDeviceSnapshot(): Promise<DeviceSnapshot> {
  const [whole, catalog, lexicon] = await Promise.all([readCampaign(), listCatalog(), listLexicon()])
  const table = tableForSeat(whole)
  if (!getPreviewSeat()) return { table, catalog, lexicon }
  // The DM's own goods and names would tell a player what is to come.
  return { table, catalog: starterCatalogItems().toSorted((a, b) => a.name.localeCompare(b.name)), lexicon: [] }
}
