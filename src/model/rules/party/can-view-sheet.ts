import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { characterPlacement, isInParty } from './character-placement.ts'
import { seatStandpoints } from './group-members.ts'
import { groupIsWithin } from './party-groups.ts'

/** Whether the DM keeps the sheet of one of their own characters from players, wherever they meet. */
export function isSheetClosed(table: CampaignTable, purse: Purse): boolean {
  return purse.control === 'npc' && !characterPlacement(table, purse).sheetVisible
}

/** Whose sheets somebody may open: the own ones, and those of the DM's characters who are around and willing to show it. */
export function canViewSheet(table: CampaignTable, purse: Purse, actor: Rights): boolean {
  if (actor.role === 'dm') return true
  const { visible, locationId } = characterPlacement(table, purse)
  if (!visible || isSheetClosed(table, purse)) return false
  if (actor.purseIds.includes(purse.id)) return true
  if (purse.control !== 'npc' || !purse.sheet) return false
  return (
    isInParty(table, purse) ||
    seatStandpoints(table, actor).some((groupId) => groupIsWithin(table, groupId, locationId))
  )
}
