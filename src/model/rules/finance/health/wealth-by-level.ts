import type { CampaignTable } from '../../../records/campaign-table.ts'
import { characterSheetView, importedSheetOf } from '../../characters/character-sheet-view.ts'
import { partyNetWorth, partyScope } from './party-worth.ts'

interface WealthComparison {
  characters: { purseId: string; name: string; level: number; guideCopper: number }[]
  guideCopper: number
  worthCopper: number
}

/** What the open rules give a character on average who begins at a level. */
export function srdStartingGoldCopper(level: number): number {
  if (level >= 17) return 2_137_500
  if (level >= 11) return 637_500
  return level >= 5 ? 63_750 : 0
}

/** What the party owns beside what characters of its levels are expected to. */
export function wealthComparison(
  table: CampaignTable,
  guide: (level: number) => number = srdStartingGoldCopper,
): WealthComparison {
  const scope = partyScope(table)
  const characters = table.purses
    .filter(({ id, kind }) => kind === 'character' && scope.has(id))
    .map((purse) => {
      const level = Number(characterSheetView(purse, [], importedSheetOf(table, purse.id)).level) || 1
      return { purseId: purse.id, name: purse.name, level, guideCopper: guide(level) }
    })
  return {
    characters,
    guideCopper: characters.reduce((sum, { guideCopper }) => sum + guideCopper, 0),
    worthCopper: partyNetWorth(table).total,
  }
}
