import { clamp } from '../../base/clamp.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Encounter } from '../../records/encounters/encounter.ts'
import { isBlankSheet } from '../characters/character-sheet-view.ts'
import { isInParty, isPlayerCharacter } from '../party/character-placement.ts'
import { leftAside } from '../party/sample-characters.ts'

/** Whom a new encounter is measured against: those who would join it, as far as their sheets tell a level. */
export function planForParty(table: CampaignTable | undefined): Partial<Pick<Encounter, 'partySize' | 'level'>> {
  if (!table) return {}
  const aside = leftAside(table)
  const party = table.purses.filter(
    (purse) => isPlayerCharacter(table, purse) && isInParty(table, purse) && !aside.includes(purse),
  )
  const sheets = party.flatMap(({ sheet }) => sheet ?? [])
  if (sheets.length === 0) return {}
  // Each sheet begins at level 1, also that of somebody whom a fight gave one for their hit points.
  const levels = sheets.flatMap((sheet) => (sheet.level > 1 || !isBlankSheet(sheet) ? sheet.level : []))
  const usual = Math.round(levels.reduce((sum, level) => sum + level, 0) / Math.max(1, levels.length))
  return { partySize: Math.min(party.length, 20), level: clamp(usual, 1, 20) }
}
