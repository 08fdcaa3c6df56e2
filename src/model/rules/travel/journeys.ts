import { deepFreeze } from '../../base/frozen.ts'
import { findById } from '../../base/index-of-id.ts'
import { cutText } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { type Journey, openJourneyStatuses } from '../../records/party/journey.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { groupBadge } from '../party/group-badge.ts'

type Campaign = Pick<CampaignTable, 'journal'>

export function journeysOf({ journal }: Campaign): readonly Journey[] {
  return journal.world?.journeys ?? []
}

export function journeyGroupId({ groupId = mainGroupId }: Pick<Journey, 'groupId'>): string {
  return groupId
}

/** The journey that a group plans or makes: it has one at a time. */
export function openJourneyOf(table: Campaign, groupId: string): Journey | undefined {
  return journeysOf(table).find((journey) => openJourneyStatuses.includes(journey.status) && isOf(journey, groupId))
}

/** The journey that a group is on: it can't be moved another way meanwhile. */
export function journeyUnderWay(table: Campaign, groupId?: string): Journey | undefined {
  return journeysOf(table).find((journey) => isUnderWay(journey) && isOf(journey, groupId))
}

export function isUnderWay({ status }: Pick<Journey, 'status'>): boolean {
  return status === 'active' || status === 'arrived'
}

function isOf(journey: Journey, groupId: string | undefined): boolean {
  return groupId === undefined || journeyGroupId(journey) === groupId
}

/** Empty for a point that is no place. */
export function journeyPlaceName({ journal }: Campaign, locationId: string | null | undefined): string {
  if (!locationId) return ''
  return findById(readMarket(journal.market).locations, locationId)?.name ?? 'an unknown place'
}

export function destinationName(table: Campaign, { destinationLocationId }: Journey): string {
  return journeyPlaceName(table, destinationLocationId) || 'a point on the map'
}

/** What the days are called in which it is made. Everybody reads it, also in what a party fund paid. */
export function journeyPlanName(table: CampaignTable, journey: Journey): string {
  const { name, hidden } = groupBadge(table, journey.groupId)
  return cutText(hidden ? `Journey of ${name}` : `Journey to ${destinationName(table, journey)}`, 100)
}

/** The DM said no. A journey that was reviewed before that is withdrawn, with a reason that a player's withdrawal lacks. */
export function isRefused({ status, reason }: Journey): boolean {
  return status === 'denied' || (status === 'cancelled' && reason !== undefined)
}

/** The campaign while these journeys are under way: whoever makes them is at no place. */
export function onTheRoad(table: CampaignTable, journeyIds: readonly string[]): CampaignTable {
  const { market, world } = table.journal
  const away = new Set(journeyIds.map((id) => journeyGroupId(findById(journeysOf(table), id) ?? {})))
  const groups = world?.groups?.map((group) => (away.has(group.id) ? { ...group, locationId: null } : group))
  return deepFreeze({
    ...table,
    journal: {
      ...table.journal,
      ...(market && away.has(mainGroupId) && { market: { ...market, currentLocationId: null } }),
      ...(world && groups && { world: { ...world, groups } }),
    },
  })
}
