import { canonicalHash } from '../../base/canonical-hash.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { byId } from '../../base/text.ts'

/** Tells the campaign that an import of properties was planned for: the same on every device. */
export function propertyImportFingerprint({ purses, holdings, listings, journal }: CampaignTable): string {
  return canonicalHash({
    purses: purses.map(({ id, name, kind }) => ({ id, name, kind })).toSorted(byId),
    holdings: holdings.toSorted(byId),
    listings: listings.toSorted(byId),
    market: journal.market,
    propertyOperations: journal.propertyOperations,
  })
}
