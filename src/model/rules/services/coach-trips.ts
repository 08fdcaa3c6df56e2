import { findById } from '../../base/index-of-id.ts'
import { attempt, must, refuse } from '../../base/refusal.ts'
import { cutText } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { ServiceProvider } from '../../records/places/service-provider.ts'
import type { CoachTrip } from '../../records/places/service-routes.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { measureJourneyRoute } from '../maps/measure.ts'
import { isCharacterVisible } from '../party/character-placement.ts'
import { groupBadge } from '../party/group-badge.ts'
import { activeGroupId, isPartySplit, purseGroupId } from '../party/party-groups.ts'
import { openJourneyOf } from '../travel/journeys.ts'
import { groupTravellers } from '../travel/travellers.ts'

/** The group that a character travels with; the main one for everybody else. */
export function characterGroupId(table: CampaignTable, purseId: string): string {
  const groupId = purseGroupId(table, purseId)
  return groupId === undefined ? mainGroupId : activeGroupId(table, groupId)
}

/** Why a character's group can't plan a journey now; empty when it can. */
export function openJourneyReason(table: CampaignTable, purseId: string): string {
  const groupId = characterGroupId(table, purseId)
  if (!openJourneyOf(table, groupId)) return ''
  const who = isPartySplit(table) ? groupBadge(table, groupId).name : 'The party'
  return `${who} already has a journey planned. Finish or withdraw it first.`
}

/**
 * A coach's way as a character would go it with its group. A player's copy may lack the place, the map and some of the
 * group, so it comes with the answer. Companions whom players don't know ride for free: their fare would tell of them.
 */
export function coachTrip(
  table: CampaignTable,
  { trips, routes = [] }: Pick<ServiceProvider, 'trips' | 'routes'>,
  routeKey: string,
  purseId: string,
): CoachTrip | undefined {
  if (trips) {
    const trip = trips.find((each) => each.routeKey === routeKey && each.purseId === purseId)
    // What was booked on this device a moment ago, the room's answer doesn't know yet.
    return trip && { ...trip, blocked: trip.blocked || openJourneyReason(table, purseId) }
  }
  const route = routes.find(({ key }) => key === routeKey)
  if (!route) return undefined
  const destination = findById(readMarket(table.journal.market).locations, route.toLocationId)?.name
  const placeName = cutText(destination ?? 'the destination', 160)
  const passengers = groupTravellers(table, characterGroupId(table, purseId)).filter((purse) =>
    isCharacterVisible(table, purse),
  ).length
  const trip = { routeKey, purseId, placeName, passengers }
  const way = attempt(() => {
    const { mapId, points, legs, paceMilesPerDay: milesPerDay } = route
    if (!mapId || !points || !legs) refuse(`Coach to ${placeName}: the DM hasn't drawn this route yet.`)
    const map = findById(readWorld(table.journal.world).maps, mapId)
    if (!map) refuse(`Coach to ${placeName}: the route's map is gone.`)
    const planned = openJourneyReason(table, purseId)
    must(!planned, planned)
    must(passengers > 0, 'No one in the party can travel.')
    return measureJourneyRoute(map, { points, pace: { milesPerDay }, forcedMarchHours: 0 })
  })
  if (typeof way === 'string') return { ...trip, deciMiles: 0, blocked: way }
  return { ...trip, deciMiles: way.legDeciMiles.reduce((sum, length) => sum + length, 0), blocked: '' }
}
