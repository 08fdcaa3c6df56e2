import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { hasDied } from '../characters/rest.ts'

/** The people with whom a first campaign begins. */
export const sampleNames = ['Drugis Falkson', 'Sigurdr Falkson', 'Hemi', 'Hrogvir', 'Kaito'] as const

const hasSampleName = ({ name }: Purse) => sampleNames.some((sample) => sample === name)

/** Once somebody gives it another name or a sheet, it is a character of their own. */
export function isSampleCharacter(purse: Purse): boolean {
  return !purse.sheet && !purse.hasSheet && hasSampleName(purse)
}

/** Without this one, nobody is left of the people with whom the campaign began. */
export function isLastOfSample({ purses }: Pick<CampaignTable, 'purses'>, purseId: string): boolean {
  const [first, ...others] = purses.filter(hasSampleName)
  return first?.id === purseId && others.length === 0
}

/**
 * Those who were only there to try things out with: the campaign has people of its own by now. Where the sample itself is the
 * party, some have a sheet earlier than others.
 */
export function leftoverSample({ purses }: Pick<CampaignTable, 'purses'>): readonly Purse[] {
  const players = purses.filter(({ kind, control }) => kind === 'character' && control !== 'npc')
  return players.every(hasSampleName) ? [] : players.filter(isSampleCharacter)
}

/** Who is still with the party, and yet gets no share and joins no fight unless somebody says so: the dead, too. */
export function leftAside(table: Pick<CampaignTable, 'purses'>): readonly Purse[] {
  return [...leftoverSample(table), ...table.purses.filter(({ sheet }) => hasDied(sheet))]
}
