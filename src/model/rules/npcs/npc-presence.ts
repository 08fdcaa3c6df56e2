import { findById } from '../../base/index-of-id.ts'
import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Npc } from '../../records/npcs/npc.ts'
import { characterPlacement, playerAnswersFor } from '../party/character-placement.ts'
import { groupShipId, seatStandpoints } from '../party/group-members.ts'
import { activeGroupId, groupIsWithin, positionGroupId } from '../party/party-groups.ts'

type KnownNpc = Pick<Npc, 'id' | 'visible'>

export function isNpcVisible(npc: KnownNpc, table: CampaignTable): boolean {
  return npc.visible && characterPlacement(table, npc).visible
}

/** Whether somebody meets an NPC from one of these standpoints: on the way together, aboard one ship, or at a place around. */
export function npcPresentForGroups(npc: KnownNpc, table: CampaignTable, groupIds: readonly string[]): boolean {
  if (!isNpcVisible(npc, table)) return false
  const purse = findById(table.purses, npc.id) ?? npc
  const position = characterPlacement(table, purse)
  if (position.inParty) return groupIds.includes(activeGroupId(table, positionGroupId(position)))
  return groupIds.some(
    (groupId) =>
      groupIsWithin(table, groupId, position.locationId) ||
      (position.shipId !== undefined && groupShipId(table, groupId) === position.shipId),
  )
}

/** Whether somebody may speak as an NPC. */
export function controlsNpc(npc: Pick<Npc, 'controllerPurseId'>, actor: Rights): boolean {
  return actor.role === 'dm' || (npc.controllerPurseId !== null && actor.purseIds.includes(npc.controllerPurseId))
}

/** Whether a player speaks for an NPC. */
export function hasSpeaker({ controllerPurseId }: Pick<Npc, 'controllerPurseId'>, table: CampaignTable): boolean {
  const speaker = findById(table.purses, controllerPurseId ?? '')
  return speaker !== undefined && playerAnswersFor(table, speaker)
}

/** The same for one who also meets it: from anywhere else, they hear nothing of what it is told or offered. */
export function isSpeakerThere(npc: KnownNpc & Pick<Npc, 'controllerPurseId'>, table: CampaignTable): boolean {
  const purseIds = [npc.controllerPurseId ?? '']
  return hasSpeaker(npc, table) && npcPresentForGroups(npc, table, seatStandpoints(table, { role: 'player', purseIds }))
}
