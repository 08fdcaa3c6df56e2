/*
 * Supplies the parts of an offer's form that depend on the kind of provider: a branch for each
 * kind, the goods of a workshop, and the price table of an inn. The controls show what the offer
 * says and send partial changes up, with no state kept here. Time, output and tiers are nested, so
 * a change to one of their values sends a copy of the whole with that value replaced. NightsField
 * is shared by stables and inns and hides itself where the time isn't counted by the night.
 */
import { formatCopper } from '#model/base/money/money-text.ts'
import type { ServiceProviderKind } from '#model/records/places/service-kinds.ts'
import { lessonCategoryLabels } from '#model/rules/services/service-labels.ts'
import type { InnTier, ServiceOffer } from '#model/records/places/service-offer.ts'
import { settlementForSpellLevel } from '#model/rules/services/provider-settlement.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { CoinInput } from '#ui/money/money-input.tsx'
import { CopperField } from './fields.tsx'

interface FieldsProps {
  kind: ServiceProviderKind
  offer: ServiceOffer
  onChange: (changes: Partial<ServiceOffer>) => void
}

/** What only some kinds of service have. */
export function KindFields({ kind, offer, onChange }: FieldsProps) {
  // The defaults only fill the controls. An offer without maxDays shows 250, the most that the
  // field allows, but nothing is written to it until somebody changes the value.
  const { time, feedCopper = 0, category = 'profession', maxDays = 250, spellLevel, target } = offer
  // InnTierTable has the fields of an inn, the longest stay among them, so showing more here would
  // repeat them.
  if (kind === 'inn') return null
  if (kind === 'stable') {
    // The offers of one stable are told apart by their time. Any time that isn't per night is
    // explained as a coach fare and gets no fields of its own.
    if (time.kind !== 'per-night')
      return (
        <p className="small hint service-wide">
          The price is per mile per passenger. Each route below becomes a reply; a booking is a party journey request
          and the fare is charged once when you approve departure.
        </p>
      )
    // Feed is a top-level field and can be sent alone, while the nights lie inside `time` and are
    // left to NightsField.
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
  // The daily rate isn't among these fields, because OfferEditor shows the ordinary price field
  // under that name for a trainer.
  if (kind === 'trainer') {
    return (
      <>
        <SelectField
          label="Category (existing training categories)"
          options={lessonCategoryLabels}
          value={category}
          onChange={(category) => onChange({ category })}
        />
        <NumberField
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
  // Kinds without a branch above end up here, so more than temples can set a spell level. The
  // options run from 0 to 9. "None" comes back as an empty string and is stored as undefined;
  // comparing with that string, and not testing for truth, keeps 0 as a cantrip. The target is
  // only shown, as its control is disabled. Casting minutes count only for an instant time, and
  // any change makes the time instant; 0 leaves castingMinutes out instead of storing it.
  return (
    <>
      <SelectField
        label="Spell level"
        none="None"
        options={Array.from({ length: 10 }, (_, level) => ({
          value: level,
          label: `${level === 0 ? 'Cantrip' : `Level ${level}`} (needs a ${settlementForSpellLevel(level)})`,
        }))}
        value={spellLevel}
        onChange={(value) => onChange({ spellLevel: value === '' ? undefined : value })}
      />
      {target && (
        <SelectField
          label="Target"
          hint={`DM review: you write what the ${kind === 'sage' ? 'sage' : 'priest'} says when you approve.`}
          disabled
          options={['A carried item of the payer']}
        />
      )}
      {kind === 'temple' && (
        <NumberField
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
  // The check narrows `time` to the form that has maxNights, and lets InnTierTable render this
  // field without asking first.
  if (time.kind !== 'per-night') return null
  // The whole time is copied with the new limit, so its kind and anything else in it stay.
  return (
    <NumberField
      label="Most nights per booking"
      value={time.maxNights}
      min={1}
      max={365}
      onChange={(maxNights) => onChange({ time: { ...time, maxNights } })}
    />
  )
}

interface WorkshopOfferFieldsProps extends Omit<FieldsProps, 'kind'> {
  /**
   * OfferEditor's checks narrow `time` and `output` themselves but not the offer around them, so
   * both come as props of their own, already in the right form.
   */
  time: Extract<ServiceOffer['time'], { kind: 'downtime-days' }>
  output: Extract<ServiceOffer['output'], { kind: 'holding' }>
}

/** What a workshop makes, and how long that takes. */
export function WorkshopOfferFields({ offer, time, output, onChange }: WorkshopOfferFieldsProps) {
  // Days and the per-item tick share `time`, and the name, value and weight share `output`, so
  // each edit spreads the old object first; without that, changing the days would lose perUnit. An
  // offer without maxUnits shows 1 as the most per order.
  return (
    <>
      <div>
        <NumberField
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
      <NumberField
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
      <NumberField
        label="Weight each"
        max={9999}
        step={0.1}
        value={output.weight}
        onChange={(weight) => onChange({ output: { ...output, weight } })}
      />
    </>
  )
}

/** What rooms and meals cost, class by class. */
export function InnTierTable({ offer, onChange }: Omit<FieldsProps, 'kind'>) {
  const { tiers = [] } = offer
  // The row is found by object identity, so `tier` must come from the current `tiers`: a copy or
  // an older object would match nothing, and the edit would be lost without a word. Tiers that
  // aren't edited keep their identity and their place.
  const change = (tier: InnTier, changes: Partial<InnTier>) =>
    onChange({ tiers: tiers.map((each) => (each === tier ? { ...each, ...changes } : each)) })
  // Called as a function and not used as a component. A component defined in here would be a new
  // type at each render, and React would mount its input afresh, taking the focus from somebody
  // who is typing. The computed key changes the night price or the meal price and leaves the other
  // alone.
  const price = (tier: InnTier, field: 'nightCopper' | 'mealCopper', what: string) => (
    <td>
      <CoinInput
        className="input--count"
        aria-label={`${tier.name} ${what} (copper)`}
        value={tier[field]}
        onChange={(copper) => change(tier, { [field]: copper })}
      />
    </td>
  )
  // Tiers that are switched off stay in the table, or there would be no way to switch them on
  // again. The visible label of the tick is empty because the column heading says it, so the
  // aria-label names the tier instead.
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
