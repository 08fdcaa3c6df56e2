/*
 * Turns a customer's request into the full terms of an order, or stops at the first refusal.
 * `orderSubject` gathers and checks the records; particulars, rooms, price lines and components
 * are all worked out from that one subject, then merged and put through the terms schema. The
 * result carries the terms and also `before`, a canonical text of the deal in which a change to
 * the terms, the goods handed over or the places already taken shows as different text.
 */
import { canonicalJson } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, parseOrRefuse, refuse } from '../../base/refusal.ts'
import { byId, cutText } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'
import { withoutAttunement } from '../items/told-holding.ts'
import { isLinkProviderKind } from '../../records/places/service-kinds.ts'
import type { ServiceOffer } from '../../records/places/service-offer.ts'
import type { ServiceOrderRequest } from '../../records/places/service-order-request.ts'
import { type ServiceOrderTerms, serviceOrderTermsSchema } from '../../records/places/service-order-terms.ts'
import { isOpenOrder } from '../../records/places/service-order.ts'
import type { ServiceProvider } from '../../records/places/service-provider.ts'
import { readServices } from '../../records/places/services-state.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { orderComponents } from './order-components.ts'
import { type OrderParticulars, orderParticulars } from './order-particulars.ts'
import { chosenRooms, orderPriceLines } from './order-price.ts'
import type { OrderSubject } from './order-subject.ts'
import { offerSettlementReason, providerSettlement } from './provider-settlement.ts'
import { serviceProviderLabel } from './service-labels.ts'
import { approvedOffers, maxServiceUnits } from './service-offers.ts'
import { stayingAt } from './stays.ts'
import { noLongerOffered, serviceUnavailableReason } from './unavailable.ts'

interface ServiceQuote {
  terms: ServiceOrderTerms
  /** Tells what the customer agrees to and hands over. */
  before: string
  /** Of those whom it is for, who has a place there for tonight already. */
  staying: string[]
  provider: ServiceProvider
  offer: ServiceOffer
}

/**
 * Works out an order, or refuses it with the sentence that the customer reads. It may read only what a player's copy of
 * the campaign holds, too: there and at the DM's, the same must come of it.
 */
export function quoteServiceOrder(
  table: CampaignTable,
  providerId: string,
  offerKey: string,
  payerId: string,
  request: ServiceOrderRequest,
  ownOrderId?: string,
): ServiceQuote {
  // Has to come first: the steps below take the subject as checked and don't look again at whether
  // the provider is open or the units are in range.
  const subject = orderSubject(table, providerId, offerKey, payerId, request)
  const { provider, offer } = subject
  const particulars = orderParticulars(subject)
  const inn = chosenRooms(subject)
  const lines = orderPriceLines(subject, particulars, inn)
  const { components, lines: supplied, handedOver } = orderComponents(subject)
  // `inn` is left out altogether when no rooms were chosen. `workDays` can refuse while this
  // object is still being built, so its sentence comes before any from the schema.
  const terms = parseOrRefuse(serviceOrderTermsSchema, {
    ...placeTerms(subject),
    ...particularTerms(subject, particulars),
    ...(inn && { inn }),
    components,
    ...priceTerms(subject, [...lines, ...supplied]),
    workDays: workDays(subject, particulars),
  })
  // An order that is quoted again passes its own id, or it would count as the pupil's other
  // lessons and refuse itself.
  if (terms.lessons) assertNotTaught(subject, terms.lessons, ownOrderId)

  const kept = stayingAt(table, provider)
  // Purse ids and animal holding ids share one list because `stayingAt` mixes both in its set.
  const forWhom = [...request.beneficiaryPurseIds, ...(request.stabling?.animalHoldingIds ?? [])]
  // A place for tonight doesn't refuse the order; it is only reported, and it enters `before`.
  // Offers that aren't per night give an empty list.
  const staying = offer.time.kind === 'per-night' ? forWhom.filter((id) => kept.has(id)) : []
  // Sorted by id, so that the order in which goods were picked doesn't change the text.
  const before = canonicalJson({ terms, holdings: handedOver.toSorted(byId).map(asCarried), staying })
  return { terms, before, staying, provider, offer }
}

/**
 * Stops at the first thing that stands in the way, so the customer reads one reason at a time.
 */
function orderSubject(
  table: CampaignTable,
  providerId: string,
  offerKey: string,
  payerId: string,
  request: ServiceOrderRequest,
): OrderSubject {
  const provider = findById(readServices(table.journal.services).providers, providerId) ?? refuse(noLongerOffered)
  // An empty string means that nothing is in the way, hence the negation in `must`.
  const unavailable = serviceUnavailableReason(table, provider, payerId)
  must(!unavailable, unavailable)
  must(
    !isLinkProviderKind(provider.kind),
    `${serviceProviderLabel(provider)} opens another screen; it takes no orders here.`,
  )
  // An unknown key and an offer that isn't approved end in the same sentence.
  const offer = approvedOffers(provider).find(({ key }) => key === offerKey)
  if (!offer) return refuse('Choose an offer the DM has approved.')
  const tooSmall = offerSettlementReason(table, provider, offer)
  must(!tooSmall, tooSmall)
  // The limit depends on the offer: a coach takes 1, and an offer by the item without `maxUnits`
  // also takes 1, so 0, 1.5 and 2 are all refused there.
  const most = maxServiceUnits(offer)
  const { units } = request
  must(Number.isInteger(units) && units >= 1 && units <= most, `Choose between 1 and ${most} for this offer.`)
  // `serviceUnavailableReason` has already turned away a missing NPC or shop, so these two
  // fallbacks mainly settle the types.
  const npc = findById(readWorld(table.journal.world).npcs, provider.npcId) ?? refuse(noLongerOffered)
  const shop = findById(table.shops, provider.shopId) ?? refuse(noLongerOffered)
  const payer = findById(table.purses, payerId) ?? refuse('Choose a character first.')
  return { table, provider, offer, npc, shop, payer, request }
}

