import { sameHashAsSeen, seenHash } from '../../base/as-seen.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { byId } from '../../base/text.ts'

/** Tells the campaign that an import of properties was planned for: the same on every device. */
export function propertyImportFingerprint(table: CampaignTable): string {
  return seenHash(importGround(table))
}

export function isImportGroundAsSeen(table: CampaignTable, fingerprint: string): boolean {
  return sameHashAsSeen(importGround(table), fingerprint)
}

function importGround({ purses, holdings, listings, journal }: CampaignTable): object {
  return {
    purses: purses.map(({ id, name, kind }) => ({ id, name, kind })).toSorted(byId),
    holdings: holdings.toSorted(byId),
    listings: listings.toSorted(byId),
    market: journal.market,
    propertyOperations: journal.propertyOperations,
  }
}
