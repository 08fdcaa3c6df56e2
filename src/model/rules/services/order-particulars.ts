/*
 * Checks the parts of a request that depend on the kind of service, and resolves their ids into
 * people, items, a letter, animals or a coach trip. Each helper works both ways: it refuses when
 * its service lacks the part, and when another service is sent it. Because of this the later steps
 * can tell the kind of order from which parts are present. The presence of beneficiaries is
 * checked here too.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { allDistinct } from '../../records/fields.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { CoachRoute, CoachTrip, CourierRecipient } from '../../records/places/service-routes.ts'
import { toldHolding } from '../items/told-holding.ts'
import { isCharacterVisible } from '../party/character-placement.ts'
import { partyFundIds } from '../party/party-funds.ts'
import { isMountAnimal } from '../travel/quote-journey.ts'
import { checkCarriedItem } from './carried-items.ts'
import { coachTrip } from './coach-trips.ts'
import { courierRecipients } from './letters.ts'
import type { OrderSubject } from './order-subject.ts'
import { isPartyMember, isPresentAt } from './presence.ts'
import { serviceBeneficiaryBounds } from './service-offers.ts'

/** Whom and what an order is for, as players know it. */
export interface OrderParticulars {
  beneficiaries: { purseId: string; name: string }[]
  /** What is looked at. */
  item?: Holding
  /**
   * Required, since letterToSend refuses a recipient without a place, a distance or days.
   */
  letter?: Required<CourierRecipient> & { text: string }
  stabling?: { animals: Holding[]; feed: boolean }
  trip?: CoachTrip & Pick<CoachRoute, 'toLocationId' | 'paceMilesPerDay'>
}

/** What belongs to the kind of service is there, and nothing else. */
export function orderParticulars(subject: OrderSubject): OrderParticulars {
  // The first helper that refuses ends the rest, so this order decides which message the customer
  // sees.
  const beneficiaries = chosenBeneficiaries(subject)
  const item = itemToIdentify(subject)
  const letter = letterToSend(subject)
  const stabling = animalsToStable(subject)
  const trip = tripToBook(subject)
  return {
    beneficiaries,
    ...(item && { item }),
    ...(letter && { letter }),
    ...(stabling && { stabling }),
    ...(trip && { trip }),
  }
}

/**
 * Looked up by provider kind; a kind that isn't here gets the message that the offer takes no
 * beneficiary.
 */
const whom: Readonly<Record<string, string>> = {
  trainer: 'Choose who takes the lessons.',
  temple: 'Choose who the spell is cast on.',
  inn: 'Choose who stays.',
}

function chosenBeneficiaries({ table, provider, offer, shop, request }: OrderSubject) {
  const purseIds = request.beneficiaryPurseIds
  must(allDistinct(purseIds), 'Choose each character once.')
  const { min, max } = serviceBeneficiaryBounds(provider.kind, offer)
  // Too few and too many share one message. An offer with a target skips the lookup and says it
  // takes no beneficiary.
  must(
    purseIds.length >= min && purseIds.length <= max,
    (!offer.target && whom[provider.kind]) || 'This offer takes no beneficiary.',
  )
  return purseIds.map((purseId) => {
    const purse = findById(table.purses, purseId)
    // An unknown id, an outsider and a hidden character get the same answer, so it doesn't give
    // away that a hidden one exists.
    if (!purse || !isPartyMember(purse) || !isCharacterVisible(table, purse)) return refuse('Choose a party character.')
    must(isPresentAt(table, shop.locationId, purseId), `${purse.name} isn't at ${shop.name}.`)
    return { purseId, name: purse.name }
  })
}

function itemToIdentify({ table, offer, payer, request }: OrderSubject): Holding | undefined {
  const { itemHoldingId, units } = request
  // The offer's target alone decides whether an item is demanded or refused.
  if (!offer.target) {
    must(!itemHoldingId, "This offer doesn't look at an item.")
    return undefined
  }
  if (!itemHoldingId) return refuse('Carry the item you want identified.')
  const item = checkCarriedItem(table, itemHoldingId, payer.id, `Choose an item ${payer.name} owns and carries.`)
  must(units === 1, 'Ask about one item at a time.')
  return toldHolding(item)
}

function letterToSend({ table, provider, payer, request }: OrderSubject): OrderParticulars['letter'] {
  const { letter, units } = request
  if (provider.kind !== 'courier') {
    must(!letter, 'Letters go by courier.')
    return undefined
  }
  if (!letter) return refuse('Choose who the letter is for and write it.')
  must(units === 1, 'Send one letter at a time.')
  // Searching only the payer's own recipients keeps out NPCs the payer has never spoken with,
  // whatever id the request names.
  const recipient = courierRecipients(table, provider, payer.id).find(({ npcId }) => npcId === letter.recipientNpcId)
  if (!recipient) return refuse(`${payer.name} can only write to someone they know.`)
  const { blocked, locationId, deciMiles, days, placeName = '' } = recipient
  // A specific reason goes before the general one. Zero miles or zero days count as no way there.
  if (blocked || !locationId || !deciMiles || !days) return refuse(blocked || 'This courier has no way there.')
  // The checked fields are repeated after the spread because the recipient's own type still has
  // them as optional.
  return { ...recipient, locationId, deciMiles, days, placeName, text: letter.text }
}

export const noSuchAnimal = 'Choose animals: horses, ponies, mules and the like.'

function animalsToStable({ table, provider, offer, payer, request }: OrderSubject): OrderParticulars['stabling'] {
  const { stabling } = request
  // A stable may also sell coach trips, so the kind isn't enough: animals belong only to offers
  // charged per night.
  if (provider.kind !== 'stable' || offer.time.kind !== 'per-night') {
    must(!stabling, 'Animals are stabled at a stable.')
    return undefined
  }
  if (!stabling || stabling.animalHoldingIds.length === 0) return refuse('Choose the animals to stable.')
  must(allDistinct(stabling.animalHoldingIds), 'Choose each animal once.')
  // Animals of the payer or of a party fund may be booked; another character's may not.
  const owners = new Set([payer.id, ...partyFundIds(table)])
  const animals = stabling.animalHoldingIds.map((holdingId) => {
    const holding = findById(table.holdings, holdingId)
    const animal = holding && toldHolding(holding)
    // A missing lot, an empty one and one that is no mount are all refused alike.
    if (animal?.kind !== 'item' || animal.quantity < 1 || !isMountAnimal(animal)) return refuse(noSuchAnimal)
    must(owners.has(animal.purseId), `${animal.name} isn't ${payer.name}'s. Its owner books for it.`)
    // Any one of these marks rules the animal out, even if its owner is right.
    must(!animal.custody && !animal.reservedFor && !animal.pool, `${animal.name} isn't here with the party.`)
    return animal
  })
  return { animals, feed: stabling.feed }
}

function tripToBook({ table, provider, offer, payer, request }: OrderSubject): OrderParticulars['trip'] {
  const { routeKey } = request
  if (offer.time.kind !== 'coach') {
    must(!routeKey, 'Coach routes are booked at a stable.')
    return undefined
  }
  // A missing or unknown key finds no route, and coachTrip is then not asked.
  const route = provider.routes?.find(({ key }) => key === routeKey)
  const trip = route && coachTrip(table, provider, route.key, payer.id)
  if (!trip) return refuse('Choose a coach route.')
  // The reason doubles as the message; an empty one lets the booking through.
  must(!trip.blocked, trip.blocked)
  // The trip itself carries neither the destination's id nor the pace, so they come from the
  // route.
  const { toLocationId, paceMilesPerDay } = route
  return { ...trip, toLocationId, paceMilesPerDay }
}
