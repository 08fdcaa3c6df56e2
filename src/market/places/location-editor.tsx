/*
 * Creates, edits or removes one market location through a form. A draft holds the fields, begun
 * from the stored place or, for a new one, from the kind and parent of the last location in the
 * market. Draft and market together decide which parents fit, whether a region has to be made
 * along with the place, and whether it can be saved. Saving and removing send commands that carry
 * the stored place as `before`; their success handler tells the outcome, settles the draft and
 * then closes. Removal is barred while the party, a shop, a child location or a map refers to the
 * place.
 */
import { askToRemove } from '#ledger/ask-to-remove.ts'
import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { runBatch, tellOutcome } from '#ledger/run.ts'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { ToldOutcome } from '#ledger/use-outcome-text.ts'
import { findById } from '#model/base/index-of-id.ts'
import { fitsInPlace, type MarketLocation, marketLocationKinds } from '#model/records/places/market-location.ts'
import { locationChain } from '#model/records/places/location-chain.ts'
import type { MarketState } from '#model/records/places/market-state.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { LocationImageField } from '#shell/location-image-field.tsx'
import { locationOptions } from '#shell/location-options.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { placeKindLabels } from './place-kind-labels.ts'
import './places.css'

/**
 * Whether the form creates or edits isn't passed in: it follows from whether `market` already has
 * a location with this id.
 */
interface LocationEditorProps {
  /** A new place has its id from the start, so that saving it twice makes one. */
  locationId: string
  market: MarketState
  /** What a new place is called already. */
  newName?: string
  /**
   * Also called after a save if `onSaved` isn't given.
   */
  onClose: () => void
  onSaved?: () => void
  onRemoved: () => void
}

/**
 * Kind and parent have to be there, be it as null for the parent; the rest may be missing, as it
 * is for a new place.
 */
type Fields = Pick<MarketLocation, 'kind' | 'parentId'> & Partial<MarketLocation>

/** All of the place, or saving it here would take away what only other screens know of. */
const fieldsOf = ({ name = '', description = '', ...fields }: Fields) => ({
  ...fields,
  name,
  description,
  /** Names the region that is saved together with a first town. */
  regionName: '',
})

