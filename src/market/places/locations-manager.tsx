import { useState } from 'react'
import { countOf } from '#model/base/text.ts'
import type { MarketState } from '#model/records/places/market-state.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { dialogOnPress } from '#ui/dialogs/dialog-on-press.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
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

const NameImportDialog = dialogOnPress(async () => (await import('./name-import-dialog.tsx')).NameImportDialog)

/** Adds many places and shops at once, out of a list of names. */
function NameImport({ market, disabled }: { market: MarketState; disabled: boolean }) {
  /** Undefined until it is first opened; closed, it keeps what was pasted. */
  const [isOpen, setOpen] = useState<boolean>()
  return (
    <>
      <Button variant="secondary" disabled={disabled} onClick={() => setOpen(true)}>
        Import names
      </Button>
      {isOpen !== undefined && (
        <NameImportDialog market={market} open={isOpen} onOpenChange={setOpen} onClose={() => setOpen(undefined)} />
      )}
    </>
  )
}
