import { clsx } from 'clsx'
import { maxCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { lessonCategories, type ServiceProviderKind } from '#model/records/places/service-kinds.ts'
import { lessonCategoryLabels } from '#model/rules/services/service-labels.ts'
import type { InnTier, ServiceComponent, ServiceOffer } from '#model/records/places/service-offer.ts'
import { settlementForSpellLevel } from '#model/rules/services/provider-settlement.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { CopperField, TextField, WholeField } from './fields.tsx'
import { roomsPrice } from './rooms-price.ts'

const unpriced = (copper: number) => (copper === 0 ? 'unpriced' : formatCopper(copper))

function flagsOf({ spellLevel, approved, review, components = [] }: ServiceOffer): string {
  const needed = settlementForSpellLevel(spellLevel)
  return [
    spellLevel !== undefined && `Level ${spellLevel}`,
    !approved && 'Draft',
    review === 'dm' ? 'DM review' : 'automatic',
    ...components.map(({ label, minCopper }) => `${label.toLowerCase()} ${formatCopper(minCopper)}+`),
    needed !== 'village' && `needs a ${needed}`,
  ]
    .filter(Boolean)
    .join(' · ')
}

const supplyLabels: Readonly<Record<ServiceComponent['supply'], string>> = {
  either: 'Either: party brings one, or the provider adds its cost',
  party: 'Party must bring one',
  provider: 'Provider always supplies (cost added)',
}

export interface OfferEditorProps {
  kind: ServiceProviderKind
  offer: ServiceOffer
  onChange: (changes: Partial<ServiceOffer>) => void
  onRemove: () => void
}

/** One offer: what it is at a glance, and all that can be said of it. */
export function OfferEditor({ kind, offer, onChange, onRemove }: OfferEditorProps) {
  const { name, tiers, approved, priceCopper, description, components = [], review, time, output } = offer
  const isInn = kind === 'inn'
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
          <CheckboxRow
            label={`Approved: players can order ${name}`}
            checked={approved}
            onChange={(isApproved) => onChange({ approved: isApproved })}
          />
        </div>
        <TextField
          label="Name players see"
          maxLength={160}
          value={name}
          onChange={(value) => onChange({ name: value })}
        />
        {isInn ? (
          <InnTierTable offer={offer} onChange={onChange} />
        ) : (
          <CopperField
            label={kind === 'trainer' ? 'Rate per training day (copper)' : 'Price (copper)'}
            value={priceCopper}
            max={Number.MAX_SAFE_INTEGER}
            hint={unpriced}
            onChange={(copper) => onChange({ priceCopper: copper })}
          />
        )}
        <div className="service-wide">
          <FormField label="Description">
            <TextArea
              rows={2}
              maxLength={1500}
              value={description}
              onChange={({ currentTarget }) => onChange({ description: currentTarget.value })}
            />
          </FormField>
        </div>
        <KindFields kind={kind} offer={offer} onChange={onChange} />
        {kind === 'workshop' && time.kind === 'downtime-days' && output.kind === 'holding' && (
          <WorkshopOfferFields offer={offer} time={time} output={output} onChange={onChange} />
        )}
        <div className="field">
          <span className="label">Review</span>
          <SegmentedControl
            label={`Review: ${name}`}
            value={review}
            onChange={(value) => onChange({ review: value })}
            options={[
              { value: 'auto', label: 'Automatic' },
              { value: 'dm', label: 'DM review' },
            ]}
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
        <Button variant="danger" className="justify-self-start" onClick={onRemove}>
          Remove {name}
        </Button>
      </div>
    </FoldSection>
  )
}

type FieldsProps = Pick<OfferEditorProps, 'kind' | 'offer' | 'onChange'>

