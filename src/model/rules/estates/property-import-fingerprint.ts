import { canonicalJson } from '../../base/canonical-json.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { byId } from '../../base/text.ts'

/** What an import of properties is planned against: the same text on every device. */
export function propertyImportFingerprint({ purses, holdings, listings, journal }: CampaignTable): string {
  return canonicalJson({
    purses: purses.map(({ id, name, kind }) => ({ id, name, kind })).toSorted(byId),
    holdings: holdings.toSorted(byId),
    listings: listings.toSorted(byId),
    market: journal.market,
    propertyOperations: journal.propertyOperations,
  })
}
