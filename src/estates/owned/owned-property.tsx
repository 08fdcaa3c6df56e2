/*
 * Draws one owned property with its picture, facts, owner and operations. Besides the holding
 * itself it reads the vessel, place and owner from the ledger, so the entry follows changes there.
 * A vessel bound to the property brings in the ship's sections, and its state takes the place of
 * the location line. The papers are prepared here by a hook and handed on to the operations.
 */
import { removedPurse } from '#model/records/characters/purse.ts'
import { clsx } from 'clsx'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { propertyAnchorId } from '#shell/links/anchors.ts'
import { MapRecordStrip } from '#shell/maps/map-record-strip.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { PropertyOperations } from '../operations/property-operations.tsx'
import { PropertyFacts } from '../particulars/property-facts.tsx'
import { PropertyImage } from '../register/property-image.tsx'
import { ShipInSection } from '../ships/ship-in-section.tsx'
import { ShipState } from '../ships/ship-management.tsx'
import { PropertyDetailsEditor } from './property-details-editor.tsx'
import { usePropertyPapers } from './use-property-papers.tsx'

interface OwnedPropertyProps {
  holding: Holding
  /** A map shows where it is already. */
  isOnMap: boolean
}

/** A house with its deed, what it is like, and all that goes on there. */
export function OwnedProperty({ holding, isOnMap }: OwnedPropertyProps) {
  const { id, purseId, name, locationId, property, image } = holding
  // These decide who gets the details editor: the DM at any property, others where the holding's
  // purse is among their own. A player with the purse "ben" gets none for a house held by "fund".
  const { role, purseIds } = useSeat()
  // The same id is given to `useAddressed` and to the article; if they differed, an address would
  // name an element that isn't there.
  const anchorId = propertyAnchorId(id)
  useAddressed(anchorId)
  // Undefined for whatever isn't a ship, which leaves both ship sections out.
  const vessel = useLedgerValue(({ journal }) => readFleet(journal.fleet).vessels.find((one) => one.propertyId === id))
  const place = useLedgerValue(({ journal }) => locationLabel(readMarket(journal.market), locationId))
  const owner = useLedgerValue(({ purses }) => findById(purses, purseId)?.name) ?? removedPurse
  const papers = usePropertyPapers(holding, owner)
  // What the DM added by hand has one picture, and no particulars yet.
  const pictured: Pick<Holding, 'name' | 'property'> =
    property?.images?.length || !image ? holding : { name, property: { type: 'other', images: [image] } }
  // An empty list of images counts as none. A holding with just `image` set is wrapped above into
  // a profile with that one picture and so is pictured; one with neither gets the plain look.
  const isPictured = Boolean(pictured.property?.images?.length)
  return (
    <article
      id={anchorId}
      tabIndex={-1}
      className={clsx('journal-entry owned-property', !isPictured && 'is-plain')}
      aria-label={name}
    >
      {vessel && <ShipInSection holding={holding} vessel={vessel} />}
      {isPictured && (
        <div className="owned-art">
          <PropertyImage listing={pictured} />
        </div>
      )}
      <div className="owned-about">
        <h3 className="heading">{name}</h3>
        {vessel && <ShipState holding={holding} vessel={vessel} />}
        {!vessel && <p className="font-semibold">{place}</p>}
        <PropertyFacts profile={property} />
        {!isOnMap && <MapRecordStrip reference={{ kind: 'property', id }} />}
      </div>
      <div className="owned-papers">
        {(role === 'dm' || purseIds.includes(purseId)) && <PropertyDetailsEditor holding={holding} />}
        <p className="small hint">Owner: {owner}</p>
      </div>
      <PropertyOperations holding={holding} papers={papers} />
    </article>
  )
}
