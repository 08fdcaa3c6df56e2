import type { MapAssetBundle } from '#contract/maps/map-asset.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { GiftRecord } from '#model/records/lists/gift-record.ts'
import type { SaleRecord } from '#model/records/lists/sale-record.ts'
import type { DeviceRecords } from '../db/device-records.ts'
import type { SeatLock } from '../lock/seat-lock.ts'
import type { RecordStore } from '#model/records/record-stores.ts'

type Shared = Omit<CampaignTable, 'realm'>

/** A whole campaign with all that this device keeps for it, as one file. */
export interface CampaignBackup extends Partial<Omit<Shared, RecordStore>>, Pick<Shared, RecordStore> {
  kind: 'velto'
  /** What a shared room left for its recovery. */
  campaignRecovery?: unknown
  /** References that were kept though their record is gone. */
  recoveryDiagnostics?: readonly string[]
  localEncounters?: readonly unknown[]
  /** What a player's device had when it took its copy. */
  shareBase?: unknown
  /** The first version may lack any of the later lists. */
  version: 1 | 2
  exportedAt: number
  books: readonly DeviceRecords['books'][]
  articles: readonly DeviceRecords['articles'][]
  catalog?: readonly DeviceRecords['catalog'][]
  lexicon?: readonly DeviceRecords['lexicon'][]
  settings?: CampaignTable['realm']
  seatLock?: SeatLock
  appVersion?: string
  /** What its owner called the campaign. */
  campaignName?: string
  gifts?: readonly GiftRecord[]
  sales?: readonly SaleRecord[]
  mapAssets?: readonly MapAssetBundle[]
}
