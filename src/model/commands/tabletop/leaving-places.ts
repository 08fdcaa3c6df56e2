import { refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { isCharacterVisible } from '../../rules/party/character-placement.ts'
import { shownCombat } from '../../rules/maps/movement.ts'
import { mapPlaceKey } from '../../rules/world/place-keys.ts'
import type { GroupChange, ZoneTravelCheck } from '../../rules/world/zone-travel.ts'
import type { ApplyOptions } from '../apply-options.ts'
import type { CommandContext } from '../command-context.ts'

/** A character that players may know of. */
export function shownCharacter(context: CommandContext, purseId: string): Purse {
  const purse = context.shownPurse(purseId)
  return purse?.kind === 'character' && isCharacterVisible(context.before, purse)
    ? purse
    : refuse('This character is unavailable.')
}

/** Whether a move takes a character away from its group. */
export function isGroupChange(check: ZoneTravelCheck): check is GroupChange {
  return check.kind === 'join' || check.kind === 'split'
}

type FightOptions = Pick<ApplyOptions, 'mapCombat' | 'preview'>

/** The map on which a fight goes on. One shows it long after it is over, which only the room itself can tell. */
export function foughtMapId(table: CampaignTable, { mapCombat, preview = false }: FightOptions): string | undefined {
  const isOver = mapCombat ? mapCombat !== 'unavailable' && mapCombat.status === 'concluded' : preview
  return isOver ? undefined : shownCombat(table)?.mapId
}

/** Whether a fight is played at a place. */
export function isFoughtAt(table: CampaignTable, options: FightOptions, key: string): boolean {
  const mapId = foughtMapId(table, options)
  return mapId !== undefined && mapPlaceKey(table, mapId) === key
}

/** Why a player can't leave the group by themselves; nothing if they can, or don't leave it. */
export function splitRequestMessage(
  check: ZoneTravelCheck,
  character: string,
  map: string,
  { zoneRequestsUnsupported = false }: Pick<ApplyOptions, 'zoneRequestsUnsupported'>,
): string | undefined {
  if (!isGroupChange(check) || check.rule.allow) return undefined
  if (check.rule.rule === 'block') {
    const move = check.kind === 'join' ? 'go' : 'split off'
    return `The DM is keeping the party together here. Ask your DM if ${character} should ${move} to ${map}.`
  }
  if (zoneRequestsUnsupported) return 'Update Coinreckoner to vote on or request party splits.'
  return `Going to ${map} would split ${character} off: ask the party first.`
}
