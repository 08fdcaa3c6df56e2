/*
 * Builds the replies a character can choose from while talking to a service provider.
 * providerReplies puts the list together from the character's own orders, lessons, approved offers
 * and rumours; rumourReplies builds the list that follows when an inn is asked for rumours. A
 * reply holds its words, a tag, a note or the reason it is locked, and either a link or an act
 * that says what choosing it does. Nothing is carried out here: the functions read the table and
 * return plain data, so the rules behind an act have to hold again when it is performed.
 */
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper, formatTenths } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { ServiceOffer } from '#model/records/places/service-offer.ts'
import type { ServiceOrder } from '#model/records/places/service-order.ts'
import type { ServiceProvider } from '#model/records/places/service-provider.ts'
import type { CoachRoute } from '#model/records/places/service-routes.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { minutesToDays, travelMinutes } from '#model/rules/maps/measure.ts'
import { identifyItemReason } from '#model/rules/services/carried-items.ts'
import { coachTrip } from '#model/rules/services/coach-trips.ts'
import { offerSettlementReason } from '#model/rules/services/provider-settlement.ts'
import { rumourUnavailableReason } from '#model/rules/services/rumours.ts'
import { approvedOffers, maxServiceUnits } from '#model/rules/services/service-offers.ts'
import { serviceUnavailableReason } from '#model/rules/services/unavailable.ts'
import { roomsPrice } from '../../services/rooms-price.ts'
import type { Reply } from '../replies.ts'
import { ordersAt } from './entries.ts'
import { serviceOfferFlags } from './offer-flags.tsx'
import { orderedName, unitsSuffix } from './order-lines.ts'
import { providerTalk } from './provider-talk.ts'

/** Who asks whom. */
export interface Customer {
  /**
   * The table supplies orders, places and services, and the NPC's name is needed just for the
   * words about a private thread.
   */
  table: CampaignTable
  provider: ServiceProvider
  npc: string
  /** The speaking character, who pays. */
  payerId: string | undefined
}

/** All that can be asked of a provider, after what waits there for the character. */
export function providerReplies(customer: Customer): Reply[] {
  const { table, provider, payerId } = customer
  // Without a speaking character there are no orders to collect or withdraw.
  const orders = payerId ? ordersAt(table, provider.id, payerId) : []
  // Worked out once and handed to offers and coach routes. Collecting, withdrawing and lessons
  // don't get it, so a provider that takes no new orders can still hand over finished work.
  const reason = serviceUnavailableReason(table, provider, payerId)
  // The order is what the player sees: ready goods come first, then requests that can still be
  // withdrawn. An offer timed as a coach becomes one reply for each route, and none when the
  // provider has no routes.
  return [
    ...orders.filter(({ status }) => status === 'ready').map(collectReply),
    ...orders.filter(({ status }) => status === 'requested').map(withdrawReply),
    ...lessonReplies(customer),
    ...approvedOffers(provider).flatMap((offer) =>
      offer.time.kind === 'coach'
        ? (provider.routes ?? []).map((route) => coachReply(customer, offer, route, reason))
        : offerReply(customer, offer, reason),
    ),
    ...rumoursReply(customer),
    ...(provider.kind === 'courier' ? otherPost : []),
    { text: 'Never mind.', note: 'Back to the conversation.', act: { do: 'leave-services' } },
  ]
}

/**
 * The whole order travels in the act, and the spoken words are the same as those on the reply.
 */
function collectReply(order: ServiceOrder): Reply {
  const text = "I've come for my order."
  return {
    tag: `Collect · ${orderedName(order)}${unitsSuffix(order.terms.units)}`,
    text,
    note: 'Adds it to your inventory once.',
    isNext: true,
    act: { do: 'collect', order, said: { text, tag: 'Collect' } },
  }
}

/**
 * Offered for orders with status "requested", before anything was paid or handed over, which is
 * why the note can promise that no refund is due. A letter also names its recipient, so that
 * several requested letters can be told apart.
 */
