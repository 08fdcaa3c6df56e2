import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { isPlayerCharacter } from '#model/rules/party/character-placement.ts'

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
