/*
 * Turns the table's listings into rows for the group's surroundings, leaving the question of place
 * to isAround.
 */
import { formatCopper } from '../../base/money/money-text.ts'
import { listingStatusLabel } from '../../records/trade/listing.ts'
import type { HereRow, Surroundings } from './place-service-row.ts'
import { isAround } from './shops-here.ts'

export function listingsHere(around: Surroundings): HereRow[] {
  return around.table.listings
    .filter(({ locationId, quantity, status }) => {
      // The comparison with 0 is strict, so a listing is dropped at exactly zero and not for a
      // quantity that is merely unset.
      return isAround(around, locationId) && quantity !== 0 && status !== 'withdrawn'
    })
    .map((listing) => ({
      reference: { kind: 'listing', id: listing.id },
      label: listing.name,
      group: 'services',
      kind: 'For sale',
      detail: `${listingStatusLabel(listing)} · ${formatCopper(listing.copper)}`,
      action: 'View',
      dmOnly: false,
    }))
}
