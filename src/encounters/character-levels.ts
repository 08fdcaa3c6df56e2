import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import type { Purse } from '#model/records/characters/purse.ts'

interface CharacterLevel {
  id: string
  name: string
  /** Unknown without a sheet. */
  level: number | undefined
  edition: CharacterSheet['edition'] | undefined
}

/** Who an encounter can be measured against. */
export function characterLevels(purses: readonly Purse[]): CharacterLevel[] {
  return purses
    .filter(({ kind }) => kind === 'character')
    .map(({ id, name, sheet }) => ({ id, name, level: knownLevel(sheet?.level), edition: sheet?.edition }))
}

/** Sheets from older saves may say anything. */
function knownLevel(level: number | undefined): number | undefined {
  return level !== undefined && Number.isInteger(level) && level >= 1 && level <= 20 ? level : undefined
}
