import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { characterPlacement } from './character-placement.ts'
import { activeGroupId, groupPlace } from './party-groups.ts'

/** Where a character is by now: with its group while it travels with the party, else at a place of its own. */
export function characterLocationId(table: CampaignTable, purse: Pick<Purse, 'id' | 'nonParty'>): string | null {
  const { inParty, shipId, locationId, groupId } = characterPlacement(table, purse)
  return inParty && shipId === undefined ? groupPlace(table, activeGroupId(table, groupId)).locationId : locationId
}
