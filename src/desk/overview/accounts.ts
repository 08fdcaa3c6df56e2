import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { isInParty } from '#model/rules/party/character-placement.ts'
import { partyPurses } from '#party/party-purses.ts'
import type { Seat } from '#storage/device/seat.ts'

/** The purses whose money the overview adds up: all that travel with the party, or a player's characters there. */
export function treasuryPurses(table: CampaignTable, seat: Seat): Purse[] {
  const purses = partyPurses(table, seat)
  return seat.role === 'dm' ? purses : purses.filter((purse) => purse.kind === 'character' && isInParty(table, purse))
}
