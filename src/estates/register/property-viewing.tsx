/*
 * Shows a property's pictures, place, facts and notes, with its status where the caller wants it.
 * The picture buttons only set an index, which is fitted to the current images before the large
 * image uses it. Place name and descriptions come from the campaign's market in the ledger and are
 * left out while that can't be read.
 */
import { useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { locationChain, locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { type Listing, listingStatusLabel } from '#model/records/trade/listing.ts'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { PropertyFacts } from '../particulars/property-facts.tsx'
import { PropertyImage, PropertyPicture } from './property-image.tsx'

interface PropertyViewingProps {
  listing: Listing
  /** Not for what is gone: nobody knows how it stands with it. */
  hasStatus: boolean
}

/** What there is to see of a property, and to know. */
export function PropertyViewing({ listing, hasStatus }: PropertyViewingProps) {
  const { notes, quantity, property, locationId } = listing
  // A listing may have no `property` record, and a record may have no images; the defaults let the
  // rest of the view go without further checks.
  const { images = [], address, seller } = property ?? {}
  const [chosen, setChosen] = useState(0)
  // The listing can lose images while one is chosen: with index 2 chosen and one image left, this
  // gives 0. With no images at all the inner minimum is -1, and the outer maximum brings it back
  // to 0.
  const shown = Math.max(0, Math.min(chosen, images.length - 1))
  const market = useLedgerValue(({ journal }) => readMarket(journal.market))
  // Places without a description are dropped, so the disclosure appears only if there is something
  // to read in it.
  const described = market ? locationChain(market, locationId).filter(({ description }) => description) : []
  return (
    <div className="property-look">
      <PropertyImage listing={listing} index={shown} />
      {images.length > 1 && (
        <div className="property-views">
          {images.map((image, index) => (
            <button
              // oxlint-disable-next-line react/no-array-index-key -- a view is its place
              key={index}
              type="button"
              aria-pressed={index === shown}
              onClick={() => setChosen(index)}
            >
              <PropertyPicture src={image} alt="" />
              View {index + 1}
            </button>
          ))}
        </div>
      )}
      <div className="property-about">
        <p>
          <strong>{market && locationLabel(market, locationId)}</strong>
          {address && <span className="hint">{address}</span>}
        </p>
        <div>
          <PropertyFacts profile={property} />
        </div>
        <p className="say text-base whitespace-pre-line">{notes || 'No further description is recorded.'}</p>
        {seller && <p className="small hint">Seller / steward: {seller}</p>}
        {hasStatus && (
          <p className="small">
            <strong>{listingStatusLabel(listing)}</strong> ·{' '}
            {quantity === null ? 'Unlimited quantity' : `${quantity} available`}
          </p>
        )}
        {described.length > 0 && (
          <Disclosure summary="About this location" variant="inline">
            {described.map(({ id, name, description }) => (
              <p key={id} className="say">
                <strong>{name}.</strong> {description}
              </p>
            ))}
          </Disclosure>
        )}
      </div>
    </div>
  )
}
