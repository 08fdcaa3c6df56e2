/*
 * Renders one offer as a folding section whose title and hint sum it up and whose body edits it.
 * Each edit leaves through onChange as a partial change, and the offer passed in isn't altered, so
 * the caller has to apply the change and pass the new offer back. Plain fields are tied to the
 * offer by inputsFor, while the parts that depend on the kind get the offer and the same onChange.
 * Components lie one level deeper: ComponentFields reports a change to one of them, and
 * OfferEditor turns that into a whole new list.
 */
import { clsx } from 'clsx'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { ServiceProviderKind } from '#model/records/places/service-kinds.ts'
import type { ServiceComponent, ServiceOffer } from '#model/records/places/service-offer.ts'
import { settlementForSpellLevel } from '#model/rules/services/provider-settlement.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { CopperField } from './fields.tsx'
import { InnTierTable, KindFields, WorkshopOfferFields } from './offer-fields.tsx'
import { roomsPrice } from './rooms-price.ts'

/**
 * Zero is read as a price that nobody has set, not as free of charge. The same function serves the
 * title and the hint of the price field.
 */
const unpriced = (copper: number) => (copper === 0 ? 'unpriced' : formatCopper(copper))

/**
 * Sums up an offer in one line. A draft that needs DM review, with no spell level, no components
 * and a village as its settlement, reads "Draft · DM review".
 */
function flagsOf({ spellLevel, approved, review, components = [] }: ServiceOffer): string {
  const needed = settlementForSpellLevel(spellLevel)
  // The spell level is compared with undefined because a cantrip has level 0, which a plain truth
  // test would drop. Conditions that don't hold leave false in the list, and the filter removes it
  // before joining. A village goes unmentioned; another settlement is named.
  return [
    spellLevel !== undefined && (spellLevel === 0 ? 'Cantrip' : `Level ${spellLevel}`),
    !approved && 'Draft',
    review === 'dm' ? 'DM review' : 'automatic',
    ...components.map(({ label, minCopper }) => `${label.toLowerCase()} ${formatCopper(minCopper)}+`),
    needed !== 'village' && `needs a ${needed}`,
  ]
    .filter(Boolean)
    .join(' · ')
}

/**
 * The Record type demands a label for each way of supply, so a new one in ServiceComponent won't
 * compile until it is described here.
 */
const supplyLabels: Readonly<Record<ServiceComponent['supply'], string>> = {
  either: 'Either: party brings one, or the provider adds its cost',
  party: 'Party must bring one',
  provider: 'Provider always supplies (cost added)',
}

interface OfferEditorProps {
  kind: ServiceProviderKind
  offer: ServiceOffer
  /**
   * Takes just the top-level fields that change. A nested value such as `components` has to come
   * whole.
   */
  onChange: (changes: Partial<ServiceOffer>) => void
  onRemove: () => void
}

/** One offer: what it is at a glance, and all that can be said of it. */
export function OfferEditor({ kind, offer, onChange, onRemove }: OfferEditorProps) {
  const { name, tiers, approved, priceCopper, components = [], review, time, output } = offer
  // An inn is priced by its tiers, so the title and the form both show those in place of the
  // single price. The title falls back to priceCopper while an inn has no tiers.
  const isInn = kind === 'inn'
  // Both helpers take the name of a property: `field` gives the props of a control that holds a
  // value, `tick` those of a checkbox.
  const { field, tick } = inputsFor(offer, onChange)
  // The workshop fields stand behind three tests, because WorkshopOfferFields accepts only a time
  // in downtime days and an output that is a holding. A changed component is found by object
  // identity, and the others go into the new list as they are.
  return (
    <FoldSection
      title={
        <span className={clsx('service-offer-title', !approved && 'is-draft')}>
          <span>{name}</span>
          <span className="figure">{isInn && tiers?.length ? roomsPrice(tiers) : unpriced(priceCopper)}</span>
        </span>
      }
      hint={flagsOf(offer)}
    >
      <div className="service-fields">
        <div className="service-wide">
          <CheckboxRow label={`Approved: players can order ${name}`} {...tick('approved')} />
        </div>
        <TextField label="Name players see" maxLength={160} {...field('name')} />
        {isInn ? (
          <InnTierTable offer={offer} onChange={onChange} />
        ) : (
          <CopperField
            label={kind === 'trainer' ? 'Rate per training day (copper)' : 'Price (copper)'}
            {...field('priceCopper')}
            max={Number.MAX_SAFE_INTEGER}
            hint={unpriced}
          />
        )}
        <div className="service-wide">
          <LongTextField label="Description" rows={2} maxLength={1500} {...field('description')} />
        </div>
        <KindFields kind={kind} offer={offer} onChange={onChange} />
        {kind === 'workshop' && time.kind === 'downtime-days' && output.kind === 'holding' && (
          <WorkshopOfferFields offer={offer} time={time} output={output} onChange={onChange} />
        )}
        <div className="field">
          <span className="label">Review</span>
          <SegmentedControl
            label={`Review: ${name}`}
            {...field('review')}
            options={{ auto: 'Automatic', dm: 'DM review' }}
          />
          <span className="help">
            {review === 'dm'
              ? 'The request waits in your Review Inbox and is charged only when you approve.'
              : 'Paid and recorded when the player orders.'}
          </span>
        </div>
        {components.map((component) => (
          <ComponentFields
            key={component.key}
            component={component}
            onChange={(changes) =>
              onChange({
                components: components.map((each) => (each === component ? { ...each, ...changes } : each)),
              })
            }
          />
        ))}
        <Button variant="remove" className="justify-self-start" onClick={onRemove}>
          Remove {name}
        </Button>
      </div>
    </FoldSection>
  )
}

interface ComponentFieldsProps {
  component: ServiceComponent
  /**
   * The parent finds the component by identity and lays these changes over it, so fields that
   * aren't named keep their values.
   */
  onChange: (changes: Partial<ServiceComponent>) => void
}

/** A material that an offer needs. */
function ComponentFields({ component, onChange }: ComponentFieldsProps) {
  const { label, supply } = component
  // Bound to the component and not to the offer: `label` and `supplyCopper` below are the
  // component's own, and changes go to the narrower onChange.
  const { field, tick } = inputsFor(component, onChange)
  // The provider's price is asked for unless the party has to bring the item. Hiding the field
  // doesn't clear supplyCopper, so an earlier figure is there again when the choice is switched
  // back.
  return (
    <fieldset className="service-group">
      <legend>Component · {label}</legend>
      <TextField label="Item" maxLength={160} {...field('label')} />
      <CopperField label="Minimum value (copper)" {...field('minCopper')} />
      <CheckboxRow label="Consumed when the service is paid" {...tick('consumed')} />
      <SelectField label="Who supplies it" options={supplyLabels} {...field('supply')} />
      {supply !== 'party' && <CopperField label="Provider's price (copper)" {...field('supplyCopper')} />}
    </fieldset>
  )
}
