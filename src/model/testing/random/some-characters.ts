import type { Purse } from '../../records/characters/purse.ts'
import type { Chance } from './chance.ts'

/** The ids of one to `most` characters. */
export function someCharacters(purses: readonly Purse[], most: number, chance: Chance): string[] {
  const characters = purses.filter(({ kind }) => kind === 'character')
  return chance.some(characters, most).map(({ id }) => id)
}
