/*
 * Turns journeys, legs and waypoints into the titles, select values and map addresses used for
 * travel, reading the table but changing nothing. Two pairs must stay in step: `terrainValue`
 * writes what `parseTerrainValue` reads back, and `journeyLink` writes the `journey:` plan that
 * `journeyIdOf` takes apart. Places are looked up by id at the moment of asking, so a renamed
 * place shows its new name in old journeys.
 */
import { findById } from '#model/base/index-of-id.ts'
import { capitalized, countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Journey, JourneyLeg, RoutePoint } from '#model/records/party/journey.ts'
import { travelEnvironments, wildernessBiomes } from '#model/records/party/surroundings.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { minutesToDays } from '#model/rules/maps/measure.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { isPartySplit } from '#model/rules/party/party-groups.ts'
import { placeAnchors } from '#model/rules/places/location-anchor.ts'
import { destinationName, journeyPlaceName } from '#model/rules/travel/journeys.ts'

/** "The party → Stormport". */
export function journeyTitle(table: CampaignTable, journey: Journey): string {
  const { groupId, originLocationId } = journey
  // A group is named just when the party is split. With that prefix an unnamed origin reads
  // "here", since "The party" would contradict it.
  const group = isPartySplit(table) ? `${groupBadge(table, groupId).name}: ` : ''
  const origin = journeyPlaceName(table, originLocationId) || (group ? 'here' : 'The party')
  return `${group}${origin} → ${destinationName(table, journey)}`
}

export function legTerrainLabel({ environment, biome }: JourneyLeg): string {
  return biome ? `${environment} · ${biome}` : environment
}

export function paceLabel({ pace: { preset } }: Pick<Journey, 'pace'>): string {
  return `${capitalized(preset)} pace`
}

export function travelDays(minutes: number, digits = 2): string {
  // A day has 1440 minutes, so 2160 give "1.50".
  return (minutes / 1440).toFixed(digits)
}

export function journeyDaysText(minutes: number): string {
  const downtime = countOf(minutesToDays(minutes), 'day')
  // The fixed locale groups the digits alike on every device: 2160 reads "2,160".
  return `${travelDays(minutes)} days of travel (${minutes.toLocaleString('en-US')} min) → ${downtime} of downtime`
}

/** The land that a leg can lead through, as a choice. */
export const terrainOptions = [
  ...travelEnvironments
    .filter((name) => name !== 'Wilderness')
    .map((name) => ({ value: name as string, label: name as string })),
  ...wildernessBiomes.map((biome) => ({ value: `Wilderness|${biome}`, label: `Wilderness · ${biome}` })),
]

/**
 * Must give the same text as the values in `terrainOptions`, or the select can't find the leg's
 * choice.
 */
export function terrainValue({ environment, biome }: JourneyLeg): string {
  return biome ? `${environment}|${biome}` : environment
}

export function parseTerrainValue(value: string): JourneyLeg {
  const [name, land] = value.split('|')
  // An unknown name falls back to "Other". "Roads" has no second part, so `land` is undefined and
  // the biome key is left out altogether.
  const environment = travelEnvironments.find((known) => known === name) ?? 'Other'
  const biome = wildernessBiomes.find((known) => known === land)
  return { environment, ...(biome && { biome }) }
}

function percentText(fraction: number): string {
  return `${(fraction * 100).toFixed(1)}%`
}

const mapsAddress = (search: Record<string, string>) => `/maps?${new URLSearchParams(search).toString()}`

/** Where a journey is seen on its map, for the DM with its review. */
export function journeyLink({ id, mapId }: Journey): string {
  return mapId === undefined ? '/maps' : mapsAddress({ map: mapId, plan: `journey:${id}` })
}

/** The journey that such an address speaks of. */
export function journeyIdOf(plan: string | undefined): string | undefined {
  // An absent plan or a bare "journey:" gives undefined.
  return /^journey:(.+)$/s.exec(plan ?? '')?.[1]
}

/** Where a journey is planned: on the map that shows the party, if one does. */
export function journeyPlanLink({ journal }: Pick<CampaignTable, 'journal'>): string {
  const { maps, partyPosition } = readWorld(journal.world)
  const { currentLocationId } = readMarket(journal.market)
  const around = maps.filter((map) => placeAnchors(map).some(({ locationId }) => locationId === currentLocationId))
  // The map with the party's marker wins, then one around the current place that has a grid or
  // scale to measure by, then the first around it.
  const map =
    maps.find(({ id }) => id === partyPosition?.mapId) ?? around.find(({ grid, scale }) => grid ?? scale) ?? around[0]
  return mapsAddress({ ...(map && { map: map.id }), plan: 'party' })
}

/** A waypoint in words: its place, or how far right and down it lies. */
export function waypointLabel({ journal }: CampaignTable, { locationId, x, y }: RoutePoint): string {
  if (locationId === undefined) return `Point ${percentText(x)}, ${percentText(y)}`
  // An id that is no longer among the locations still gets a label.
  return findById(readMarket(journal.market).locations, locationId)?.name ?? 'Unknown place'
}
