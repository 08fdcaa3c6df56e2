import { clamp } from '../../base/clamp.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Encounter } from '../../records/encounters/encounter.ts'
import { isInParty, isPlayerCharacter } from '../party/character-placement.ts'

/** Whom a new encounter is measured against: those with the party, as far as their sheets tell a level. */
export function planForParty(table: CampaignTable | undefined): Partial<Pick<Encounter, 'partySize' | 'level'>> {
  const party = table?.purses.filter((purse) => isPlayerCharacter(table, purse) && isInParty(table, purse)) ?? []
  const levels = party.flatMap(({ sheet }) => (sheet && Number.isFinite(sheet.level) ? [sheet.level] : []))
  if (levels.length === 0) return {}
  const usual = Math.round(levels.reduce((sum, level) => sum + level, 0) / levels.length)
  return { partySize: Math.min(party.length, 20), level: clamp(usual, 1, 20) }
}
