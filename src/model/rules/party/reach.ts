import { findById } from '../../base/index-of-id.ts'
import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { isAtMarketLocation, locationChain } from '../../records/places/location-chain.ts'
import { type MarketState, readMarket } from '../../records/places/market-state.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { groupBadge } from './group-badge.ts'
import { groupShipId, isNowhere, purseStandpoints } from './group-members.ts'
import {
  groupHasMapPosition,
  groupIsWithin,
  groupMarket,
  isApart,
  isPartySplit,
  partyGroupIds,
  purseGroupId,
  standpointOf,
} from './party-groups.ts'

/** Whether a record is within reach from one of these standpoints. */
export function atGroupLocation(
  record: { readonly locationId?: string | null },
  table: CampaignTable,
  groupIds: readonly string[] = partyGroupIds(table),
): boolean {
  return groupIds.some((groupId) => {
    const isOnRoad = groupHasMapPosition(table, groupId)
    return !isNowhere(table, groupId) && isAtMarketLocation(record, groupMarket(table, groupId), isOnRoad)
  })
}

/** Whether one of these groups stands at a place, or at one inside it, and not out on a map. */
export function groupAtLocation(
  table: CampaignTable,
  locationId: string | null | undefined,
  groupIds: readonly string[],
): boolean {
  if (!locationId) return false
  return groupIds.some((groupId) => !groupHasMapPosition(table, groupId) && groupIsWithin(table, groupId, locationId))
}

/** Whether these places are one within the other. */
export function allOverlap(table: CampaignTable, places: readonly (string | null)[]): boolean {
  const market = readMarket(table.journal.market)
  return places.every((a, index) => places.slice(index + 1).every((b) => locationsOverlap(market, a, b)))
}

/** A black-market vendor is there only while the DM shows them. */
export function isVendorHidden({ blackMarket }: Pick<Shop, 'blackMarket'>, { journal }: CampaignTable): boolean {
  return blackMarket === true && !readWorld(journal.world).blackMarketActive
}

/** Why a shop trades with nobody now, not even with the DM. */
export function shopTradeObstacle(shop: Shop, table: CampaignTable): string | undefined {
  if (isVendorHidden(shop, table)) return 'This black-market vendor is hidden.'
  return shop.closed ? 'This shop is closed.' : undefined
}

/** Whether players of these groups can go to a shop. */
export function shopVisitable(
  shop: Pick<Shop, 'blackMarket' | 'locationId'>,
  table: CampaignTable,
  groupIds?: readonly string[],
): boolean {
  if (isVendorHidden(shop, table)) return false
  return atGroupLocation(shop, table, groupIds)
}

const atSea =
  "This character is aboard a ship away from the party market. Trade at the ship's port through reviewed manager orders or ask the DM to review the party location."

/** Why a purse can't get to a shop or property: "This shop isn't where Ana's group (Scouts) is." */
export function reachRefusal(table: CampaignTable, purseId: string, label: string): string {
  const standpoint = standpointOf(table, purseId)
  if (standpoint !== undefined && groupShipId(table, standpoint) !== undefined && isNowhere(table, standpoint))
    return atSea
  const purse = findById(table.purses, purseId)
  if (purse && isApart(standpoint)) return `${label} isn't where ${purse.name} is.`
  const groupId = isPartySplit(table) ? purseGroupId(table, purseId) : undefined
  if (!groupId) return `${label} is not available at the party's current location.`
  return `${label} isn't where ${purse?.name ?? 'this character'}'s group (${groupBadge(table, groupId).name}) is.`
}

/** Why this purse of a seat can't trade for something from where it is; nothing if it can. The DM trades everywhere. */
export function reachObstacle(
  table: CampaignTable,
  seat: Rights,
  purseId: string,
  record: { readonly locationId?: string | null },
  label = 'This shop',
): string | undefined {
  const isReached = () => atGroupLocation(record, table, purseStandpoints(table, purseId, seat.purseIds))
  return seat.role === 'dm' || isReached() ? undefined : reachRefusal(table, purseId, label)
}

/** Whether one place is the other, or lies in it. Those who are at no particular place are together, too. */
export function locationsOverlap(market: MarketState, a: string | null, b: string | null): boolean {
  if (a === null || b === null) return a === b
  const contains = (outer: string, inner: string) => locationChain(market, inner).some(({ id }) => id === outer)
  return a === b || contains(a, b) || contains(b, a)
}
