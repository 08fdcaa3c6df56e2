import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { characterPlacement, isCharacterVisible, isInParty } from './character-placement.ts'
import { isExchangeTreasury } from './party-funds.ts'

/** Whether somebody plays a character that travels with the party, leaving one purse out of the question. */
export function controlsPartyCharacter(table: CampaignTable, actor: Rights, exceptPurseId?: string): boolean {
  if (actor.role === 'dm') return true
  return table.purses.some((purse) => {
    if (purse.id === exceptPurseId || !actor.purseIds.includes(purse.id)) return false
    if (purse.kind !== 'character' || purse.control === 'npc') return false
    return isCharacterVisible(table, purse) && isInParty(table, purse)
  })
}

/** Whether the party may count the money of a companion whom the DM runs. */
export function canSeeCompanionFunds(table: CampaignTable, purse: Purse, actor: Rights): boolean {
  if (actor.role === 'dm') return true
  const world = readWorld(table.journal.world)
  if (!world.companionFundsVisible || purse.kind !== 'character' || purse.control !== 'npc') return false
  if (isExchangeTreasury(table, purse.id)) return false
  const { visible, downtime } = characterPlacement(table, purse)
  const isKnown = visible && world.npcs.every((npc) => npc.id !== purse.id || npc.visible)
  return isKnown && isInParty(table, purse) && !downtime && controlsPartyCharacter(table, actor, purse.id)
}
