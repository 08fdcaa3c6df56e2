import { useState } from 'react'
import { countOf } from '#model/base/text.ts'
import type { MarketState } from '#model/records/places/market-state.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { NameImport } from './name-import.tsx'
import './places.css'

const PlaceForms = lazyPart(async () => (await import('./place-forms.tsx')).PlaceForms, 'Opening the places…')

/** All places of the campaign, for the DM to name, describe and size. */
export function LocationsManager({ market }: { market: MarketState }) {
  /** The id of the place that is being edited; a new one has its own already. */
  const [inHand, setInHand] = useState<string>()
  return (
    <div className="places-manager">
      <FoldSection
        anchorId="market-locations"
        title="Manage regions, cities, towns and areas"
        hint={`${countOf(market.locations.length, 'location')} · images and descriptions are player facing`}
        actions={<NameImport market={market} disabled={inHand !== undefined} />}
      >
        {market.locations.length > 0 && !market.currentLocationId && (
          <p className="small hint">Players can look up all of these until “Party location” is set above.</p>
        )}
        <PlaceForms market={market} inHand={inHand} onTake={setInHand} />
      </FoldSection>
    </div>
  )
}
