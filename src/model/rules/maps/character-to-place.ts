/*
 * Finds a character that a player may put on a map without asking anybody. The map and the
 * player's rights are checked first, then the player's purses one by one, and last whether the way
 * from where the character is now needs no one's consent.
 */
import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { isCharacterVisible } from '../party/character-placement.ts'
import { characterPlace, checkZoneTravel, mapOfCharacter } from '../world/zone-travel.ts'
import { isFightOn } from './follow-trip.ts'
import { mapMovementMode, unlockedPurseIds } from './movement.ts'
import { accessibleMaps } from './record-spots.ts'
import { seesNothing } from './sight.ts'
import { tokenOf } from './token-squares.ts'

/** The first of a player's characters who has no token on a map yet and may put one there. */
export function characterToPlace(table: CampaignTable, map: MapRecord, actor: Rights): Purse | undefined {
  // A DM gets nothing here, and neither does a player on a map without a grid or with a movement
  // mode other than auto.
  if (!map.grid || actor.role !== 'player' || mapMovementMode(map) !== 'auto') return undefined
  // Only a square that is seen can be chosen.
  if (seesNothing(map)) return undefined
  const free = unlockedPurseIds(map, actor)
  // The order of the table decides between several. The travel check stands last, so it runs only
  // for characters that pass all the others.
  return table.purses.find(
    (purse) =>
      purse.kind === 'character' &&
      free.includes(purse.id) &&
      !tokenOf(map, purse.id) &&
      !map.tabletop?.coveredPurseIds?.includes(purse.id) &&
      isCharacterVisible(table, purse) &&
      mayComeAlone(table, purse, map, actor),
  )
}

/** Whether nobody has a word in it. */
function mayComeAlone(table: CampaignTable, purse: Purse, map: MapRecord, actor: Rights): boolean {
  // The target map is left out, so that whatever is found as the origin is another map.
  const others = accessibleMaps(table, actor).filter(({ id }) => id !== map.id)
  const from = mapOfCharacter(table, others, purse.id)
  // A character whose place is unknown leaves nothing behind, so neither travel rules nor a fight
  // hold them back.
  if (characterPlace(table, purse.id, from?.id).kind === 'unknown') return true
  const check = checkZoneTravel(table, purse, map.id, from?.id)
  if (check.kind === 'same') return true
  // Joining or splitting needs a rule that allows it outright: any value but true says no. Even
  // then a fight on the map they would leave keeps them there.
  return (
    (check.kind === 'join' || check.kind === 'split') && check.rule.allow === true && !(from && isFightOn(table, from))
  )
}
