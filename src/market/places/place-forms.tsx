/*
 * Shows the picker and create button for places, the editor for the one in hand, and the
 * settlement forms that apply everywhere. The parent owns `inHand`: picking or creating a place
 * only calls `onTake`, and the new prop then mounts the editor. A new place is just a random id
 * that no stored location has yet, so the editor opens for it while the size form stays away. The
 * size form reports unsaved input upwards, and closing asks about it first.
 */
import { useEffect, useRef, useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { MarketState } from '#model/records/places/market-state.ts'
import { settlementLadder } from '#model/rules/settlements/settlement-ladders.ts'
import { isSettlementKind } from '#model/rules/settlements/settlement-profile.ts'
import { confirmDiscard } from '#platform/dialogs.ts'
import { locationOptions } from '#shell/location-options.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { LocationEditor } from './location-editor.tsx'
import { SettlementLadderForm } from './settlement-ladder-form.tsx'
import { SettlementLimitsForm } from './settlement-limits-form.tsx'
import { SettlementSizeForm } from './settlement-size-form.tsx'

interface PlaceFormsProps {
  market: MarketState
  /** The id of the place that is being edited or created. */
  inHand: string | undefined
  onTake: (locationId: string | undefined) => void
}

/** The place in hand, and below it what holds for all cities and towns. */
export function PlaceForms({ market, inHand, onTake }: PlaceFormsProps) {
  const forms = useRef<HTMLDivElement>(null)
  const [isSizeDirty, setSizeDirty] = useState(false)
  // Part of the limits form's key below, so that another ladder remounts that form with a draft
  // for its tiers.
  const ladder = useLedgerValue(({ journal }) => settlementLadder(journal.settlements ?? {}).ladder)
  const isEditing = inHand !== undefined
  const location = isEditing ? findById(market.locations, inHand) : undefined

  // The size form doesn't report clean when it unmounts, so the flag is reset here. Otherwise the
  // next place could be asked about input that is long gone.
  const close = () => {
    setSizeDirty(false)
    onTake(undefined)
  }
  // Only closing by hand asks; after a removal `close` runs directly.
  const askAndClose = async () => {
    if (!isSizeDirty || (await confirmDiscard(['settlement size']))) close()
  }

  // What had the focus is disabled or gone by now: whoever uses the keyboard would begin at the top again.
  useEffect(() => {
    const focused = document.activeElement
    // An enabled element keeps its focus; only a lost or disabled one is replaced.
    if (focused !== document.body && !focused?.matches(':disabled')) return
    forms.current?.querySelector<HTMLElement>(isEditing ? 'form select' : 'input')?.focus()
  }, [isEditing])

  return (
    <div ref={forms}>
      <div className="places-fields pb-4">
        <SearchSelectField
          label="Edit location"
          placeholder="Choose a location"
          value={location?.id ?? ''}
          options={locationOptions(market)}
          disabled={isEditing}
          onChange={onTake}
        />
        <Button
          variant="secondary"
          className="justify-self-start"
          disabled={isEditing}
          onClick={() => onTake(randomId())}
        >
          Create location
        </Button>
      </div>
      {isEditing && (
        <LocationEditor
          key={inHand}
          locationId={inHand}
          market={market}
          onClose={() => void askAndClose()}
          onRemoved={close}
        />
      )}
      {location && isSettlementKind(location) && (
        <SettlementSizeForm key={`size ${location.id}`} location={location} onDirty={setSizeDirty} />
      )}
      <Disclosure summary="Settlement sizes">
        <SettlementLadderForm />
      </Disclosure>
      <Disclosure summary="What a town's shops will buy and stock">
        <SettlementLimitsForm key={`limits ${ladder}`} />
      </Disclosure>
    </div>
  )
}
