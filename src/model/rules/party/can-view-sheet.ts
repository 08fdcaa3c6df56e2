import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { characterPlacement } from './character-placement.ts'
import { actorGroupIds } from './group-members.ts'
import { groupIsWithin } from './party-groups.ts'

/** Whose sheets somebody may open: the own ones, and those of the DM's characters who are around and willing to show it. */
export function canViewSheet(table: CampaignTable, purse: Purse, actor: Pick<Actor, 'role' | 'purseIds'>): boolean {
  if (actor.role === 'dm') return true
  const { visible, sheetVisible, inParty, locationId } = characterPlacement(table, purse)
  if (!visible || (purse.control === 'npc' && !sheetVisible)) return false
  if (actor.purseIds.includes(purse.id)) return true
  if (purse.control !== 'npc' || !purse.sheet) return false
  return inParty || actorGroupIds(table, actor).some((groupId) => groupIsWithin(table, groupId, locationId))
}
