import { findById } from '../../base/index-of-id.ts'
import type { Actor, Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { characterPlacement, isCharacterVisible, storedPlacement } from './character-placement.ts'
import { type GroupBadge, groupBadge } from './group-badge.ts'
import { groupMembers, groupShipId, isNowhere, seatStandpoints } from './group-members.ts'
import { atGroupLocation, shopTradeObstacle } from './reach.ts'
import { isOnTheRoad } from '../world/zone-travel.ts'
import { activeGroupId, groupPlace, isApart, isPartySplit, partyGroupIds, standpointOf } from './party-groups.ts'

/** One group as somebody sees it. */
export interface GroupSummary extends GroupBadge {
  /** Where it is, in words. */
  where: string
  locationId: string | null
  /** It is on the road or at sea. */
  travelling: boolean
  members: readonly Purse[]
  /** Open shops within its reach that stand somewhere. */
  shops: number
}

/** The main group first, then those that split off. */
export function groupSummaries(table: CampaignTable, { role }: Pick<Actor, 'role'>): GroupSummary[] {
  const openShops = table.shops.filter((shop) => shop.locationId && !shopTradeObstacle(shop, table))
  return partyGroupIds(table).map((groupId) => {
    const all = groupMembers(table, groupId)
    const { locationId } = groupPlace(table, groupId)
    return {
      ...groupBadge(table, groupId),
      where: groupPlaceLabel(table, groupId),
      locationId,
      travelling: isOnTheRoad(table, groupId) || isNowhere(table, groupId),
      members: role === 'dm' ? all : all.filter((purse) => isCharacterVisible(table, purse)),
      shops: openShops.filter((shop) => atGroupLocation(shop, table, [groupId])).length,
    }
  })
}

/** The own groups of a seat and those of the others, and where its characters are who travel with none. */
export function myAndOtherGroups(table: CampaignTable, seat: Rights) {
  const own = seatStandpoints(table, seat)
  const groups = groupSummaries(table, seat)
  return {
    mine: groups.filter(({ id }) => own.includes(id)),
    others: groups.filter(({ id }) => !own.includes(id)),
    away: own.filter(isApart).map((id) => ({
      id,
      ship: groupShipName(table, id),
      where: groupPlaceLabel(table, id),
    })),
  }
}

export function groupPlaceLabel(table: CampaignTable, groupId: string): string {
  const { locationId, position } = groupPlace(table, groupId)
  if (position) return position.description || 'On the road'
  const ship = locationId === null && groupShipName(table, groupId)
  if (ship) return `At sea · ${ship}`
  return placePath(table, locationId) || 'No particular place'
}

/** The ship that those at a standpoint are aboard. Of somebody else's, a player's copy has no more than the name. */
export function groupShipName(table: CampaignTable, groupId: string): string | undefined {
  const shipId = groupShipId(table, groupId)
  if (shipId !== undefined) return findById(table.holdings, shipId)?.name ?? 'a ship'
  if (groupId === mainGroupId) return undefined
  const passenger = table.purses.find(
    ({ id }) => storedPlacement(table, id)?.shipName && standpointOf(table, id) === groupId,
  )
  return passenger && storedPlacement(table, passenger.id)?.shipName
}

/** "Stormport · Docks": the region is known to everybody who is in it. */
export function placePath({ journal }: Pick<CampaignTable, 'journal'>, locationId: string | null): string {
  const chain = locationChain(readMarket(journal.market), locationId)
  const named = chain.length > 1 ? chain.filter(({ kind }) => kind !== 'region') : chain
  return named.map(({ name }) => name).join(' · ')
}

/**
 * Those who travel with no group: on downtime, aboard a ship, or somewhere on their own, such as a mule at its stable. People
 * & NPCs lists the world's people.
 */
export function awayCharacters(table: CampaignTable): Purse[] {
  return table.purses.filter((purse) => {
    if (purse.kind !== 'character') return false
    const { inParty, downtime, shipId } = characterPlacement(table, purse)
    return !inParty && (!purse.nonParty || downtime !== undefined || shipId !== undefined)
  })
}

/** What somebody on downtime comes back to; empty for those who don't come back to the party. */
export function downtimeReturnLabel(table: CampaignTable, purse: Purse): string {
  const { downtime } = characterPlacement(table, purse)
  if (!downtime?.returnInParty) return ''
  return isPartySplit(table) ? groupBadge(table, activeGroupId(table, downtime.returnGroupId)).name : 'the party'
}
