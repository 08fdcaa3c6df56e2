import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { characterPlacement } from './character-placement.ts'
import { actorGroupIds } from './group-members.ts'
import { groupPlace } from './party-groups.ts'

/** Whose sheets somebody may open: the own ones, and those of the DM's characters who are around and willing to show it. */
export function canViewSheet(table: CampaignTable, purse: Purse, actor: Pick<Actor, 'role' | 'purseIds'>): boolean {
  if (actor.role === 'dm') return true
  const { visible, sheetVisible, inParty, locationId } = characterPlacement(table, purse)
  if (!visible || (purse.control === 'npc' && !sheetVisible)) return false
  if (actor.purseIds.includes(purse.id)) return true
  if (purse.control !== 'npc' || !purse.sheet) return false
  const market = readMarket(table.journal.market)
  return (
    inParty ||
    actorGroupIds(table, actor).some((groupId) =>
      locationChain(market, groupPlace(table, groupId).locationId).some((location) => location.id === locationId),
    )
  )
}
