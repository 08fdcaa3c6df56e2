/*
 * Draws the form for a property's particulars without holding any state. The draft comes in
 * through the props, and each edit goes out as a whole new draft; the location travels beside it
 * with a callback of its own. Nothing is trimmed or refused here: that happens when
 * `particularsFromDraft` reads the draft, with the same caps on size, address and seller.
 */
import type { MarketState } from '#model/records/places/market-state.ts'
import {
  type PropertyCondition,
  type PropertyType,
  propertyConditionLabels,
  propertyTypeLabels,
} from '#model/records/property/property-particulars.ts'
import { LocationImageField } from '#shell/location-image-field.tsx'
import { locationOptions } from '#shell/location-options.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { NumberTextField } from '#ui/controls/number-input.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import type { ParticularsDraft } from './particulars-draft.ts'
import './particulars.css'

/**
 * `Object.keys` is typed as plain strings, hence the cast. The options stand in the order of the
 * labels' keys.
 */
const optionsOf = <Value extends string>(labels: Readonly<Record<Value, string>>) =>
  (Object.keys(labels) as Value[]).map((value) => ({ value, label: labels[value] }))

const types = optionsOf<PropertyType>(propertyTypeLabels)
/**
 * The empty value comes first and matches the '' that a draft holds when the record names no
 * condition.
 */
const conditions = optionsOf<PropertyCondition | ''>({ '': 'Not specified', ...propertyConditionLabels })

interface ParticularsFieldsetProps {
  draft: ParticularsDraft
  /**
   * Receives the complete draft, not only the field that changed.
   */
  onChange: (draft: ParticularsDraft) => void
  /** Empty for the whole campaign. */
  locationId: string
  /**
   * The location is no part of the draft, so whoever saves has to store it as well.
   */
  onLocationChange: (locationId: string) => void
  market: MarketState
  disabled: boolean
  /** True while a picture is being prepared. */
  onImageBusy: (isBusy: boolean) => void
}

export function PropertyParticularsFieldset(props: ParticularsFieldsetProps) {
  const { draft, onChange, locationId, onLocationChange, market, disabled, onImageBusy } = props
  // Builds on the draft of the current render, so changes that belong together should go into one
  // call; a second call before the next render would start from the same old draft.
  const change = (changes: Partial<ParticularsDraft>) => onChange({ ...draft, ...changes })
  const { field } = inputsFor(draft, change)
  // Called as a plain function, not used as a component: a component defined in here would be a
  // new one on every render, and its input would be remounted and lose the focus while typing.
  const text = (name: 'size' | 'address' | 'seller' | 'features', maxLength: number, placeholder?: string) => (
    <TextInput {...field(name)} maxLength={maxLength} placeholder={placeholder} />
  )
  return (
    <fieldset disabled={disabled} className="property-profile-fields">
      <legend className="caps">The particulars</legend>
      <div className="is-wide">
        <SearchSelectField
          label="Property location"
          hint="Uses the same regions, settlements and areas as shops."
          value={locationId}
          options={[{ value: '', label: 'Campaignwide' }, ...locationOptions(market)]}
          onChange={onLocationChange}
        />
      </div>
      <SearchSelectField label="Property type" {...field('type')} options={types} />
      <SearchSelectField label="Property condition" {...field('condition')} options={conditions} />
      <NumberTextField label="Rooms" min={0} max={10_000} step={1} {...field('rooms')} />
      <FormField label="Size or grounds">{text('size', 100, 'Three floors · 2 acres')}</FormField>
      <FormField label="Street or landmark">{text('address', 160, 'Beside the western gate')}</FormField>
      <FormField label="Seller or steward">{text('seller', 160)}</FormField>
      <div className="is-wide">
        <FormField label="Property features" hint="Up to 12 features, separated by commas.">
          {text('features', 972, 'Stable, Cellar, Walled garden')}
        </FormField>
      </div>
      <Disclosure
        className="is-wide property-image-editor"
        bodyClassName="property-images"
        summary={`Property images · ${draft.images.filter(Boolean).length} / 3`}
      >
        {[0, 1, 2].map((slot) => (
          <LocationImageField
            key={slot}
            label={`Property image ${slot + 1}`}
            value={draft.images[slot] || undefined}
            disabled={disabled}
            onBusyChange={onImageBusy}
            onChange={(image = '') => {
              // Rebuilds all three places so that each picture keeps its slot. A removed picture
              // arrives as undefined and becomes '': clearing the first of ['a', 'b'] gives ['',
              // 'b', ''].
              const images = [0, 1, 2].map((place) => (place === slot ? image : (draft.images[place] ?? '')))
              // Cuts only the empty places at the end, so ['', 'b', ''] becomes ['', 'b'] and 'b'
              // stays in the second slot. With all three empty, `findLastIndex` gives -1 and the
              // list becomes empty. Gaps in front go when the draft is turned into a record.
              change({ images: images.slice(0, images.findLastIndex(Boolean) + 1) })
            }}
          />
        ))}
      </Disclosure>
    </fieldset>
  )
}
