/*
 * Turns a coach order into a proposed journey and marks the order as requested. The way comes from
 * the provider's stored route, while price, pace and destination come from the order's terms. No
 * money moves here: the fare is only written into the journey's costs, with the order's id and the
 * purse that owes it.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, parseOrRefuse } from '../../base/refusal.ts'
import { cutText } from '../../base/text.ts'
import { journeySchema } from '../../records/party/journey.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import type { ServiceOrder } from '../../records/places/service-order.ts'
import { readServices } from '../../records/places/services-state.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { placeAnchors } from '../../rules/places/location-anchor.ts'
import { setOrderStatus } from '../../rules/places/order-status.ts'
import { characterGroupId, openJourneyReason } from '../../rules/services/coach-trips.ts'
import type { CommandContext } from '../command-context.ts'
import { storeJourney } from '../travel/store-journey.ts'

/**
 * Derived from the order alone, so the journey of an order can be found again without storing a
 * link.
 */
export function coachJourneyId(orderId: string): string {
  return derivedId(orderId, '-journey')
}

/** A coach's booking is a journey that the DM decides; its fare is due when the party sets out. */
export function bookCoach(context: CommandContext, order: ServiceOrder): void {
  const { before, actor, now } = context
  const { id: orderId, providerId, purseId, terms } = order
  const { route: trip, npcName, shopName, priceCopper } = terms
  // Gives the reason why this character can't book now, which then serves as the refusal's
  // sentence.
  const planned = openJourneyReason(before, purseId)
  must(!planned, planned)
  const provider = findById(readServices(before.journal.services).providers, providerId)
  const route = provider?.routes?.find(({ key }) => key === trip?.key)
  // Without a route the empty id finds no map, and both ends of the journey become null below.
  const map = findById(readWorld(before.journal.world).maps, route?.mapId ?? '')
  // Keeps a location only if it is anchored on the route's map; otherwise the journey goes without
  // that end.
  const onMap = (locationId: string | undefined) =>
    map && placeAnchors(map).some((anchor) => anchor.locationId === locationId) ? locationId : null
  // The main group is left unnamed in the journey; only another group is written down.
  const groupId = characterGroupId(before, purseId)
  const journey = parseOrRefuse(journeySchema, {
    id: coachJourneyId(orderId),
    status: 'proposed',
    requestedBy: actor.role === 'dm' ? 'dm' : purseId,
    ...(groupId !== mainGroupId && { groupId }),
    message: cutText(`Coach booked with ${npcName}, ${shopName}.`, 500),
    // A player's copy doesn't know the way: the room adds it.
    ...(route?.points && { mapId: route.mapId, points: route.points }),
    legs: route?.legs ?? [{ environment: 'Other' }],
    originLocationId: onMap(route?.points?.[0]?.locationId),
    destinationLocationId: onMap(trip?.toLocationId),
    pace: { preset: 'custom', milesPerDay: trip?.paceMilesPerDay },
    forcedMarchHours: 0,
    costs: {
      rations: false,
      mounts: false,
      payerId: null,
      mountHoldingIds: [],
      fare: { orderId, copper: priceCopper, payerId: purseId },
    },
    elapsedMinutes: 0,
    downtimeIds: [],
    createdAt: now,
  })
  storeJourney(context, journey)
  // The status follows once the journey is stored, and tells the customer that nothing has been
  // charged yet.
  const sent = 'Journey request sent to the DM. Nothing is charged until the DM approves departure.'
  setOrderStatus(order, 'requested', sent, now)
}
