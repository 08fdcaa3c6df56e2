/*
 * Describes the coach trip chosen in an order draft: one line with the way, then the people who
 * ride along. The draft's route key picks the route from the provider, coachTrip works out that
 * route for the payer, and the distance and pace become miles and downtime days. The component
 * keeps no state and changes nothing, and its passenger tiles are disabled because the party isn't
 * chosen here.
 */
import { findById } from '#model/base/index-of-id.ts'
import { formatTenths } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { minutesToDays, travelMinutes } from '#model/rules/maps/measure.ts'
import { isCharacterVisible } from '#model/rules/party/character-placement.ts'
import { characterGroupId, coachTrip } from '#model/rules/services/coach-trips.ts'
import { groupTravellers } from '#model/rules/travel/travellers.ts'
import { PersonTile } from './order-choices.tsx'
import type { OrderFormProps } from './order-form.tsx'

/** Where a coach goes, and with whom. */
export function CoachWay({ order: { provider, draft }, table, payer }: OrderFormProps) {
  const route = provider.routes?.find(({ key }) => key === draft.routeKey)
  const trip = route && coachTrip(table, provider, route.key, payer.id)
  // A draft may hold a key that the provider has no route for, or coachTrip may give no trip for
  // this payer. Nothing is drawn then, and the lines below can rely on both.
  if (!route || !trip) return null
  const { paceMilesPerDay: pace, mapId, points } = route
  // The first point of a route is its start. A route without points, or with a start that isn't
  // among the market's locations, reads as leaving from "Here".
  const origin = findById(readMarket(table.journal.market).locations, points?.[0]?.locationId ?? '')?.name ?? 'Here'
  const map = findById(readWorld(table.journal.world).maps, mapId ?? '')?.name ?? "DM's"
  // Distance is kept in tenths of a mile, so 125 stands for 12.5 miles, while the pace is in whole
  // miles a day.
  const days = minutesToDays(travelMinutes(trip.deciMiles, pace))
  const way = [
    `${formatTenths(trip.deciMiles)} mi on the ${map} map`,
    `coach pace ${pace} mi a day`,
    countOf(days, 'downtime day'),
  ]
  // The group is that of the payer, who is marked "you" below. Characters hidden at this table are
  // left out, so the tiles can be fewer than the travellers.
  const travellers = groupTravellers(table, characterGroupId(table, payer.id)).filter((purse) =>
    isCharacterVisible(table, purse),
  )
  return (
    <>
      <section>
        <h4 className="caps">Route</h4>
        <p>
          {origin} <span className="arrow">→</span> {trip.placeName} · {way.join(' · ')}
        </p>
      </section>
      <section>
        <h4 className="caps">Passengers</h4>
        <div className="counter-lots">
          {travellers.map(({ id, name, portrait }) => (
            <PersonTile
              key={id}
              name={name}
              portrait={portrait}
              detail={id === payer.id ? 'you' : 'party'}
              isPicked
              isDisabled
            />
          ))}
        </div>
        <p className="small hint">
          The coach carries the whole party, like any party journey. Someone staying behind tells the DM, who places
          them.
        </p>
      </section>
    </>
  )
}
