import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { Faction, FactionTier } from '../../records/factions/faction.ts'
import { isCharacterVisible, isInParty, isPlayerCharacter } from '../party/character-placement.ts'
import { isExchangeTreasury } from '../party/party-funds.ts'

/** The characters by whom factions judge the party. */
export const renownCharacters = remembered((table: CampaignTable): Purse[] =>
  table.purses.filter(
    (purse) =>
      !purse.nonParty &&
      isPlayerCharacter(table, purse) &&
      !isExchangeTreasury(table, purse.id) &&
      isInParty(table, purse) &&
      isCharacterVisible(table, purse),
  ),
)

/** What a faction thinks of a character, and owes it. */
export function factionStanding(
  { standing }: Pick<Faction, 'standing'>,
  purseId: string,
): { renown: number; favor: number } {
  const [renown, favor] = (Object.hasOwn(standing, purseId) && standing[purseId]) || [0, 0]
  return { renown, favor }
}

/** The middle one; between two, the half way towards nothing. */
export function medianRenown(renowns: readonly number[]): number {
  const ascending = renowns.toSorted((a, b) => a - b)
  const middle = ascending.length / 2
  const [low = 0, high = 0] = [ascending[Math.ceil(middle) - 1], ascending[Math.floor(middle)]]
  // Adding nought makes the negative nought an ordinary one, which JSON can tell.
  return Math.trunc((low + high) / 2) + 0
}

/** The highest step that a renown reaches; the lowest one starts at the worst renown there is. */
export function factionTierFor(tiers: readonly FactionTier[], renown: number): FactionTier {
  return tiers.reduce((reached, tier) => (renown >= tier.min ? tier : reached))
}

/** Where the party stands with a faction. A player's copy tells it, since it lacks the others' renown. */
export function partyFactionTier(table: CampaignTable, faction: Faction): { tier: FactionTier; renown?: number } {
  const { party, tiers } = faction
  if (party) {
    const { tier, renown } = party
    const told = tiers.find(({ id }) => id === tier) ?? factionTierFor(tiers, renown ?? 0)
    return { tier: told, ...(renown !== undefined && { renown }) }
  }
  const renown = medianRenown(renownCharacters(table).map(({ id }) => factionStanding(faction, id).renown))
  return { tier: factionTierFor(tiers, renown), renown }
}

/** "+40", "−40". */
export function signedChangeText(change: number): string {
  return `${change < 0 ? '\u2212' : '+'}${Math.abs(change)}`
}

/** "40", "−40". */
export function renownText(renown: number): string {
  return renown < 0 ? signedChangeText(renown) : String(renown)
}
