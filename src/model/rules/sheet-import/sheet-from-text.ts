/*
 * Picks named fields out of loose text with regular expressions and hands them to sheetFromFields,
 * which makes the reading. The text is normalised once, and each search then runs over the whole
 * of it, so no search depends on where another one stopped. What they find goes through `put`,
 * where a later value that isn't blank replaces an earlier one: the order of the searches decides
 * which printing of a value wins. Short values come from valueBeside and blocks of lines from
 * sectionBelow; both ask isSheetLabel where the next printed label begins.
 */
import { coinNames } from '../../base/money/coins.ts'
import { abilityKeys } from '../../records/characters/abilities.ts'
import type { SheetReading } from '../../records/characters/imported-sheet.ts'
import { cleanFieldValue, sheetAbilities, sheetFromFields, sheetSkills } from './sheet-fields.ts'
import { isSheetLabel } from './sheet-labels.ts'

/**
 * Where two headings share a key, the later one that has a value wins: text under "spellcasting"
 * replaces what "spells" gave. Headings are in lower case because sectionBelow compares them with
 * lowered lines.
 */
const sections: readonly (readonly [heading: string, key: string])[] = [
  ['personality traits', 'personalitytraits'],
  ['traits', 'traits'],
  ['ideals', 'ideals'],
  ['bonds', 'bonds'],
  ['flaws', 'flaws'],
  ['features and traits', 'featuresandtraits'],
  ['features', 'features'],
  ['proficiencies', 'proficiencies'],
  ['languages', 'languages'],
  ['attacks and spellcasting', 'attacks'],
  ['attacks', 'attacks'],
  ['equipment', 'equipment'],
  ['spells', 'spells'],
  ['spellcasting', 'spells'],
]

/** Blanks within a line: with line breaks among them, a page of empty lines takes minutes. */
const blanks = '[^\\S\\n]*'

/** Reads a sheet out of running text: a page's, or what was recognised on a picture. */
export function sheetFieldsFromText(source: string): SheetReading | undefined {
  // The patterns below know only "\n", the plain space in labels such as "character name", and
  // "-". Without this step "Dexterity: 8 (−1)" would give its score but no modifier.
  const text = source
    .replace(/\r\n?/g, '\n')
    .replaceAll('\u00a0', ' ')
    .replace(/[\u2212\u2013]/g, '-')
  const fields = new Map<string, string>()
  const put = (key: string, value: string | undefined) => {
    const clean = cleanFieldValue(value)
    if (clean) fields.set(key, clean)
  }
  const find = (pattern: string, flags = 'i') => new RegExp(pattern, flags).exec(text)
  // The first label with a value wins, so the more specific ones are passed first.
  const labelled = (...labels: string[]) => labels.map((label) => valueBeside(text, label)).find(Boolean)

  put('charactername', labelled('character name', 'name'))
  put('classlevel', labelled('class\\s*&\\s*level', 'class and level', 'class'))
  put('race', labelled('race', 'species'))
  put('background', labelled('background'))
  put('alignment', labelled('alignment'))
  put('xp', labelled('experience points', 'experience', 'xp\\b'))

  for (const key of abilityKeys) {
    const label = sheetAbilities[key]
    const modifier = '([+-]?\\d{1,2})'
    // An abbreviation counts only with both numbers, as in "STR 16 (+3)"; a full name may stand
    // without a modifier, as in "Wisdom 14".
    const found =
      find(`^${blanks}${key}\\s+(\\d{1,2})\\s+\\(?${modifier}\\)?`, 'im') ??
      find(`^${blanks}${label}[\\s:]+(\\d{1,2})(?:\\s*\\(${modifier}\\))?`, 'im')
    put(key, found?.[1])
    put(`${key}mod`, found?.[2])
    const save = find(`^${blanks}(?:${key}|${label})\\s+(?:save|saving throw)[\\s:]+([+-]?\\d{1,2})`, 'im')
    put(`${key}save`, save?.[1])
  }
  put('ac', find('armor class[\\s:]+(\\d{1,2})')?.[1])
  put('initiative', find('initiative[\\s:]+([+-]?\\d{1,2})')?.[1])
  put('speed', find('speed[\\s:]+(\\d{1,3}(?:\\s*ft\\.?)?)')?.[1])
  put('hpmax', (find('hit point maximum[\\s:]+(\\d{1,4})') ?? find('hp max(?:imum)?[\\s:]+(\\d{1,4})'))?.[1])
  const points = find(`^${blanks}(?:hit points|hp)[\\s:]+(\\d{1,4})\\s*/\\s*(\\d{1,4})`, 'im')
  put('hpcurrent', points?.[1])
  // Replaces the maximum put above: of "Hit Point Maximum 18" and "HP 12/20", the 20 stays.
  put('hpmax', points?.[2])

  for (const [heading, key] of sections) put(key, sectionBelow(text, heading) ?? valueBeside(text, heading))
  for (const [skill, [key = '']] of sheetSkills) put(key, find(`^${blanks}${skill}[\\s:]+([+-]?\\d{1,2})`, 'im')?.[1])
  put('profbonus', find('proficiency(?: bonus)?[\\s:]+([+-]?\\d{1,2})')?.[1])
  put('hpcurrent', find('current hit points[\\s:]+(\\d{1,4})')?.[1])
  put('hitdice', find('hit dice[\\s:]+(\\d*d\\d+)')?.[1])
  // "1,250 gp" is taken whole as "1,250", and the lookbehind keeps a match from starting in the
  // middle of a number.
  for (const coin of coinNames) put(coin, find(`(?<!\\d)(\\d{1,3}(?:,\\d{3})+|\\d+)\\s*${coin}\\b`)?.[1])
  return sheetFromFields(fields)
}

/** What stands after a label, on its line or the next; another label there means that nothing does. */
function valueBeside(text: string, label: string): string | undefined {
  // The label is used as a pattern, so callers can pass "xp\\b". Anchored to the line's start,
  // "name" doesn't match inside "Character Name".
  const found = new RegExp(`^${blanks}${label}${blanks}(:|\\n)([^\\n\\f]{1,80})`, 'im').exec(text)
  const value = found?.[2]?.trim()
  return found?.[1] === '\n' && value && isSheetLabel(value) ? undefined : value
}

/** The lines under a heading, down to the next label. "Cantrips" is printed on sheets too, but belongs to the spells. */
function sectionBelow(text: string, heading: string): string | undefined {
  const lines = text.split('\n')
  const start = lines.findIndex((line) => line.trim().toLowerCase().replace(/:$/, '') === heading)
  if (start < 0) return undefined
  const rest = lines.slice(start + 1)
  const goesOn = (line: string) => heading.startsWith('spell') && /^\s*cantrips\b/i.test(line)
  const end = rest.findIndex((line) => line.includes('\f') || (isSheetLabel(line) && !goesOn(line)))
  const section = rest
    .slice(0, end < 0 ? undefined : end)
    .join('\n')
    .trim()
  // An empty section gives undefined rather than '', so that the caller's `??` goes on to
  // valueBeside.
  return /^(?:cantrips:?)?$/i.test(section) ? undefined : section
}
