import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { ServiceProvider } from '../../records/places/service-provider.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { isAtPlaceOf } from '../fleet/ship-presence.ts'
import { isNpcVisible } from '../npcs/npc-presence.ts'
import { characterPlacement, isCharacterVisible } from '../party/character-placement.ts'

type LocationId = string | null | undefined

/** Whether a character is nowhere to be met, whatever place it has: busy for some time, or at sea. */
export function isAwayFromPlaces(table: CampaignTable, purse: Pick<Purse, 'id' | 'nonParty'>): boolean {
  const { downtime, shipId, away = false } = characterPlacement(table, purse)
  const isAtSea = readFleet(table.journal.fleet).vessels.some(
    ({ propertyId, mode }) => propertyId === shipId && mode === 'sailing',
  )
  return away || downtime !== undefined || isAtSea
}

/** Whether somebody is at a place, or somewhere inside it, with time for people; a party fund is wherever the party is. */
export function isPresentAt(table: CampaignTable, locationId: LocationId, purseId: string): boolean {
  const purse = findById(table.purses, purseId)
  if (!purse || !locationId || (purse.kind === 'character' && isAwayFromPlaces(table, purse))) return false
  return isAtPlaceOf(table, { locationId }, purseId)
}

interface Ordered {
  purseId: string
  terms: { shopId: string; locationId: string }
}

/** Whether a customer can fetch what was made: where it was ordered, and in its shop, which may have moved since. */
export function canCollect(table: CampaignTable, { purseId, terms: { shopId, locationId } }: Ordered): boolean {
  const places = [locationId, findById(table.shops, shopId)?.locationId]
  return places.some((place) => isPresentAt(table, place, purseId))
}

/** Whether players find an NPC at a place, or somewhere inside it. */
export function npcPresentAt(table: CampaignTable, npcId: string, locationId: LocationId): boolean {
  const npc = findById(readWorld(table.journal.world).npcs, npcId)
  return npc !== undefined && isNpcVisible(npc, table) && isPresentAt(table, locationId, npcId)
}

/** Somebody whom a service can be ordered for. */
export function isPartyMember({ kind, nonParty, control }: Purse): boolean {
  return kind === 'character' && !nonParty && control !== 'npc'
}

/** The party's characters whom players know of, and who of them is where a service is given. */
export function partyMembersAtShop(
  table: CampaignTable,
  { shopId }: Pick<ServiceProvider, 'shopId'>,
): { purseId: string; name: string; here: boolean }[] {
  const locationId = findById(table.shops, shopId)?.locationId
  return table.purses
    .filter((purse) => isPartyMember(purse) && isCharacterVisible(table, purse))
    .map(({ id, name }) => ({ purseId: id, name, here: isPresentAt(table, locationId, id) }))
}
