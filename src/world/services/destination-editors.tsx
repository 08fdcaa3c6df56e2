/*
 * Edits the two lists of places on a service provider: where a courier delivers, and where a
 * stable's coaches go. Neither editor keeps the list itself; each builds a new array from the
 * provider and hands it to `onChange`, and the next render shows whatever the caller passes back.
 * Place names and the places still to be chosen come from the market's locations. RouteSource
 * fills in a coach's way by copying it from a journey to the same destination.
 */
import { useState } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { ServiceProvider } from '#model/records/places/service-provider.ts'
import type { CoachRoute, CourierDestination } from '#model/records/places/service-routes.ts'
import { letterPriceCopper } from '#model/rules/services/letters.ts'
import { freeKey } from '#model/rules/services/presets/new-offer.ts'
import { journeysOf } from '#model/rules/travel/journeys.ts'
import { locationOptions } from '#shell/location-options.tsx'
import { Button } from '#ui/controls/button.tsx'
import { NumberField, NumberInput } from '#ui/controls/number-input.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { SelectField } from '#ui/controls/select.tsx'

interface DestinationsProps<Destination> {
  provider: ServiceProvider
  table: CampaignTable
  /**
   * Receives the complete new list, so the caller replaces the old one and doesn't merge.
   */
  onChange: (destinations: Destination[]) => void
}

/**
 * Reads the market once and returns a lookup, which the rows then call with their own ids.
 */
function placeNames({ journal }: CampaignTable): (locationId: string) => string {
  const { locations } = readMarket(journal.market)
  // An id without a location still gets a name, so its row can be read and removed.
  return (locationId) => findById(locations, locationId)?.name ?? 'Unknown place'
}

/** The places that aren't in a list yet. */
function placesLeft({ journal }: CampaignTable, taken: readonly string[]) {
  // Leaving out what is taken keeps a place from being picked twice. The courier rows rely on
  // that, as their React key is the locationId.
  return locationOptions(readMarket(journal.market)).filter(({ value }) => !taken.includes(value))
}

/** Where a courier rides to. */
export function CourierDestinationsEditor({ provider, table, onChange }: DestinationsProps<CourierDestination>) {
  const { destinations = [], offers } = provider
  // The price per mile comes from the first offer whose time is a delivery, and is 0 when there is
  // none. It is used for the Letter column and isn't stored with a destination.
  const mileCopper = offers.find(({ time }) => time.kind === 'delivery')?.priceCopper ?? 0
  const nameOf = placeNames(table)
  // Once this is empty, the field for adding disappears. Choosing a place there adds it at once,
  // starting at 10 tenths of a mile, which is 1 mile, and 1 day.
  const left = placesLeft(
    table,
    destinations.map(({ locationId }) => locationId),
  )
  // Finds the row by object identity, so it must be given an object from the current list; a copy
  // would match nothing and change nothing. The other rows are passed on as they are.
  const change = (destination: CourierDestination, changes: Partial<CourierDestination>) =>
    onChange(destinations.map((each) => (each === destination ? { ...each, ...changes } : each)))
  return (
    <section className="service-part">
      <h4 className="caps">Delivers to</h4>
      {destinations.length > 0 && (
        <table className="service-table service-distances">
          <thead>
            <tr>
              <th scope="col">Place</th>
              <th scope="col">Miles</th>
              <th scope="col">Days</th>
              <th scope="col">Letter</th>
              <th scope="col">
                <span className="read-aloud">Remove</span>
              </th>
            </tr>
          </thead>
          <tbody>
            {destinations.map((destination) => {
              // Distances are kept as whole tenths of a mile: 123 is shown as 12.3, and a typed
              // 12.34 is rounded back to 123. The letter price is worked out from those tenths on
              // each render, so it follows an edit to the miles.
              const { locationId, deciMiles, days } = destination
              const name = nameOf(locationId)
              return (
                <tr key={locationId}>
                  <th scope="row">{name}</th>
                  <td>
                    <NumberInput
                      className="input--count"
                      aria-label={`Miles to ${name}`}
                      min={0.1}
                      step={0.1}
                      max={100_000_000}
                      value={deciMiles / 10}
                      onChange={(miles) => change(destination, { deciMiles: Math.round(miles * 10) })}
                    />
                  </td>
                  <td>
                    <NumberInput
                      className="input--count"
                      aria-label={`Delivery days to ${name}`}
                      min={1}
                      max={3650}
                      value={days}
                      onChange={(number) => change(destination, { days: number })}
                    />
                  </td>
                  <td className="figure">{formatCopper(letterPriceCopper(deciMiles, mileCopper))}</td>
                  <td>
                    <Button
                      variant="remove"
                      aria-label={`Remove ${name}`}
                      onClick={() => onChange(destinations.filter((each) => each !== destination))}
                    >
                      Remove
                    </Button>
                  </td>
                </tr>
              )
            })}
          </tbody>
        </table>
      )}
      {left.length > 0 && (
        <SearchSelectField
          label="Add a destination"
          placeholder="Choose a place"
          value=""
          options={left}
          onChange={(locationId) => onChange([...destinations, { locationId, deciMiles: 10, days: 1 }])}
        />
      )}
      <p className="small hint">
        Letters go to NPCs a character has met, wherever the NPC is inside one of these places. Places not listed can't
        receive letters from here. Parcels are not carried. Property letters keep using your post office postage.
      </p>
    </section>
  )
}

