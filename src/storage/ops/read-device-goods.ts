import { compareNames } from '#model/base/compare-names.ts'
import type { DeviceRecords } from '../db/device-records.ts'
import { getPreviewSeat } from '../device/seat.ts'
import type { CatalogItem } from '../rules/catalog-item.ts'
import { starterCatalogItems } from '../rules/starter-catalog.ts'
import { listCatalog, listLexicon } from './catalog.ts'
import { seedStarterCatalog } from './seed-campaign.ts'

/** This device's own goods and names, by name. */
export interface DeviceGoods {
  catalog: readonly CatalogItem[]
  lexicon: readonly DeviceRecords['lexicon'][]
}

export async function readDeviceGoods(): Promise<DeviceGoods> {
  // The DM's own goods and names would tell a player what is to come.
  if (getPreviewSeat())
    return { catalog: starterCatalogItems().toSorted((a, b) => compareNames(a.name, b.name)), lexicon: [] }
  // On a new device, a screen may ask for them before they are there.
  await seedStarterCatalog().catch(() => {})
  const [catalog, lexicon] = await Promise.all([listCatalog(), listLexicon()])
  return { catalog, lexicon }
}
