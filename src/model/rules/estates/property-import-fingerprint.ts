import { seenHash } from '../../base/as-seen.ts'
import { byId } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { readMarket } from '../../records/places/market-state.ts'

/** Tells the campaign that an import of properties was planned for: the same on every device. */
export function propertyImportFingerprint(table: CampaignTable): string {
  return seenHash(importGround(table))
}

/** What the plan is made of: whoever owns something in it is looked up when it is carried out. */
export function importGround({ journal }: CampaignTable): object {
  const { locations } = readMarket(journal.market)
  const { materials, templates } = readPropertyOperations(journal.propertyOperations)
  return { locations, materials, templates }
}

/** What older clients send the hash of. */
export function wholeImportGround({ purses, holdings, listings, journal }: CampaignTable): object {
  return {
    purses: purses.map(({ id, name, kind }) => ({ id, name, kind })).toSorted(byId),
    holdings: holdings.toSorted(byId),
    listings: listings.toSorted(byId),
    market: journal.market,
    propertyOperations: journal.propertyOperations,
  }
}
