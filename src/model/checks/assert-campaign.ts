import { parseOrRefuse } from '../base/refusal.ts'
import { remembered } from '../base/remembered.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { listingSchema } from '../records/trade/listing.ts'
import { checkBackupRecords } from './check-backup-records.ts'
import { validatePropertyOperations } from './estates/validate-property-operations.ts'
import { validateFleet } from './fleet/validate-fleet.ts'
import { validateBlacksmith } from './validate-blacksmith.ts'
import { validateDowntimeActivities } from './validate-downtime-activities.ts'
import { validateServices } from './validate-services.ts'
import { validateTradeEconomy } from './validate-trade-economy.ts'
import { assertPropertyLocations, assertShopLocations } from './world/assert-locations.ts'
import { validateWorld } from './world/validate-world.ts'

interface CheckOptions {
  /** The table is a projection that may lack records: references to other records are not followed. */
  relaxed?: boolean
  /** The table this one came from: what both share needs no second look. */
  before?: CampaignTable
  /** The party's groups are judged later, at the end of a batch. */
  groupsLater?: boolean
}

export type CampaignCheck = (table: CampaignTable, options: CheckOptions) => void

/** The whole campaign's rules, in their fixed order: the first that is broken refuses the command with its sentence. */
const checks: readonly CampaignCheck[] = [
  (table, { before }) => checkBackupRecords(table, before),
  assertShopLocations,
  assertListings,
  assertPropertyLocations,
  validatePropertyOperations,
  validateWorld,
  validateFleet,
  validateBlacksmith,
  validateServices,
  validateDowntimeActivities,
  validateTradeEconomy,
]

const assertListing = remembered((listing: object) => void parseOrRefuse(listingSchema, listing))

function assertListings({ listings }: CampaignTable): void {
  for (const listing of listings) assertListing(listing)
}

export function assertCampaign(table: CampaignTable, options: CheckOptions = {}): void {
  for (const check of checks) check(table, options)
}
