/*
 * Works out, for each component an offer needs, how much the customer brings and how much the
 * provider adds for money. The request is checked first, then the needed components are walked in
 * order, each giving up to two entries: one from the party and one from the provider. A refusal at
 * any step ends the whole calculation, so no partial result gets out.
 */
import { findById } from '../../base/index-of-id.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { must } from '../../base/refusal.ts'
import { cutText, withArticle } from '../../base/text.ts'
import { allDistinct } from '../../records/fields.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { ServiceComponent } from '../../records/places/service-offer.ts'
import type { ComponentContribution } from '../../records/places/service-order-request.ts'
import type { ServiceOrderTerms } from '../../records/places/service-order-terms.ts'
import { contributedLot } from '../items/contributed-lot.ts'
import { toldHolding } from '../items/told-holding.ts'
import type { OrderSubject } from './order-subject.ts'
import { matchesMaterial, servicePriceCopper } from './service-offers.ts'

type ComponentTerms = ServiceOrderTerms['components'][number]

interface OrderComponents {
  components: ComponentTerms[]
  /** What the provider's share costs. */
  lines: ServiceOrderTerms['lines']
  /** What the customer hands over, as players see it. */
  handedOver: Holding[]
}

/** Who brings what the service needs. */
export function orderComponents(subject: OrderSubject): OrderComponents {
  const { offer, npc, request } = subject
  const needed = offer.components ?? []
  const { contributions } = request
  const keys = contributions.map(({ componentKey }) => componentKey)
  // The loop below walks the needed components, so a contribution with an unknown key would be
  // ignored without a word.
  must(
    keys.every((key) => needed.some((component) => component.key === key)),
    'Offer only the items this service needs.',
  )
  // The loop finds just the first contribution for a key; a second one would be lost.
  must(allDistinct(keys), 'Offer one lot for each item the service needs.')

  // Keyed by lot, because one lot may serve several components and its total has to be checked.
  const handedOver = new Map<string, { holding: Holding; quantity: number }>()
  const result: OrderComponents = { components: [], lines: [], handedOver: [] }
  for (const component of needed) {
    const { key, label, consumed, supplyCopper } = component
    // With quantity 2 per unit and 3 units the need is 6. If the party brings 4, the provider adds
    // 2, priced from 2 × supplyCopper.
    const need = component.quantity * (component.perUnit ? request.units : 1)
    const contribution = contributions.find(({ componentKey }) => componentKey === key)
    assertFits(component, need, contribution, npc.name)
    if (contribution) {
      const { holdingId, quantity } = contribution
      const holding = contributedHolding(subject, component, holdingId)
      // From a lot of 5, taking 3 for one component passes, but 3 more for another makes 6 and is
      // refused.
      const taken = (handedOver.get(holdingId)?.quantity ?? 0) + quantity
      must(taken <= holding.quantity, `You don't carry enough ${holding.name}.`)
      handedOver.set(holdingId, { holding, quantity: taken })
      const brought = { holdingId, holdingName: cutText(holding.name, 160), quantity, copper: 0 }
      result.components.push({ key, label, ...brought, supplied: 'party', consumed })
    }
    const rest = need - (contribution?.quantity ?? 0)
    // Nothing is left to supply, so there is neither a provider entry nor a price line.
    if (rest === 0) continue
    const copper = servicePriceCopper(rest * supplyCopper)
    result.components.push({ key, label, holdingId: null, quantity: rest, supplied: 'provider', copper, consumed })
    result.lines.push({ label: `${label} supplied by ${npc.name}${rest > 1 ? ` × ${rest}` : ''}`, copper })
  }
  // A lot that serves two components is listed once, with its whole quantity and not the part
  // taken.
  result.handedOver = [...handedOver.values()].map(({ holding }) => holding)
  return result
}

/**
 * The supply value sets the rule: 'provider' allows no contribution, 'party' demands the full
 * need, and anything else lets the customer bring part, all or nothing. More than the need is
 * refused in each case.
 */
function assertFits(
  { label, supply }: ServiceComponent,
  need: number,
  contribution: ComponentContribution | undefined,
  npcName: string,
): void {
  must(!contribution || supply !== 'provider', `${npcName} supplies the ${label}.`)
  must(contribution || supply !== 'party', `Bring the ${label} this service needs.`)
  if (!contribution) return
  must(contribution.quantity <= need, `This service needs only ${need} × ${label}.`)
  must(contribution.quantity === need || supply !== 'party', `Bring ${need} × ${label}.`)
}

function contributedHolding(
  { table, payer }: OrderSubject,
  { label, materialKey, minCopper }: ServiceComponent,
  holdingId: string,
): Holding {
  // The material is compared with what players are told of the lot, and that told form is also
  // what is returned.
  const stored = findById(table.holdings, holdingId)
  // What is gone meanwhile is no other item.
  must(!stored || matchesMaterial(toldHolding(stored), materialKey), `Offer ${withArticle(label)}, not another item.`)
  // Without a minimum the clause is dropped, so the message doesn't ask for a worth of zero.
  const worth = minCopper > 0 ? `, worth at least ${formatCopper(minCopper)}` : ''
  const lot = contributedLot(table, holdingId, payer.id, {
    minCopper,
    mismatch: `Offer ${withArticle(label)} owned by the paying character${worth}.`,
    equipped: `Unequip the ${label} before handing it over.`,
  })
  return toldHolding(lot)
}
