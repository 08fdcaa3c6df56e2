import { compareNames } from '#model/base/compare-names.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { isInParty } from '#model/rules/party/character-placement.ts'
import type { Seat } from '#storage/device/seat.ts'

/** The purses that the party screen is about: a player's own, or all that travel with the party, by name. */
export function partyPurses(table: CampaignTable, { role, purseIds }: Seat): Purse[] {
  const isShown = (purse: Purse) => (role === 'player' ? purseIds.includes(purse.id) : isInParty(table, purse))
  return table.purses.filter(isShown).toSorted((a, b) => compareNames(a.name, b.name))
}