/** Where a stable's coaches go, and on which way. */
export function CoachRoutesEditor({ provider, table, onChange }: DestinationsProps<CoachRoute>) {
  const { routes = [] } = provider
  // Holds the place until the button is pressed. Unlike the courier's list, choosing alone adds
  // nothing.
  const [chosen, setChosen] = useState('')
  const nameOf = placeNames(table)
  // Keeps places that already have a route out of the choices below.
  const taken = routes.map(({ toLocationId }) => toLocationId)
  // Matches by identity, like the courier's rows. Changes are merged over the route, so a new pace
  // leaves the copied way alone, and a new way leaves the pace.
  const change = (route: CoachRoute, changes: Partial<CoachRoute>) =>
    onChange(routes.map((each) => (each === route ? { ...each, ...changes } : each)))
  const add = () => {
    // The key is made with the existing routes at hand, as it tells the fieldsets apart. A new
    // route has no mapId, so its legend says that there is no route yet until a way is copied in.
    onChange([...routes, { key: freeKey('route', routes), toLocationId: chosen, paceMilesPerDay: 30 }])
    // Clears the choice, which also disables the button, so a second press can't add the same
    // place again.
    setChosen('')
  }
  return (
    <section className="service-part">
      <h4 className="caps">Coach routes</h4>
      {routes.map((route) => {
        const name = nameOf(route.toLocationId)
        return (
          <fieldset key={route.key} className="service-group">
            <legend>
              {name} · {route.mapId ? 'drawn' : 'no route yet: players see it locked'}
            </legend>
            <NumberField
              label="Coach pace (miles a day)"
              min={1}
              max={200}
              value={route.paceMilesPerDay}
              hint="Becomes the journey's custom pace."
              onChange={(paceMilesPerDay) => change(route, { paceMilesPerDay })}
            />
            <RouteSource table={table} route={route} onCopy={(way) => change(route, way)} />
            <Button
              variant="remove"
              className="justify-self-start"
              onClick={() => onChange(routes.filter((each) => each !== route))}
            >
              Remove route to {name}
            </Button>
          </fieldset>
        )
      })}
      <div className="service-add">
        <SearchSelectField
          label="Add a route to"
          placeholder="Choose a place"
          value={chosen}
          options={placesLeft(table, taken)}
          onChange={setChosen}
        />
        <Button variant="secondary" disabled={!chosen} onClick={add}>
          Add a route
        </Button>
      </div>
      <p className="small hint">
        Distances and days use the journey planner's maths. The coach always carries the whole party. Hiring out mounts
        isn't offered.
      </p>
    </section>
  )
}

interface RouteSourceProps {
  table: CampaignTable
  route: CoachRoute
  /**
   * Just the drawn way is handed over; the route's key, destination and pace stay with the caller.
   */
  onCopy: (way: Pick<CoachRoute, 'mapId' | 'points' | 'legs'>) => void
}

/** A coach's way is drawn like any journey, and copied from there. */
function RouteSource({ table, route, onCopy }: RouteSourceProps) {
  // Without a world there are no maps, and the labels below fall back to "Map".
  const maps = table.journal.world?.maps ?? []
  // Filters and narrows in one pass: a journey without a map or points gives an empty array and
  // drops out, and for the rest both are known to be set. Journeys to other places are dropped
  // too. The status isn't tested, just shown in the label.
  const drawn = journeysOf(table).flatMap(({ id, status, mapId, points, legs, destinationLocationId }) =>
    mapId && points && destinationLocationId === route.toLocationId ? { id, status, mapId, points, legs } : [],
  )
  // Makes new point and leg objects, so the route shares none of them with the journey. A leg
  // keeps three fields at most, and an unset biome or description is left out instead of being
  // stored as undefined.
  const copy = ({ mapId, points, legs }: (typeof drawn)[number]) =>
    onCopy({
      mapId,
      points: points.map((point) => ({ ...point })),
      legs: legs.map(({ environment, biome, description }) => ({
        environment,
        ...(biome && { biome }),
        ...(description && { description }),
      })),
    })
  return (
    <SelectField
      label="Route"
      hint="Draw the route with Plan journey on the map (you can withdraw that journey after), then copy it here. A route is frozen into each booking; redrawing changes only new bookings."
      none={route.mapId ? 'Redraw from a journey route…' : 'Copy a journey route…'}
      options={drawn.map(({ id, mapId, points, status }) => ({
        value: id,
        label: `${findById(maps, mapId)?.name ?? 'Map'} · ${countOf(points.length, 'waypoint')} · ${status}`,
      }))}
      value=""
      onChange={(value) => {
        // A value that matches no journey leaves the route as it was.
        const journey = findById(drawn, value)
        if (journey) copy(journey)
      }}
    />
  )
}
