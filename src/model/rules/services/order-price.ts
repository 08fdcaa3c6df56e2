/*
 * Turns a checked order into labelled price lines in copper. The rooms are settled first, because
 * their terms are an argument of the pricing; the particulars then choose the formula, in the
 * order inn, stabling, trip, letter, training, and otherwise units times price. The labels spell
 * out the same factors that the amounts are multiplied from, so the two must change together.
 */
import { Exact } from '../../base/money/exact.ts'
import { formatCopper, formatTenths } from '../../base/money/money-text.ts'
import { must, refuse } from '../../base/refusal.ts'
import { countOf } from '../../base/text.ts'
import type { ServiceOrderTerms } from '../../records/places/service-order-terms.ts'
import { letterPriceCopper } from './letters.ts'
import type { OrderParticulars } from './order-particulars.ts'
import type { OrderSubject } from './order-subject.ts'
import { servicePriceCopper } from './service-offers.ts'

type PriceLines = ServiceOrderTerms['lines']

/** The rooms that a guest chose, or nothing anywhere else. */
export function chosenRooms({ provider, offer, request: { inn } }: OrderSubject): ServiceOrderTerms['inn'] {
  if (provider.kind !== 'inn') {
    must(!inn, 'Rooms are booked at an inn.')
    return undefined
  }
  // A tier that is no longer offered is refused like an unknown one. The prices come from the
  // tier, never from the request.
  const tier = offer.tiers?.find(({ key, offered }) => offered && key === inn?.tierKey)
  if (!inn || !tier) return refuse('Choose a room the inn offers.')
  const { key: tierKey, name: tierName, nightCopper, mealCopper } = tier
  return { tierKey, tierName, nightCopper, mealCopper, meals: inn.meals }
}

/** How the price of the service itself comes about. */
export function orderPriceLines(
  { offer, request: { units } }: OrderSubject,
  { beneficiaries, stabling, trip, letter }: OrderParticulars,
  inn: ServiceOrderTerms['inn'],
): PriceLines {
  const { priceCopper, feedCopper = 0 } = offer
  const price = formatCopper(priceCopper)
  // Amounts pass through servicePriceCopper here; only postage goes another way.
  const line = (label: string, copper: number | Exact) => ({ label, copper: servicePriceCopper(copper) })
  if (inn) {
    const { nightCopper, mealCopper, meals } = inn
    const guests = beneficiaries.length
    const rooms = `Rooms · ${countOf(guests, 'guest')} × ${countOf(units, 'night')} × ${formatCopper(nightCopper)}`
    const food = `Meals · ${guests} × ${countOf(units, 'day')} × ${meals} × ${formatCopper(mealCopper)}`
    // Two guests for 3 nights at 50 copper make 300; with 2 meals a day at 10 copper, food adds 2
    // × 3 × 2 × 10 = 120. Without meals there is no second line.
    return [
      line(rooms, guests * units * nightCopper),
      ...(meals > 0 ? [line(food, guests * units * meals * mealCopper)] : []),
    ]
  }
  if (stabling) {
    // Counts animals, not lots: a lot of 3 horses and one of 1 mule make 4.
    const animals = stabling.animals.reduce((sum, { quantity }) => sum + quantity, 0)
    const stalls = `Stalls · ${countOf(animals, 'animal')} × ${countOf(units, 'night')} × ${price}`
    const feed = `Feed · ${animals} × ${units} × ${formatCopper(feedCopper)}`
    return [
      line(stalls, animals * units * priceCopper),
      ...(stabling.feed && feedCopper > 0 ? [line(feed, animals * units * feedCopper)] : []),
    ]
  }
  if (trip) {
    const { passengers, deciMiles } = trip
    // Distance is in tenths of a mile, hence the division by 10. Two passengers over 121 tenths at
    // 3 copper make 72.6, which stays exact until the whole fare is rounded once to 73; rounding
    // each passenger's 36.3 would give 74.
    const fare = `${countOf(passengers, 'passenger')} × ${formatTenths(deciMiles)} mi × ${price}`
    return [
      line(
        `${fare}, rounded up to whole copper`,
        Exact.of(passengers * priceCopper)
          .times(deciMiles)
          .over(10),
      ),
    ]
  }
  if (letter) {
    const postage = `${formatTenths(letter.deciMiles)} mi × ${price} a mile, rounded up to whole copper`
    // letterPriceCopper already rounds up: 125 tenths at 3 copper are 37.5, so 38.
    return [{ label: postage, copper: letterPriceCopper(letter.deciMiles, priceCopper) }]
  }
  if (offer.time.kind === 'training') {
    must(offer.category, 'This subject has no training category.')
    const days = countOf(units, 'training day')
    // The line costs 0 because the booking itself takes no money; the label tells what is charged
    // later.
    return [line(`Booking now · up to ${days} at ${price} a day, charged per approved session`, 0)]
  }
  return [line(units > 1 ? `${units} × ${offer.name} × ${price}` : offer.name, units * priceCopper)]
}
