import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { characterPlacement, isPlayerCharacter } from '../party/character-placement.ts'
import { activeGroupId } from '../party/party-groups.ts'

/** The group that a character goes with on foot; none for those who are away, aboard a ship or busy. */
export function walkingGroupId(table: CampaignTable, purse: Purse): string | undefined {
  const { inParty, shipId, downtime, groupId } = characterPlacement(table, purse)
  return inParty && shipId === undefined && !downtime ? activeGroupId(table, groupId) : undefined
}

/** Who goes along when a group travels, the DM's companions included. */
export function groupTravellers(table: CampaignTable, groupId = mainGroupId): Purse[] {
  return table.purses.filter((purse) => purse.kind === 'character' && walkingGroupId(table, purse) === groupId)
}

/** The players' characters who don't, as far as players know of them. */
export function charactersStayingBehind(table: CampaignTable, groupId = mainGroupId): Purse[] {
  return table.purses.filter(
    (purse) =>
      isPlayerCharacter(table, purse) &&
      characterPlacement(table, purse).visible &&
      walkingGroupId(table, purse) !== groupId,
  )
}