/** Names, places and describes a location, or removes it. */
export function LocationEditor({
  locationId,
  market,
  newName,
  onClose,
  onSaved = onClose,
  onRemoved,
}: LocationEditorProps) {
  // Null for a place that isn't stored yet. The same null goes out as `before`, where it says that
  // there was nothing.
  const stored = findById(market.locations, locationId) ?? null
  // True while the image field is busy; saving, cancelling and removing wait for it.
  const [isPreparing, setPreparing] = useState(false)
  const edit = useDraft({
    form: `place/${stored?.id ?? 'new'}`,
    subject: 'location configuration',
    stored: stored ? fieldsOf(stored) : undefined,
    // One town of a region follows the other.
    blank: () => {
      // If the last location is a town in the region Vale, the form begins as a town in Vale. In
      // an empty market it begins as a region, which needs no parent.
      const { kind, parentId } = market.locations.at(-1) ?? { kind: 'region', parentId: null }
      return fieldsOf({ kind, parentId, name: newName })
    },
    isHolding: isPreparing,
  })
  const { draft, change: set } = edit
  // `regionName` belongs to the form alone, so it is split off before the other fields are saved
  // as the place.
  const { regionName, ...fields } = draft
  const { kind, parentId, name } = fields
  // Keyed by the stored place and the draft: the key stays the same when an unchanged form is sent
  // again and differs after an edit.
  const { commandId } = useCommandId(JSON.stringify([stored, draft]))
  // Drawn once per mount, so that another try at saving names the same region instead of a second
  // one.
  const [regionId] = useState(randomId)
  const { isBusy, error, send, run } = useCommandForm({
    done: 'Location saved.',
    failed: 'The location could not be saved.',
  })

  // Removing the place would leave these pointing at nothing: the party's position, child
  // locations and assigned shops.
  const isInUse = useLedgerValue(
    ({ shops }) =>
      market.currentLocationId === locationId ||
      market.locations.some((other) => other.parentId === locationId) ||
      shops.some((shop) => shop.locationId === locationId),
  )
  // A map counts if it belongs to this place or has an anchor on it. The names are joined into one
  // text, so an empty string means that no map stands in the way of removal.
  const mapNames = useLedgerValue(({ journal }) =>
    readWorld(journal.world)
      .maps.filter(
        (map) => map.locationId === locationId || map.anchors.some((anchor) => anchor.locationId === locationId),
      )
      .map(({ name }) => `“${name}”`)
      .join(', '),
  )
  const isWaiting = isBusy || isPreparing
  const parentLabel = kind === 'area' ? 'City or town' : 'Region'
  // The place itself is left out, so it can't become its own parent.
  const parents = market.locations.filter((other) => other.id !== locationId && fitsInPlace(kind, other.kind))
  // Only a city or town can bring its region along. An area without a fitting parent has to wait
  // until one has been created.
  const needsRegion = parents.length === 0 && (kind === 'city' || kind === 'town')
  // A region needs no parent. Otherwise it takes either a name for the region made along with the
  // place, where spaces alone don't count, or a chosen parent.
  const hasParent = kind === 'region' || (needsRegion ? regionName.trim() !== '' : parentId !== null)
  const canSave = !isWaiting && !edit.isClashing && name.trim() !== '' && hasParent

  // Takes the way to close and gives back the handler for success. The outcome goes to
  // tellOutcome, not into the form, since `close` may take the form away.
  const finish = (close: () => void) => (told: ToldOutcome) => {
    tellOutcome(told, told.text)
    edit.settle()
    close()
  }
  const save = () => {
    // Carries all fields of the draft, also those that this form has no control for, and adds the
    // id, which a new place's draft lacks.
    const place = { ...fields, id: locationId, name: name.trim() }
    const saving = (after: MarketLocation) => ({
      kind: 'market-location' as const,
      locationId: after.id,
      before: stored,
      after,
    })
    if (!needsRegion) return send(() => ({ ...saving(place), id: commandId }), finish(onSaved))
    const region = { id: regionId, kind: 'region', parentId: null, name: regionName.trim(), description: '' } as const
    // The region comes first because the place refers to it by `regionId`. Its `before` is set to
    // null over the one from `saving`, as it is new whatever the place was. For a town Brook in a
    // new region Vale, this creates Vale and then Brook with Vale as its parent, in one batch.
    const both = [{ ...saving(region), before: null }, saving({ ...place, parentId: regionId })]
    return run(() => runBatch(commandId, both), finish(onSaved))
  }
  const remove = async () => {
    // `after: null` makes this a removal, just as `before: null` makes a creation.
    const command = { kind: 'market-location', locationId, before: stored, after: null } as const
    const question = {
      title: `Remove ${stored?.name}?`,
      named: { place: 1 },
      confirmLabel: 'Remove location',
      alwaysAsks: true,
    }
    // Nothing is sent unless the question is confirmed.
    if (await askToRemove(command, question)) await send(() => command, finish(onRemoved), 'Location removed.')
  }

  return (
    <Form
      aria-label={stored ? `Edit ${stored.name}` : 'New location'}
      className="places-form"
      onSend={() => canSave && save()}
    >
      <fieldset disabled={isBusy} className="places-fields">
        <SelectField
          label="Location type"
          options={marketLocationKinds.map((value) => ({ value, label: placeKindLabels[value] }))}
          value={kind}
          onChange={(kind) => {
            // Keeps the place as near to its old surroundings as the new kind allows. An area in
            // the town Brook, itself in the region Vale, that becomes a town no longer fits in
            // Brook but does in Vale, so Vale becomes the parent. If nothing fits, the parent is
            // null, and unless the kind is a region, one has to be chosen or named before saving.
            const around = locationChain(market, parentId).find((place) => fitsInPlace(kind, place.kind))
            set({ kind, parentId: around?.id ?? null })
          }}
        />
        {needsRegion && (
          <TextField
            label="Region"
            hint="There is no region yet. Name the one around this place: both are saved together."
            maxLength={160}
            {...edit.field('regionName')}
          />
        )}
        {kind !== 'region' && !needsRegion && (
          <FormField
            label={parentLabel}
            hint={
              parents.length === 0
                ? 'Create the parent location first.'
                : !parentId && name.trim() && `Say where ${name.trim()} lies, and it can be saved.`
            }
          >
            <SearchSelect
              label="Parent location"
              placeholder={`Choose a ${parentLabel.toLowerCase()}`}
              value={parentId ?? ''}
              options={locationOptions(market).filter(({ value }) => parents.some(({ id }) => id === value))}
              disabled={isBusy}
              onChange={(chosen) => set({ parentId: chosen })}
            />
          </FormField>
        )}
        <TextField label="Location name" maxLength={160} {...edit.field('name')} />
        <div className="col-span-full">
          <LongTextField label="Player description" maxLength={4000} {...edit.field('description')} />
        </div>
        <div className="col-span-full">
          <LocationImageField
            label="Location image"
            {...edit.field('image')}
            onBusyChange={setPreparing}
            disabled={isBusy}
          />
        </div>
      </fieldset>
      <DraftNotice of={edit} />
      <ErrorLine>{error}</ErrorLine>
      <div className="flex flex-wrap gap-2">
        <Button type="submit" variant="secondary" disabled={!canSave}>
          {isBusy ? 'Saving…' : 'Save location'}
        </Button>
        <Button
          variant="ghost"
          disabled={isWaiting}
          onClick={async () => (await edit.reload('Discard unsaved changes?')) && onClose()}
        >
          Cancel
        </Button>
        {stored && (
          <Button
            variant="ghost"
            className="text-alarm ml-auto"
            disabled={isWaiting || isInUse || mapNames !== ''}
            onClick={() => void remove()}
          >
            Remove location
          </Button>
        )}
      </div>
      {stored && isInUse && (
        <p className="small hint">Move assigned shops, child locations and the party before removing this location.</p>
      )}
      {stored && mapNames && (
        <p className="small hint">
          Maps show this location: {mapNames}. Remove it there, with “Edit map & anchors”, before removing it here.
        </p>
      )}
    </Form>
  )
}
