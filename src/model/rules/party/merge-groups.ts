import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { hasPendingDowntime } from '../finance/pending-downtime.ts'
import { distance } from '../maps/distance.ts'
import { inSameSquare, snapRadius } from '../maps/measure.ts'
import { journeyUnderWay } from '../travel/journeys.ts'
import { isOnTheRoad } from '../world/zone-travel.ts'
import { groupBadge } from './group-badge.ts'
import { placePath } from './group-summaries.ts'
import { groupPlace } from './party-groups.ts'
import { allOverlap } from './reach.ts'

/** Why groups can't merge now; empty when they can. */
export function mergeProblem(table: CampaignTable, groupIds: readonly string[]): string {
  if (groupIds.length < 2) return 'Choose at least two groups.'
  if (hasPendingDowntime(table)) return 'Approve or cancel pending downtime before merging groups.'
  for (const groupId of groupIds) {
    const { name } = groupBadge(table, groupId)
    if (journeyUnderWay(table, groupId)) return `Merge waits: ${name} is on a journey.`
    if (waitsOnTheRoad(table, groupId, groupIds)) return `Merge waits: ${name} is on the road.`
  }
  const places = groupIds.map((groupId) => groupPlace(table, groupId).locationId)
  if (allOverlap(table, places)) return ''
  const whereabouts = groupIds.map((groupId, index) => {
    const path = placePath(table, places[index] ?? null)
    return `${groupBadge(table, groupId).name} ${path ? `is at ${path}` : 'has no place'}`
  })
  return `Merge needs the groups at the same place. ${whereabouts.join('; ')}.`
}

/** Out in the land, groups can only merge where they stand together, such as one that split off there or came back. */
export function waitsOnTheRoad(table: CampaignTable, groupId: string, groupIds: readonly string[]): boolean {
  return isOnTheRoad(table, groupId) && !groupIds.every((id) => isBeside(table, groupId, id))
}

/** A way back ends in the middle of a square, or where the finger was: hardly ever at the very point where others wait. */
function isBeside(table: CampaignTable, groupId: string, otherId: string): boolean {
  const { mapId, x = 0, y = 0 } = groupPlace(table, groupId).position ?? {}
  const other = { x: 0, y: 0, ...groupPlace(table, otherId).position }
  if (mapId !== other.mapId) return false
  const grid = findById(readWorld(table.journal.world).maps, mapId ?? '')?.grid
  return (grid && inSameSquare(grid, { x, y }, other)) || distance(other.x - x, other.y - y) <= snapRadius
}

/** Where groups that merge are together: the place that contains the others. */
export function broadestPlace(table: CampaignTable, groupIds: readonly string[]): string | null {
  const market = readMarket(table.journal.market)
  const depth = (locationId: string) => locationChain(market, locationId).length
  return groupIds
    .map((groupId) => groupPlace(table, groupId).locationId)
    .reduce((kept, next) => (kept !== null && next !== null && depth(kept) <= depth(next) ? kept : next))
}
