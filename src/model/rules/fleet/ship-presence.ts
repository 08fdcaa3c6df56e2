import { findById } from '../../base/index-of-id.ts'
import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { Holding } from '../../records/items/holding.ts'
import { isLocationWithin } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { characterLocationId } from '../party/character-location.ts'
import { groupShipId, partyStandpoints } from '../party/group-members.ts'
import { groupPlace } from '../party/party-groups.ts'

type Property = Pick<Holding, 'id' | 'locationId'>

/** Knows where everybody is. */
const dm: Rights = { role: 'dm', purseIds: [] }

/**
 * Whether somebody is at a ship; no answer where the property is none. At sea, only those aboard are: the party, and its
 * funds, with anybody of it.
 */
export function isAtShip(
  table: CampaignTable,
  ship: Property,
  purseId?: string,
  actor: Rights = dm,
): boolean | undefined {
  const { vessels, aboard } = readFleet(table.journal.fleet)
  const vessel = vessels.find(({ propertyId }) => propertyId === ship.id)
  if (!vessel) return undefined
  if (aboard.some((entry) => entry.purseId === purseId && entry.propertyId === ship.id)) return true
  const isAboard = (standpoint: string) => groupShipId(table, standpoint) === ship.id
  if (!characterOf(table, purseId) && partyStandpoints(table, actor).some(isAboard)) return true
  return vessel.mode !== 'sailing' && isAtPlaceOf(table, ship, purseId, actor)
}

/** Whether a purse is where a property stands, or somewhere inside; a party fund is wherever the actor knows of anybody. */
export function isAtPlaceOf(
  table: CampaignTable,
  { locationId }: Pick<Property, 'locationId'>,
  purseId?: string,
  actor: Rights = dm,
): boolean {
  if (!locationId) return false
  const character = characterOf(table, purseId)
  const places = character
    ? [characterLocationId(table, character)]
    : partyStandpoints(table, actor).map((standpoint) => groupPlace(table, standpoint).locationId)
  return places.some((place) => isLocationWithin(readMarket(table.journal.market), place, locationId))
}

function characterOf({ purses }: CampaignTable, purseId = ''): Purse | undefined {
  const purse = findById(purses, purseId)
  return purse?.kind === 'character' ? purse : undefined
}
