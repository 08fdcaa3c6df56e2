/*
 * Shows the purchase panel of one listing at a map pin, or a line saying that it is unavailable to
 * this seat.
 */
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { seatStandpoints } from '#model/rules/party/group-members.ts'
import { atGroupLocation } from '#model/rules/party/reach.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { PropertyPurchasePanel } from './property-purchase-panel.tsx'

/** What is for sale at a pin of the map. */
export function MapListingService({ listingId }: { listingId: string }) {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const listing = useLedgerValue(({ listings }) => findById(listings, listingId))
  const purses = useLedgerValue((table) => pursesToChoose(table, seat)) ?? []
  const isReachable = useLedgerValue(
    (table) => listing !== undefined && atGroupLocation(listing, table, seatStandpoints(table, seat)),
  )
  // Others than the DM need it within reach, not sold out and not withdrawn. A quantity of null is
  // unlimited and passes, since only 0 is excluded.
  const isShown = isDm || (isReachable && listing?.quantity !== 0 && listing?.status !== 'withdrawn')
  if (!listing || !isShown) return <p>This listing is unavailable here.</p>
  // The DM may see a listing out of reach, but it is still passed on as not available.
  return <PropertyPurchasePanel key={listingId} listing={listing} purses={purses} available={isReachable === true} />
}