/** What only some kinds of service have. */
function KindFields({ kind, offer, onChange }: FieldsProps) {
  const { time, feedCopper = 0, category = 'profession', maxDays = 250, spellLevel, target } = offer
  if (kind === 'inn') return null
  if (kind === 'stable') {
    if (time.kind !== 'per-night')
      return (
        <p className="small hint service-wide">
          The price is per mile per passenger. Each route below becomes a reply; a booking is a party journey request
          and the fare is charged once when you approve departure.
        </p>
      )
    return (
      <>
        <CopperField
          label="Feed per animal per day (copper)"
          value={feedCopper}
          hint={(copper) => `${formatCopper(copper)} · optional for the customer`}
          onChange={(copper) => onChange({ feedCopper: copper })}
        />
        <NightsField offer={offer} onChange={onChange} />
      </>
    )
  }
  if (kind === 'trainer') {
    return (
      <>
        <FormField label="Category (existing training categories)">
          <Select
            value={category}
            onChange={({ currentTarget }) =>
              onChange({ category: lessonCategories.find((each) => each === currentTarget.value) })
            }
          >
            {lessonCategories.map((each) => (
              <option key={each} value={each}>
                {lessonCategoryLabels[each]}
              </option>
            ))}
          </Select>
        </FormField>
        <WholeField
          label="Most days per agreement"
          value={maxDays}
          min={1}
          max={250}
          onChange={(days) => onChange({ maxDays: days })}
        />
        <p className="small hint service-wide">
          A training day is your Hours per training day setting. Each session's fee is hours × rate ÷ that, rounded up
          to whole copper, charged once when you approve the session. Booking moves no money; every session is still
          reviewed.
        </p>
      </>
    )
  }
  return (
    <>
      <FormField label="Spell level">
        <Select
          value={spellLevel ?? ''}
          onChange={({ currentTarget: { value } }) =>
            onChange({ spellLevel: value === '' ? undefined : Number(value) })
          }
        >
          <option value="">None</option>
          {Array.from({ length: 10 }, (_, level) => (
            <option key={level} value={level}>
              {level === 0 ? 'Cantrip' : `Level ${level}`} (needs a {settlementForSpellLevel(level)})
            </option>
          ))}
        </Select>
      </FormField>
      {target && (
        <FormField
          label="Target"
          hint={`DM review: you write what the ${kind === 'sage' ? 'sage' : 'priest'} says when you approve.`}
        >
          <Select disabled>
            <option>A carried item of the payer</option>
          </Select>
        </FormField>
      )}
      {kind === 'temple' && (
        <WholeField
          label="Casting time noted on the receipt (minutes)"
          value={(time.kind === 'instant' && time.castingMinutes) || 0}
          max={14_400}
          hint="The campaign clock never advances on its own."
          onChange={(minutes) =>
            onChange({ time: { kind: 'instant', ...(minutes > 0 && { castingMinutes: minutes }) } })
          }
        />
      )}
    </>
  )
}

/** How long somebody can stay at a stretch, where the price counts by the night. */
function NightsField({ offer: { time }, onChange }: Omit<FieldsProps, 'kind'>) {
  if (time.kind !== 'per-night') return null
  return (
    <WholeField
      label="Most nights per booking"
      value={time.maxNights}
      min={1}
      max={365}
      onChange={(maxNights) => onChange({ time: { ...time, maxNights } })}
    />
  )
}

interface WorkshopOfferFieldsProps extends Omit<FieldsProps, 'kind'> {
  time: Extract<ServiceOffer['time'], { kind: 'downtime-days' }>
  output: Extract<ServiceOffer['output'], { kind: 'holding' }>
}

