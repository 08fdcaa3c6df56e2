/*
 * Edits one dock or shipyard, or a new one when `before` is absent. Choices of place and property
 * come from the campaign, while the typed terms live in a draft that starts from the stored
 * facility or from `commercialShipyard`. On submit the draft is checked against the facility
 * schema and sent as a `ship-facility` command, together with the state it was based on, or null
 * for a new one.
 */
import { randomId } from '#contract/cryptography.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { parseOrRefuse } from '#model/base/refusal.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import { type ShipFacility, shipFacilitySchema } from '#model/records/fleet/ship-facility.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { compareNames } from '#model/base/compare-names.ts'
import { locationOptions } from '#shell/location-options.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { PropertyCommandForm } from '../../operations/property-command-form.tsx'
import { startingShipyard } from '../../workshop/property-presets.ts'
import './yard.css'

/** The DM sets the terms of a dock or shipyard, or opens a new one. */
export function ShipFacilityForm({ before }: { before?: ShipFacility | undefined }) {
  const known = useLedgerValue(({ journal, holdings }) => {
    const market = readMarket(journal.market)
    const { vessels } = readFleet(journal.fleet)
    // Ships are holdings of the kind "property" too, so they are sorted out by the vessels' ids;
    // otherwise a shipyard could be put on a ship.
    const isShip = (id: string) => vessels.some(({ propertyId }) => propertyId === id)
    return {
      here: market.currentLocationId,
      places: locationOptions(market),
      properties: holdings
        .filter(({ id, kind }) => kind === 'property' && !isShip(id))
        .toSorted((a, b) => compareNames(a.name, b.name)),
    }
  })
  // A stored facility has a draft under its own id, while new ones share the key "facility/new".
  // That shared draft has to be discarded once it is sent, or the next new facility would begin
  // with the last one's id and terms.
  const edit = useDraft({
    form: `facility/${before?.id ?? 'new'}`,
    subject: 'property operation',
    stored: before,
    blank: () => commercialShipyard(known?.here ?? ''),
  })
  // Comes after `useDraft` because hooks must run in the same order on every render, even while
  // the campaign isn't known. That is also why the blank falls back to an empty location, with
  // which the form can't be submitted.
  if (!known) return null
  const { draft, change } = edit
  // Picking a property makes the facility private and moves it to the property's location, or
  // leaves it where it is if the property has none. The commercial option matches no property and
  // clears just the link, so access and location stay as they were.
  const chooseProperty = (propertyId: string) => {
    const property = known.properties.find(({ id }) => id === propertyId)
    change(
      property
        ? { propertyId, public: false, locationId: property.locationId ?? draft.locationId }
        : { propertyId: null },
    )
  }
  return (
    <div className="work-wide yard-terms">
      <PropertyCommandForm
        title="Review dock / shipyard"
        look="columns"
        submitDisabled={!draft.locationId}
        // The next new one is another.
        edit={before ? edit : { ...edit, settle: edit.discard }}
        command={() => ({
          kind: 'ship-facility',
          before: before ? edit.base : null,
          facility: parseOrRefuse(shipFacilitySchema, draft),
        })}
      >
        <TextField label="Facility name" required maxLength={160} {...edit.field('name')} />
        <SearchSelectField
          label="Facility location"
          {...edit.field('locationId')}
          placeholder="Choose location"
          options={known.places}
        />
        <SearchSelectField
          label="Shipyard property"
          value={draft.propertyId ?? ''}
          options={[{ value: '', label: 'Commercial service · no owned parcel' }, ...known.properties]}
          onChange={chooseProperty}
        />
        <NumberField label="Berth/storage slots" min={1} max={1000} {...edit.field('slots')} />
        <NumberField label="Maximum ship length (ft)" max={1_000_000_000} min={1} {...edit.field('maxLengthFeet')} />
        <TextField label="Accepted ship dimensions / sizes" maxLength={160} {...edit.field('maxDimensions')} />
        <CoinAmountField label="Dock rental per day (cp)" {...edit.field('dockCopper')} />
        <CoinAmountField label="Dry storage per day (cp)" {...edit.field('dryCopper')} />
        <CoinAmountField label="Shipyard storage per day (cp)" {...edit.field('yardCopper')} />
        <div className="work-wide flex flex-wrap gap-x-6">
          <CheckboxRow label="Public facility access" {...edit.tick('public')} />
          <CheckboxRow label="Repairs available" {...edit.tick('repair')} />
          <CheckboxRow label="Upgrades available" {...edit.tick('upgrades')} />
        </div>
      </PropertyCommandForm>
    </div>
  )
}

function commercialShipyard(locationId: string): ShipFacility {
  // The id is drawn as the blank is made, not on submit. `startingShipyard` is spread last, so it
  // supplies the remaining terms and would win over any field above that it also holds.
  return {
    id: randomId(),
    propertyId: null,
    name: 'Commercial shipyard',
    locationId,
    public: true,
    accessPurseIds: [],
    ...startingShipyard,
  }
}
