import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'

/** The people with whom a first campaign begins. */
export const sampleNames = ['Drugis Falkson', 'Sigurdr Falkson', 'Hemi', 'Hrogvir', 'Kaito'] as const

/** Once somebody gives it another name or a sheet, it is a character of their own. */
export function isSampleCharacter({ name, sheet }: Purse): boolean {
  return !sheet && sampleNames.some((sample) => sample === name)
}

/** Those who were only there to try things out with: the campaign has people of its own by now. */
export function leftoverSample({ purses }: Pick<CampaignTable, 'purses'>): readonly Purse[] {
  const players = purses.filter(({ kind, control }) => kind === 'character' && control !== 'npc')
  const sample = players.filter(isSampleCharacter)
  return sample.length < players.length ? sample : []
}