/** What a workshop makes, and how long that takes. */
function WorkshopOfferFields({ offer, time, output, onChange }: WorkshopOfferFieldsProps) {
  return (
    <>
      <div>
        <WholeField
          label="Downtime days"
          value={time.days}
          min={1}
          max={3650}
          onChange={(days) => onChange({ time: { ...time, days } })}
        />
        <CheckboxRow
          label="Days are per item"
          checked={time.perUnit}
          onChange={(perUnit) => onChange({ time: { ...time, perUnit } })}
        />
      </div>
      <WholeField
        label="Most per order"
        value={offer.maxUnits ?? 1}
        min={1}
        max={100}
        onChange={(maxUnits) => onChange({ maxUnits })}
      />
      <TextField
        label="Item collected"
        maxLength={160}
        value={output.name}
        onChange={(name) => onChange({ output: { ...output, name } })}
      />
      <CopperField
        label="Item value each (copper)"
        value={output.unitCopper}
        onChange={(unitCopper) => onChange({ output: { ...output, unitCopper } })}
      />
      <FormField label="Weight each">
        <NumberInput
          max={9999}
          step={0.1}
          value={output.weight}
          onChange={(weight) => onChange({ output: { ...output, weight: Math.min(9999, Math.max(0, weight)) } })}
        />
      </FormField>
    </>
  )
}

/** What rooms and meals cost, class by class. */
function InnTierTable({ offer, onChange }: Omit<FieldsProps, 'kind'>) {
  const { tiers = [] } = offer
  const change = (tier: InnTier, changes: Partial<InnTier>) =>
    onChange({ tiers: tiers.map((each) => (each === tier ? { ...each, ...changes } : each)) })
  const price = (tier: InnTier, field: 'nightCopper' | 'mealCopper', what: string) => (
    <td>
      <NumberInput
        className="input--count"
        aria-label={`${tier.name} ${what} (copper)`}
        max={maxCopper}
        value={tier[field]}
        onChange={(copper) => change(tier, { [field]: Math.min(maxCopper, Math.max(0, Math.trunc(copper))) })}
      />
    </td>
  )
  return (
    <>
      <div className="service-wide">
        <table className="service-table">
          <thead>
            <tr>
              <th scope="col">Tier</th>
              <th scope="col">Night, cp</th>
              <th scope="col">Meal, cp</th>
              <th scope="col">On</th>
            </tr>
          </thead>
          <tbody>
            {tiers.map((tier) => (
              <tr key={tier.key}>
                <th scope="row">{tier.name}</th>
                {price(tier, 'nightCopper', 'night')}
                {price(tier, 'mealCopper', 'meal')}
                <td>
                  <CheckboxRow
                    label=""
                    aria-label={`Offer ${tier.name}`}
                    checked={tier.offered}
                    onChange={(offered) => change(tier, { offered })}
                  />
                </td>
              </tr>
            ))}
          </tbody>
        </table>
        <p className="small hint">
          Per guest. Booked stays are paid up front; leaving early refunds nothing unless you record an adjustment.
        </p>
      </div>
      <NightsField offer={offer} onChange={onChange} />
    </>
  )
}

interface ComponentFieldsProps {
  component: ServiceComponent
  onChange: (changes: Partial<ServiceComponent>) => void
}

/** A material that an offer needs. */
function ComponentFields({ component, onChange }: ComponentFieldsProps) {
  const { label, minCopper, consumed, supply, supplyCopper } = component
  return (
    <fieldset className="service-group">
      <legend>Component · {label}</legend>
      <TextField label="Item" maxLength={160} value={label} onChange={(value) => onChange({ label: value })} />
      <CopperField
        label="Minimum value (copper)"
        value={minCopper}
        onChange={(copper) => onChange({ minCopper: copper })}
      />
      <CheckboxRow
        label="Consumed when the service is paid"
        checked={consumed}
        onChange={(isConsumed) => onChange({ consumed: isConsumed })}
      />
      <FormField label="Who supplies it">
        <Select
          value={supply}
          onChange={({ currentTarget }) => onChange({ supply: currentTarget.value as ServiceComponent['supply'] })}
        >
          {Object.entries(supplyLabels).map(([value, text]) => (
            <option key={value} value={value}>
              {text}
            </option>
          ))}
        </Select>
      </FormField>
      {supply !== 'party' && (
        <CopperField
          label="Provider's price (copper)"
          value={supplyCopper}
          onChange={(copper) => onChange({ supplyCopper: copper })}
        />
      )}
    </fieldset>
  )
}