/**
 * Names are written into the terms beside the ids, so an order still reads as agreed after an NPC
 * or shop is renamed.
 */
function placeTerms({ table, provider, offer, npc, shop, request }: OrderSubject) {
  const { kind, name: providerName, specialty } = provider
  const { name: placeName, kind: settlement } = providerSettlement(table, provider)
  return {
    kind,
    providerName,
    ...(specialty && { specialty }),
    npcId: npc.id,
    npcName: npc.name,
    shopId: shop.id,
    shopName: shop.name,
    locationId: shop.locationId,
    placeName,
    settlement,
    offer,
    units: request.units,
  }
}

/**
 * A part that the order lacks gets no key at all; `serviceOrderTitle` tells the sorts of order
 * apart by which parts are there. Names are cut to 160 characters and notes to 4000.
 */
function particularTerms(
  { offer, request: { units } }: OrderSubject,
  { beneficiaries, item, letter, stabling, trip }: OrderParticulars,
): Partial<ServiceOrderTerms> {
  // Lessons are for the first beneficiary alone. With none, `pupil` is undefined and the terms get
  // no lessons.
  const [pupil] = beneficiaries.map(({ purseId, name }) => ({ purseId, name: cutText(name, 160) }))
  // For training, the offer's name becomes the topic, its price the fee for a day and the units
  // the most days: an offer at 200 copper ordered with 10 units gives `dayCopper` 200 and
  // `maxDays` 10.
  const { category, name: topic, priceCopper: dayCopper, time } = offer
  return {
    beneficiaries: beneficiaries.map(({ purseId, name }) => ({ purseId, name: cutText(name, 160) })),
    ...(item && {
      item: { holdingId: item.id, name: cutText(item.name, 160), notesBefore: cutText(item.notes, 4000) },
    }),
    ...(letter && {
      letter: {
        recipientNpcId: letter.npcId,
        recipientName: letter.name,
        locationId: letter.locationId,
        placeName: letter.placeName,
        deciMiles: letter.deciMiles,
        text: letter.text,
      },
    }),
    ...(stabling && {
      stabling: {
        animals: stabling.animals.map(({ id, name, quantity }) => ({
          holdingId: id,
          name: cutText(name, 160),
          quantity,
        })),
        feed: stabling.feed,
        nights: units,
      },
    }),
    ...(trip && {
      route: {
        key: trip.routeKey,
        toLocationId: trip.toLocationId,
        placeName: trip.placeName,
        deciMiles: trip.deciMiles,
        passengers: trip.passengers,
        paceMilesPerDay: trip.paceMilesPerDay,
      },
    }),
    ...(time.kind === 'training' &&
      pupil &&
      category && {
        lessons: { pupilId: pupil.purseId, pupilName: pupil.name, category, topic, dayCopper, maxDays: units },
      }),
  }
}

/**
 * Sums up the lines, 0 when there are none, and settles whether the DM must agree.
 */
function priceTerms({ provider, offer }: OrderSubject, lines: ServiceOrderTerms['lines']) {
  const priceCopper = lines.reduce((sum, { copper }) => sum + copper, 0)
  const { reviewAboveCopper = Infinity } = provider
  // The threshold itself still passes: at 5000, a price of 5000 is `auto` and 5001 goes to the DM.
  // Without a threshold, no price alone calls for the DM.
  const needsDm = offer.time.kind === 'coach' || offer.review === 'dm' || priceCopper > reviewAboveCopper
  return {
    lines: lines.map(({ label, copper }) => ({ label: cutText(label, 300), copper })),
    priceCopper,
    review: needsDm ? 'dm' : 'auto',
  }
}

function workDays({ offer: { time }, request: { units } }: OrderSubject, { letter }: OrderParticulars): number {
  // Three units of 5 days take 15 days with `perUnit` and 5 without. Other orders count the days
  // of their letter, or 0, so nights and training days add nothing here.
  const days = time.kind === 'downtime-days' ? time.days * (time.perUnit ? units : 1) : (letter?.days ?? 0)
  must(days <= 3650, 'This order would take more than 3650 downtime days.')
  return days
}

/** Nobody takes the same lessons twice at a time, whoever pays for them. */
function assertNotTaught(
  { table, provider, offer, npc }: OrderSubject,
  { pupilId, pupilName }: NonNullable<ServiceOrderTerms['lessons']>,
  ownOrderId: string | undefined,
): void {
  // Provider, offer and pupil must all match, so the same pupil may take another offer of this
  // trainer. Both the provider's pupils and the orders still open count.
  const isTaught =
    provider.pupils?.some(({ offerKey, purseId }) => offerKey === offer.key && purseId === pupilId) ||
    readServices(table.journal.services).orders.some(
      (order) =>
        order.id !== ownOrderId &&
        order.providerId === provider.id &&
        order.offerKey === offer.key &&
        order.terms.lessons?.pupilId === pupilId &&
        isOpenOrder(order),
    )
  must(!isTaught, `${pupilName} already has lessons in ${offer.name} with ${npc.name}.`)
}

/** Its picture is no part of a deal and may be large. */
function asCarried(holding: Holding): Holding {
  // What is dropped here can change without making `before` a different text.
  const { image: _, ...carried } = withoutAttunement(holding)
  return carried
}
