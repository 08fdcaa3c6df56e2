/*
 * Draws one listing as a card, with buttons to view and compare it and, for the DM, to edit it.
 * The card holds no state of its own: the register says what is compared and hears of each click.
 * It is memoised, so its callbacks must stay the same between renders or every card would be drawn
 * again with the register.
 */
import { memo } from 'react'
import { clsx } from 'clsx'
import { propertyTypeLabels } from '#model/records/property/property-particulars.ts'
import { type Listing, listingStatusLabel } from '#model/records/trade/listing.ts'
import { MapRecordStrip } from '#shell/maps/map-record-strip.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { PropertyFacts } from '../particulars/property-facts.tsx'
import { PropertyImage } from './property-image.tsx'
import './property-card.css'

interface PropertyCardProps {
  listing: Listing
  location: string
  isCompared: boolean
  /** As many are compared as fit beside each other. */
  isComparisonFull: boolean
  /**
   * Hands over the whole listing, so the register can go on showing it after it is gone from the
   * ledger.
   */
  onView: (listing: Listing) => void
  /**
   * The id is enough here, as the register looks up the compared listings anew.
   */
  onCompare: (listingId: string) => void
  /** For the DM. */
  onEdit: ((listing: Listing) => void) | undefined
}

/** A property in the register: what it looks like, what it costs and where it stands. */
export const PropertyCard = memo(function PropertyCard(props: PropertyCardProps) {
  // A full comparison disables the button only on cards outside it. With three compared, each of
  // those three can still be taken out.
  const { listing, location, isCompared, isComparisonFull, onView, onCompare, onEdit } = props
  // The particulars may be missing: the card then counts as unpictured and its type is labelled as
  // 'other'. An empty list of images counts as unpictured too.
  const { id, name, copper, notes, property } = listing
  // The style goes by this label, so any label but 'For sale' is shown as off.
  const status = listingStatusLabel(listing)
  return (
    <article className={clsx('property-card', !property?.images?.[0] && 'is-unpictured')} aria-label={name}>
      <div className="property-card-picture">
        <PropertyImage listing={listing} />
        <span className={clsx('property-status', status !== 'For sale' && 'is-off')}>{status}</span>
      </div>
      <div className="property-card-head">
        <p className="small hint">{propertyTypeLabels[property?.type ?? 'other']}</p>
        <h3 className="name">{name}</h3>
        <p className="small hint">{location}</p>
        <p className="property-asking">
          <Worth copper={copper} />
          <span>Asking price · each</span>
        </p>
      </div>
      <div className="property-card-facts">
        <PropertyFacts profile={property} />
        {notes && <p className="say property-excerpt">{notes}</p>}
      </div>
      <MapRecordStrip reference={{ kind: 'listing', id }} />
      <div className={clsx('property-card-acts', onEdit && 'property-card-acts--dm')}>
        <Button variant="secondary" className="property-view" aria-haspopup="dialog" onClick={() => onView(listing)}>
          <span className="one-line">View {name}</span>
        </Button>
        <button
          type="button"
          className="chip"
          aria-label={`Compare ${name}`}
          aria-pressed={isCompared}
          disabled={isComparisonFull && !isCompared}
          onClick={() => onCompare(id)}
        >
          Compare
        </button>
        {onEdit && (
          <button type="button" className="chip" aria-haspopup="dialog" onClick={() => onEdit(listing)}>
            <span>
              Edit <span className="read-aloud">{name}</span> listing
            </span>
          </button>
        )}
      </div>
    </article>
  )
})
