import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { isInParty, isPlayerCharacter } from '#model/rules/party/character-placement.ts'
import { isExchangeTreasury } from '#model/rules/party/party-funds.ts'

export interface Recipient {
  id: string
  name: string
}

/** Whom somebody can give to. A player's copy knows the others by name only. */
export function giveRecipients(table: CampaignTable, isDm: boolean, fromId?: string): Recipient[] {
  const named = readWorld(table.journal.world).partyCharacters
  const everybody: readonly Recipient[] = isDm
    ? table.purses
    : (named ?? table.purses.filter((purse) => isPlayerCharacter(table, purse)))
  return everybody.filter(({ id }) => id !== fromId).toSorted((a, b) => a.name.localeCompare(b.name))
}

/** Who is away from the party and still has goods: what can't be returned to it, such as a property, is given. */
export function giversAway(table: CampaignTable): Purse[] {
  const holders = new Set(table.holdings.map(({ purseId }) => purseId))
  return table.purses
    .filter((purse) => holders.has(purse.id) && !isInParty(table, purse) && !isExchangeTreasury(table, purse.id))
    .toSorted((a, b) => a.name.localeCompare(b.name))
}
