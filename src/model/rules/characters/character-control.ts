import { compareNames } from '../../base/compare-names.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'

/** Who runs a character; null for a party fund. */
export function characterControl({ kind, control }: Pick<Purse, 'kind' | 'control'>): 'npc' | 'player' | null {
  if (kind !== 'character') return null
  return control === 'npc' ? 'npc' : 'player'
}

/** A campaign's character plays one sheet of an account. No button is called so: the way there stands with it. */
export const unlinkFirst =
  'That campaign character already has a linked sheet. Unlink it first. Open that sheet’s “Character details” and save “Standalone character” as its campaign.'

/** The characters whose players the DM can look over the shoulder. */
export function playerCharacterChoices({ purses }: Pick<CampaignTable, 'purses'>): { id: string; name: string }[] {
  return purses
    .filter((purse) => characterControl(purse) === 'player')
    .map(({ id, name }) => ({ id, name }))
    .toSorted((a, b) => compareNames(a.name, b.name))
}
