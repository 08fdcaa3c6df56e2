import { type Coins, coinNames, emptyCoins } from '../../base/money/coins.ts'
import { fieldsOf, trimmedText } from '../lists/stored-list.ts'
import { type AbilityKey, byAbility } from './abilities.ts'

export const sheetTextFields = [
  'name',
  'race',
  'classLevel',
  'background',
  'alignment',
  'experience',
  'armorClass',
  'initiative',
  'speed',
  'hitPoints',
  'hitDice',
  'proficiency',
  'passivePerception',
  'traits',
  'ideals',
  'bonds',
  'flaws',
  'features',
  'proficiencies',
  'attacks',
  'equipment',
  'spells',
  /** What a sheet has no place for, by the names that the file gives it. */
  'other',
] as const

export type SheetTextField = (typeof sheetTextFields)[number]

/** What was read from a character sheet that came as a file: plain texts, and whole coins. */
export interface SheetReading extends Record<SheetTextField, string> {
  edition: '2014'
  abilities: Record<AbilityKey, { score: string; modifier: string }>
  saves: Record<AbilityKey, string>
  skills: { name: string; bonus: string }[]
  coins: Coins
  /** What else the file says of coins, such as what a ruby is worth. Only the review of a file tells it. */
  uncounted?: string[]
}

/** The reading kept with a character; at most one for each. */
export interface ImportedSheet extends SheetReading {
  purseId: string
  importedAt: number
}

/** Whole coins out of whatever a file says; anything else counts as none. */
function readCoinCounts(value: unknown): Coins {
  const stored = fieldsOf(value) ?? {}
  const coins = emptyCoins()
  for (const coin of coinNames) {
    const count = Math.floor(Number(stored[coin]))
    if (Number.isSafeInteger(count) && count > 0) coins[coin] = count
  }
  return coins
}

/** Reads a stored sheet, or gives nothing when the value isn't one. */
export function normalizeImportedSheet(value: unknown): ImportedSheet | undefined {
  const stored = fieldsOf(value) ?? {}
  if (stored.edition !== '2014' || typeof stored.purseId !== 'string' || !stored.purseId) return undefined
  const abilities = fieldsOf(stored.abilities) ?? {}
  const saves = fieldsOf(stored.saves) ?? {}
  const texts = Object.fromEntries(sheetTextFields.map((field) => [field, trimmedText(stored[field])]))
  return {
    ...(texts as Record<SheetTextField, string>),
    edition: '2014',
    purseId: stored.purseId,
    importedAt: Number.isFinite(stored.importedAt) ? Number(stored.importedAt) : 0,
    abilities: byAbility((ability) => {
      const { score, modifier } = fieldsOf(abilities[ability]) ?? {}
      return {
        score: typeof score === 'string' || typeof score === 'number' ? String(score) : '',
        modifier: typeof modifier === 'string' ? modifier : '',
      }
    }),
    saves: byAbility((ability) => trimmedText(saves[ability])),
    skills: (Array.isArray(stored.skills) ? stored.skills : []).flatMap((entry) => {
      const skill = fieldsOf(entry) ?? {}
      const [name, bonus] = [trimmedText(skill.name), trimmedText(skill.bonus)]
      return name && bonus ? [{ name, bonus }] : []
    }),
    coins: readCoinCounts(stored.coins),
  }
}

/** The Charisma that an imported sheet tells, if it tells one. */
export function importedCharisma(sheet: ImportedSheet | undefined): number | null {
  const score = Math.floor(Number(sheet?.abilities.cha.score))
  return Number.isFinite(score) && score > 0 ? score : null
}
