import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { CharacterPosition } from '../../records/party/character-position.ts'
import { mainGroupId, type PartyGroup } from '../../records/party/party-group.ts'
import type { PartyPosition } from '../../records/party/party-position.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import { type MarketState, readMarket } from '../../records/places/market-state.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { characterPlacement, storedPlacement } from './character-placement.ts'

type GroupId = string | undefined

/** Every group that ever split off, merged ones included. */
export function partyGroups(table: CampaignTable): readonly PartyGroup[] {
  return readWorld(table.journal.world).groups ?? []
}

export function activeGroups(table: CampaignTable): PartyGroup[] {
  return partyGroups(table).filter((group) => group.status === 'active')
}

export function isPartySplit(table: CampaignTable): boolean {
  return partyGroups(table).some((group) => group.status === 'active')
}

/** The main group, then the active ones. */
export function partyGroupIds(table: CampaignTable): string[] {
  return [mainGroupId, ...activeGroups(table).map((group) => group.id)]
}

/** The group that an id stands for by now: a merged group lives on in the one it joined. */
export function activeGroupId(table: CampaignTable, groupId: GroupId): string {
  const seen = new Set<string>()
  let next = groupId ?? mainGroupId
  while (next !== mainGroupId && !seen.has(next)) {
    seen.add(next)
    const group = partyGroups(table).find((candidate) => candidate.id === next)
    if (!group) return mainGroupId
    if (group.status === 'active') return group.id
    next = group.mergedInto ?? mainGroupId
  }
  return mainGroupId
}

export function positionGroupId(position: Pick<CharacterPosition, 'inParty' | 'groupId'>): GroupId {
  return position.inParty ? (position.groupId ?? mainGroupId) : undefined
}

/** The group a purse's character travels with; none for those who don't. */
export function purseGroupId(table: CampaignTable, purseId: string): GroupId {
  const position = storedPlacement(table, purseId)
  if (position) return positionGroupId(position)
  const purse = findById(table.purses, purseId)
  return purse?.kind === 'character' && !purse.nonParty ? mainGroupId : undefined
}

/** The group that somebody travels with by now; whoever has none counts for the main one. */
export function currentGroupId(table: CampaignTable, purseId: string): string {
  return activeGroupId(table, purseGroupId(table, purseId))
}

export interface GroupPlace {
  locationId: string | null
  position?: PartyPosition | undefined
}

const [atPlace, aboardShip] = ['at:', 'aboard:'] as const

/**
 * From where a character reaches people, shops and all else: its group, or, for whoever is elsewhere without one, a
 * ship, a place or nowhere. Whoever asks for a group's place or reach can ask for this one's. None for funds, and for
 * those of whom nobody has said where they are.
 */
export function standpointOf(table: CampaignTable, purseId: string): GroupId {
  const groupId = purseGroupId(table, purseId)
  if (groupId) return activeGroupId(table, groupId)
  const purse = findById(table.purses, purseId)
  if (purse?.kind !== 'character') return undefined
  const { shipId, locationId, downtime, away } = characterPlacement(table, purse)
  if (shipId !== undefined) return aboardShip + shipId
  return locationId !== null || downtime || away ? atPlace + (locationId ?? '') : undefined
}

/** The ship on which somebody stands who is aboard without a group. */
export function standpointShipId(standpoint: string): string | undefined {
  return standpoint.startsWith(aboardShip) ? standpoint.slice(aboardShip.length) : undefined
}

/** Whether a standpoint is that of somebody without a group. */
export function isApart(standpoint: GroupId): standpoint is string {
  return standpoint?.startsWith(atPlace) === true || standpoint?.startsWith(aboardShip) === true
}

/** Where a group stands, or somebody without one: at a place, or somewhere out on a map. */
export function groupPlace(table: CampaignTable, groupId: GroupId): GroupPlace {
  if (isApart(groupId)) {
    const shipId = standpointShipId(groupId)
    if (shipId === undefined) return { locationId: groupId.slice(atPlace.length) || null }
    return { locationId: findById(table.holdings, shipId)?.locationId ?? null }
  }
  const group = activeGroups(table).find((candidate) => candidate.id === groupId)
  if (group) return { locationId: group.locationId, position: group.position }
  const { partyPosition } = readWorld(table.journal.world)
  return { locationId: readMarket(table.journal.market).currentLocationId, position: partyPosition }
}

/** The campaign's places as seen from where a group stands. */
export function groupMarket(table: CampaignTable, groupId: GroupId): MarketState {
  const market = readMarket(table.journal.market)
  const { locationId } = groupPlace(table, groupId)
  return locationId === market.currentLocationId ? market : { ...market, currentLocationId: locationId }
}

export function groupHasMapPosition(table: CampaignTable, groupId: GroupId): boolean {
  return groupPlace(table, groupId).position !== undefined
}

/** Whether a group stands at a place, or at one inside it. */
export function groupIsWithin(table: CampaignTable, groupId: GroupId, locationId: string | null): boolean {
  const chain = locationChain(readMarket(table.journal.market), groupPlace(table, groupId).locationId)
  return chain.some((location) => location.id === locationId)
}

/** Whether the DM hasn't said yet where anybody of the party is. */
export function isPartyNowhere(table: CampaignTable): boolean {
  return partyGroupIds(table).every((groupId) => {
    const { locationId, position } = groupPlace(table, groupId)
    return locationId === null && position === undefined
  })
}
