/*
 * Shows one component of a service and lets the customer choose between a lot of their own and the
 * provider's supply, as far as the component allows either. The source is kept in the draft under
 * the component's key, and the number brought is kept apart from it. That number comes from the
 * same function that fills in the order when it is sent, so the form and the request agree.
 */
import { useId } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { ServiceComponent } from '#model/records/places/service-offer.ts'
import { type CarriedItem, componentCandidates } from '#model/rules/services/carried-items.ts'
import { RadioRow } from '#ui/controls/radio-row.tsx'
import { Stepper } from '#ui/controls/stepper.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { broughtUnits, componentNeed, suppliedByProvider } from './order-draft.ts'
import type { OrderFormProps } from './order-form.tsx'
import { unitsSuffix } from './order-lines.ts'

interface ComponentProps extends OrderFormProps {
  component: ServiceComponent
}

/** Who brings a material that the service needs. */
export function Component({ component, order, table, npc, payer }: ComponentProps) {
  const { offer, draft, change, quote } = order
  const { key, label, supply, supplyCopper, minCopper } = component
  const group = useId()
  // Covers the whole order: 2 per unit come to 6 for 3 units, but stay 2 where the quantity isn't
  // counted per unit.
  const need = componentNeed(component, draft.units)
  const chosen = draft.supplies[key]
  // A new source clears the numbers chosen for the other components as well, which puts them back
  // to as many as fit.
  const choose = (from: string) => change({ supplies: { ...draft.supplies, [key]: from }, brought: {} })
  const own = supply === 'provider' ? [] : componentCandidates(table, payer.id, component, chosen)
  // With a need of 6 and a lot of 4, at most 4 can be brought, and that is the count until fewer
  // are chosen. Only where either side may supply it can the count fall short of the need.
  const { count, most } = broughtUnits(table, component, draft)
  // Tells how many units the price drops by if this lot is used. The quote's number comes first;
  // without one for this lot it is estimated, so a need of 6 and a lot of 4 give 4.
  const saves = (holdingId: string, quantity: number) => {
    const quoted = typeof quote === 'string' ? undefined : quote.terms.components
    return (
      quoted?.find((part) => part.key === key && part.holdingId === holdingId)?.quantity ?? Math.min(need, quantity)
    )
  }
  // The stepper appears only when a lot of the customer's own is chosen and more than one unit
  // could come from it, since a single unit can't be shared between the two.
  return (
    <fieldset>
      <legend className="caps">{label + unitsSuffix(need)}</legend>
      {own.map((item) => {
        const { id, quantity } = item.holding
        return (
          <RadioRow
            key={id}
            name={group}
            label={`Bring your own: ${ownName(item, component)}`}
            hint={item.blocked || carriedNote(item, component, need, payer.name, offer.review === 'dm')}
            end={supply === 'either' && <Worth copper={supplyCopper * saves(id, quantity)} sign={'\u2212'} />}
            checked={chosen === id}
            disabled={item.blocked !== ''}
            onChoose={() => choose(id)}
          />
        )
      })}
      {supply === 'either' && chosen && chosen !== suppliedByProvider && most > 1 && (
        <div className="order-brought">
          <Stepper
            value={count}
            min={1}
            max={most}
            label={`${label} you bring`}
            less={`Fewer ${label.toLowerCase()} you bring`}
            more={`More ${label.toLowerCase()} you bring`}
            onChange={(value) => change({ brought: { ...draft.brought, [key]: value } })}
          />
          <span className="small hint">You bring these; {npc} supplies the rest.</span>
        </div>
      )}
      {supply !== 'party' && (
        <RadioRow
          name={group}
          label={`${npc} supplies it`}
          hint="Added to the price."
          end={<Worth copper={supplyCopper * need} sign="+" />}
          checked={chosen === suppliedByProvider}
          onChoose={() => choose(suppliedByProvider)}
        />
      )}
      {supply === 'party' && own.every(({ blocked }) => blocked) && (
        <p>You need to bring this; nothing you carry fits.</p>
      )}
      <p className="small hint">
        Your own lot must be owned by the paying character, carried (not stored, in transit or reserved), not equipped
        {minCopper > 0 && `, and worth at least ${formatCopper(minCopper)}`}.
      </p>
    </fieldset>
  )
}

function ownName({ holding: { name, unitCopper } }: CarriedItem, { minCopper }: ServiceComponent): string {
  const worth = formatCopper(unitCopper)
  // The worth of one piece matters only where a minimum is set, and a name that already contains
  // it doesn't get it twice.
  return minCopper > 0 && !name.includes(worth) ? `${name} (${worth})` : name
}

function carriedNote(
  { holding: { quantity } }: CarriedItem,
  { consumed }: ServiceComponent,
  need: number,
  payer: string,
  isReviewed: boolean,
): string {
  // The size of the lot is told only if more than one is needed: a need of 3 with a lot of 5 reads
  // "5 carried by", a need of 1 just "Carried by".
  const carried = `${need > 1 ? `${quantity} carried` : 'Carried'} by ${payer}, not equipped.`
  if (!consumed) return `${carried} Shown, not consumed.`
  // The item leaves together with the payment, which waits for approval if the offer is reviewed.
  return `${carried} Handed over and consumed when ${isReviewed ? 'the DM approves' : 'you pay'}.`
}
