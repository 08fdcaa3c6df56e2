import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ServiceComponent, ServiceOffer } from '#model/records/places/service-offer.ts'
import type { ComponentContribution, ServiceOrderRequest } from '#model/records/places/service-order-request.ts'
import type { ServiceProvider } from '#model/records/places/service-provider.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { findJoinedLot } from '#model/rules/items/like-lots.ts'
import { isInParty } from '#model/rules/party/character-placement.ts'
import {
  type CarriedItem,
  componentCandidates,
  identifiableItems,
  stableAnimals,
} from '#model/rules/services/carried-items.ts'
import { courierRecipients } from '#model/rules/services/letters.ts'
import { partyMembersAtShop } from '#model/rules/services/presence.ts'
import { maxServiceUnits, serviceBeneficiaryBounds } from '#model/rules/services/service-offers.ts'

/** Stands for a holding where the provider supplies a component. */
export const suppliedByProvider = 'provider'

/** An order as it is being put together: whatever its kind of service doesn't ask for stays as it is. */
export interface OrderDraft {
  beneficiaryIds: readonly string[]
  /** Who gets another place, though there is one for tonight. */
  againIds: readonly string[]
  units: number
  meals: number
  tierKey?: string | undefined
  itemHoldingId?: string | undefined
  animalIds: readonly string[]
  feed: boolean
  routeKey?: string | undefined
  /** Nobody, until somebody is chosen. */
  recipientId: string
  letterText: string
  /** By component: the holding that the customer brings, or that the provider supplies it. */
  supplies: Readonly<Record<string, string>>
  /** By component: how many the customer brings; as many as fit, where none are chosen. */
  brought: Readonly<Record<string, number>>
}

const firstFree = (items: readonly CarriedItem[]) => items.find(({ blocked }) => !blocked)?.holding.id

export function isStabling({ kind }: ServiceProvider, { time }: ServiceOffer): boolean {
  return kind === 'stable' && time.kind === 'per-night'
}

/** What most customers would order: one press is enough for them. */
export function newOrderDraft(
  table: CampaignTable,
  provider: ServiceProvider,
  offer: ServiceOffer,
  payerId: string,
  routeKey?: string,
): OrderDraft {
  const tiers = offer.tiers?.filter(({ offered }) => offered) ?? []
  const { min, max } = serviceBeneficiaryBounds(provider.kind, offer)
  // Who left the party, or died, may still be at the place where that was: nobody pays for them unasked.
  const guests = partyMembersAtShop(table, provider).flatMap(({ purseId, here }) => {
    const purse = findById(table.purses, purseId)
    return here && purse && (purseId === payerId || isInParty(table, purse)) ? purseId : []
  })
  return {
    beneficiaryIds: provider.kind === 'inn' ? guests.slice(0, max) : min > 0 ? [payerId] : [],
    againIds: [],
    units: offer.time.kind === 'training' ? Math.min(10, maxServiceUnits(offer)) : 1,
    meals: 2,
    tierKey: (tiers.find(({ key }) => key === 'comfortable') ?? tiers[0])?.key,
    itemHoldingId: offer.target && firstFree(identifiableItems(table, payerId)),
    animalIds: isStabling(provider, offer)
      ? stableAnimals(table, payerId).flatMap(({ holding, blocked }) => (blocked ? [] : holding.id))
      : [],
    feed: (offer.feedCopper ?? 0) > 0,
    routeKey,
    ...newLetter(table, provider, payerId),
    supplies: Object.fromEntries(
      (offer.components ?? []).map((component) => {
        const own =
          component.supply === 'provider' ? undefined : firstFree(componentCandidates(table, payerId, component))
        return [component.key, own ?? (component.supply === 'party' ? '' : suppliedByProvider)]
      }),
    ),
    brought: {},
  }
}

/** A letter to whoever can get one; the last one is written on where it never left, or came back. */
function newLetter(table: CampaignTable, provider: ServiceProvider, payerId: string) {
  if (provider.kind !== 'courier') return { recipientId: '', letterText: '' }
  const reached = courierRecipients(table, provider, payerId).flatMap(({ npcId, blocked }) => (blocked ? [] : npcId))
  const last = readServices(table.journal.services).orders.findLast(
    ({ purseId, terms }) => purseId === payerId && terms.letter,
  )
  const back = last && ['denied', 'cancelled'].includes(last.status) ? last.terms.letter : undefined
  // Nobody else gets to read what was meant for one.
  const recipientId = back ? reached.find((id) => id === back.recipientNpcId) : reached[0]
  return { recipientId: recipientId ?? '', letterText: back?.text ?? '' }
}

/** Whoever has a place for tonight by now needs none, unless somebody picks them all the same. */
export function withoutStaying(draft: OrderDraft, staying: ReadonlySet<string>): OrderDraft {
  const needsPlace = (id: string) => !staying.has(id) || draft.againIds.includes(id)
  const { beneficiaryIds, animalIds } = draft
  return { ...draft, beneficiaryIds: beneficiaryIds.filter(needsPlace), animalIds: animalIds.filter(needsPlace) }
}

export function componentNeed({ quantity, perUnit }: ServiceComponent, units: number): number {
  return perUnit ? quantity * units : quantity
}

/** How many of a component the customer brings, and how many of them at most. */
export function broughtUnits(
  { holdings }: Pick<CampaignTable, 'holdings'>,
  component: ServiceComponent,
  { units, supplies, brought }: OrderDraft,
): { count: number; most: number } {
  const { key, supply } = component
  const need = componentNeed(component, units)
  const most = Math.min(need, findJoinedLot(holdings, supplies[key] ?? '')?.quantity ?? need)
  return { count: supply === 'either' ? Math.max(1, Math.min(most, brought[key] ?? most)) : need, most }
}

/** The order as it is sent. */
export function orderRequest(
  table: Pick<CampaignTable, 'holdings'>,
  provider: ServiceProvider,
  offer: ServiceOffer,
  draft: OrderDraft,
): ServiceOrderRequest {
  const { beneficiaryIds, units, meals, tierKey, itemHoldingId, animalIds, feed, routeKey, recipientId } = draft
  const text = draft.letterText.trim()
  return {
    beneficiaryPurseIds: [...beneficiaryIds],
    units,
    contributions: (offer.components ?? []).flatMap((component): ComponentContribution | [] => {
      const holdingId = draft.supplies[component.key]
      if (!holdingId || holdingId === suppliedByProvider) return []
      return { componentKey: component.key, holdingId, quantity: broughtUnits(table, component, draft).count }
    }),
    ...(offer.target && itemHoldingId && { itemHoldingId }),
    ...(isStabling(provider, offer) && { stabling: { animalHoldingIds: [...animalIds], feed } }),
    ...(offer.time.kind === 'coach' && routeKey && { routeKey }),
    ...(provider.kind === 'courier' && recipientId && text && { letter: { recipientNpcId: recipientId, text } }),
    ...(provider.kind === 'inn' && tierKey && { inn: { tierKey, meals } }),
  }
}