function withdrawReply(order: ServiceOrder): Reply {
  const text = 'Forget I asked.'
  const { offer, letter } = order.terms
  return {
    tag: `Cancel request · ${offer.name}${letter ? ` to ${letter.recipientName}` : ''}`,
    text,
    note: 'Withdraws the request. Nothing has moved, so nothing needs refunding.',
    act: { do: 'withdraw', order, said: { text, tag: 'Cancel request' } },
  }
}

/** Lessons are taken where the days between the evenings are spent, whoever pays for them. */
function lessonReplies({ table, provider, payerId }: Customer): Reply[] {
  return readServices(table.journal.services).orders.flatMap((order): Reply | [] => {
    const { id, providerId, status, terms } = order
    const isPupils = terms.lessons && terms.lessons.pupilId === payerId
    // The pupil is compared with the speaking character, not the payer of the order, so somebody
    // whose lessons a friend pays for still finds them here. Lessons have to be active and with
    // this provider; an empty array makes flatMap drop the rest.
    if (!isPupils || providerId !== provider.id || status !== 'active') return []
    return {
      tag: `Log a session · ${terms.lessons?.topic} ↗`,
      text: 'When can we start?',
      note: 'Opens Time & downtime with these lessons selected.',
      href: `/features/downtime?lesson=${encodeURIComponent(id)}#paid-lessons`,
    }
  })
}

/**
 * Shown by couriers after their offers. The first leads to another screen, the second is locked
 * with its explanation.
 */
const otherPost: readonly Reply[] = [
  {
    tag: 'Property letter ↗',
    text: 'To the steward of our property.',
    note: "Reports and instructions to a property manager use the existing property letter (the DM's postage).",
    href: '/features/properties',
  },
  { tag: 'Parcel', text: 'Can you carry a parcel?', disabled: "Parcels aren't carried yet (letters only)." },
]

/** Beside the words stands why they can't be said, or else what there is to know. */
export const disabledOr = (reason: string, note: string) => (reason ? { disabled: reason } : { note })

/**
 * One reply for one route. The act is present even when the reply is disabled, so whoever performs
 * it must look at the reason first.
 */
function coachReply(
  { table, provider, payerId }: Customer,
  offer: ServiceOffer,
  route: CoachRoute,
  closed: string,
): Reply {
  const trip = payerId ? coachTrip(table, provider, route.key, payerId) : undefined
  // Without a payer or a trip the numbers fall back to zero, and zero means "not known" below:
  // distance, days and passengers are then left out instead of shown as 0.
  const { deciMiles = 0, passengers = 0, blocked = '' } = trip ?? {}
  const { locations } = readMarket(table.journal.market)
  // The trip's own name for the place comes first, then the market's, then plain words, so the
  // sentence can be said even if the location is missing.
  const place = trip?.placeName ?? findById(locations, route.toLocationId)?.name ?? 'the destination'
  const days = minutesToDays(travelMinutes(deciMiles, route.paceMilesPerDay))
  const text = `Take us to ${place}.`
  // A closed provider outweighs whatever blocks this one trip, so the more general reason is the
  // one shown.
  const reason = closed || blocked
  return {
    tag: `Coach · ${formatCopper(offer.priceCopper)} a mile each${deciMiles > 0 ? ` · ${formatTenths(deciMiles)} mi` : ''}`,
    text,
    ...disabledOr(
      reason,
      [
        ...(deciMiles > 0 ? [countOf(days, 'downtime day')] : []),
        'Becomes a journey · DM approves departure',
        ...(passengers > 0 ? [countOf(passengers, 'passenger')] : []),
      ].join(' · '),
    ),
    act: {
      do: 'choose-offer',
      offerKey: offer.key,
      routeKey: route.key,
      said: { text, tag: 'Coach' },
      answer: 'Coach leaves at first light.',
    },
  }
}

/**
 * Spoken lines by offer key. An offer with another key falls back to its name, as in "Rope,
 * please."
 */
