import { recordsById } from '../../base/index-of-id.ts'
import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { type FleetState, readFleet } from '../../records/fleet/fleet-state.ts'
import type { CharacterPosition } from '../../records/party/character-position.ts'
import { readWorld, type WorldState } from '../../records/world/world-state.ts'

const positionsByPurse = remembered(
  (positions: WorldState['characterPositions']) => new Map(positions.map((position) => [position.purseId, position])),
)
const aboardByPurse = remembered(
  (aboard: FleetState['aboard']) => new Map(aboard.map((entry) => [entry.purseId, entry])),
)

/** The stored place of a character, if it has one of its own. */
export function storedPlacement(table: CampaignTable, purseId: string): CharacterPosition | undefined {
  return positionsByPurse(readWorld(table.journal.world).characterPositions).get(purseId)
}

/** Where a character is: as stored, else as its purse and its entry among the world's people say. */
export function characterPlacement(table: CampaignTable, purse: Pick<Purse, 'id' | 'nonParty'>): CharacterPosition {
  const npc = recordsById(readWorld(table.journal.world).npcs).get(purse.id)
  const placement = storedPlacement(table, purse.id) ?? {
    purseId: purse.id,
    inParty: !purse.nonParty,
    locationId: npc?.locationId ?? null,
    visible: npc?.visible ?? true,
    sheetVisible: !purse.nonParty,
  }
  const aboard = aboardByPurse(readFleet(table.journal.fleet).aboard).get(purse.id)
  return aboard ? { ...placement, shipId: aboard.propertyId, shipReturnInParty: aboard.returnInParty } : placement
}

/** Whether players see the character at all. */
export function isCharacterVisible(table: CampaignTable, purse: Purse): boolean {
  return characterPlacement(table, purse).visible
}

/** Whether somebody belongs to the party's company, be it that they went aboard a ship alone and come back to it. */
export function isInParty(table: CampaignTable, purse: Purse): boolean {
  const { inParty, shipReturnInParty = false } = characterPlacement(table, purse)
  return purse.kind === 'party' || inParty || shipReturnInParty
}

/** A character that the DM runs, or one of the world's people. */
export function isNpcCharacter(table: CampaignTable, purse: Purse): boolean {
  if (purse.kind !== 'character') return false
  return purse.control === 'npc' || recordsById(readWorld(table.journal.world).npcs).has(purse.id)
}

/** Whether a player's character has a place of its own: without a group, and free to go with one. */
export function isAlone(table: CampaignTable, purse: Purse): boolean {
  const { inParty, downtime, shipId } = characterPlacement(table, purse)
  return isPlayerCharacter(table, purse) && !inParty && !downtime && shipId === undefined
}

export function isPlayerCharacter(table: CampaignTable, purse: Purse): boolean {
  return purse.kind === 'character' && !isNpcCharacter(table, purse)
}

/** Whether a player answers for a character: nobody does for one that the DM plays or hides. */
export function playerAnswersFor(table: CampaignTable, purse: Purse): boolean {
  return isPlayerCharacter(table, purse) && isCharacterVisible(table, purse)
}

/**
 * Whether players know somebody as one of theirs, on a map and in a fight: their characters and companions, unless the DM
 * hides them. Another of the world's people may lie in wait for them.
 */
export function isHero(table: CampaignTable, purse: Purse): boolean {
  return isCharacterVisible(table, purse) && (isPlayerCharacter(table, purse) || isInParty(table, purse))
}