const requestLines: Readonly<Record<string, string>> = {
  'cure-wounds': 'Mend our wounds.',
  'lesser-restoration': 'Cleanse this sickness.',
  'remove-curse': 'Lift this curse.',
  revivify: 'They only just fell. Bring them back.',
  'greater-restoration': 'Restore what was taken.',
  'raise-dead': 'Please, raise our friend.',
  identify: 'What is this thing?',
  letter: 'To someone I know.',
  resurrection: 'Can you restore a body long gone?',
}

/**
 * The words after a price that tell what it is charged for. Delivery, training and nights are
 * decided by the offer's time; for other offers "each" appears when more than one can be ordered.
 */
function priceUnit({ kind }: ServiceProvider, offer: ServiceOffer): string {
  const time = offer.time.kind
  if (time === 'delivery') return ' a mile'
  if (time === 'training') return ' a training day'
  if (time === 'per-night') return kind === 'stable' ? ' a night each' : ''
  return maxServiceUnits(offer) > 1 ? ' each' : ''
}

function offerReply({ table, provider, payerId }: Customer, offer: ServiceOffer, closed: string): Reply {
  const { key, name, priceCopper, components = [], target } = offer
  const text = requestLines[key] ?? `${name}, please.`
  const materials = components.map(({ label }) => label.toLowerCase()).join(', ')
  // The first reason found is shown: the provider is closed, then the offer can't be settled,
  // then, for an offer with a target, nothing suitable to identify. An empty result leaves the
  // reply open.
  const reason =
    closed || offerSettlementReason(table, provider, offer) || (target ? identifyItemReason(table, payerId) : '')
  // Tiers that aren't offered don't count towards the price. If none remains, the offer's own
  // price and unit are shown.
  const rooms = (offer.tiers ?? []).filter(({ offered }) => offered)
  const price = rooms.length > 0 ? roomsPrice(rooms) : formatCopper(priceCopper) + priceUnit(provider, offer)
  // Materials follow the price in lower case: one component labelled "Pearl" adds " + pearl", and
  // no components add nothing.
  return {
    tag: `${name} · ${price}${materials && ` + ${materials}`}`,
    text,
    ...disabledOr(reason, serviceOfferFlags(offer).join(' · ')),
    act: {
      do: 'choose-offer',
      offerKey: key,
      said: { text, tag: name },
      answer: providerTalk[provider.kind].reply ?? "Here's what that will take.",
    },
  }
}

/** An inn's way to what is told for money. */
export function rumoursReply({ table, provider, payerId }: Customer): Reply[] {
  // Inns with rumours get this reply, and it stays even when nothing is left to buy: the tag then
  // says 0 for sale.
  const { kind, rumours = [] } = provider
  if (kind !== 'inn' || rumours.length === 0) return []
  // An empty reason means that this payer can buy the rumour now.
  const onSale = rumours.filter((rumour) => rumourUnavailableReason(table, provider, rumour.id, payerId) === '')
  const text = 'Heard anything interesting?'
  return [
    {
      tag: `Rumours · ${onSale.length} for sale`,
      text,
      act: {
        do: 'hear-rumours',
        said: { text, tag: 'Rumours' },
        answer: 'Might have. Ears cost, mind. Coin on the bar.',
      },
    },
  ]
}

/**
 * A rumour that can't be bought stays in the list, locked with its reason. The teaser is both what
 * the reply says and what is recorded as said; the full text isn't put into the reply.
 */
export function rumourReplies({ table, provider, npc, payerId }: Customer): Reply[] {
  return [
    ...(provider.rumours ?? []).map(({ id, teaser, priceCopper }): Reply => {
      // Shared by the reply and the spoken line, so both show the same price. A rumour for 5
      // copper reads "Rumour · 5 cp".
      const tag = `Rumour · ${formatCopper(priceCopper)}`
      return {
        tag,
        text: teaser,
        ...disabledOr(
          rumourUnavailableReason(table, provider, id, payerId),
          `Only you get the full story, in your private thread with ${npc}.`,
        ),
        act: { do: 'buy-rumour', rumourId: id, said: { text: teaser, tag } },
      }
    }),
    { text: 'Never mind.', note: 'Back to the inn.', act: { do: 'step-back' } },
  ]
}
