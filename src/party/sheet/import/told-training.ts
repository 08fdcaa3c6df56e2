import {
  abilityKeys,
  type AbilityKey,
  abilityModifier,
  byAbility,
  isSkillName,
  signedNumber,
  skillAbilities,
  skillNames,
} from '#model/records/characters/abilities.ts'
import type { SheetReading } from '#model/records/characters/imported-sheet.ts'
import { normalizeFieldKey, sheetAbilities } from '#model/rules/sheet-import/sheet-fields.ts'
import { sheetFromReading } from '#model/rules/sheet-import/sheet-from-reading.ts'

/*
 * "Skills: Stealth (expertise), Perception": many name what somebody is trained in, and leave out the numbers that follow
 * from it. Until the whole sheet is known, a word stands in their place.
 */

const ranks: Partial<Record<string, number>> = { trained: 1, expertise: 2 }

const heading =
  /^\W*(?:skills?|proficient (?:in|with)|(expertise)(?: in)?|(sav(?:es|ing throws?)))(?: proficienc(?:y|ies))?\b[\s:-]*(.*)$/i
const abilities = abilityKeys.flatMap((key) => [key, sheetAbilities[key]])
/** "Stealth (expertise)", "Dexterity save", and how well somebody is trained in it. */
const oneOf = (names: readonly string[]) =>
  new RegExp(`^\\W*(${names.join('|')})(?: sav(?:e|ing throw))?(?: ?\\(([^()]*)\\))?\\W*$`, 'i')
const [skill, save] = [oneOf(skillNames), oneOf(abilities)] as const
/** Between "Stealth, Perception" and between "DEX INT" and "DEX/INT". */
const between = new RegExp(`[,;|&]|\\band\\b|[^a-z\\d()]+(?=(?:${abilities.join('|')})\\b)`, 'i')

/** "[x] Stealth" is trained, and "[ ] Nature" isn't. */
const ticked = /^[^\S\n]*(?:[-*] )?\[x\] ?/gim
const unticked = /^[^\S\n]*(?:[-*] )?\[ ?\].*\n?/gm

/**
 * The fields of the skills and saves that a text names without a number, first those of experts: many name these among the
 * others, too. All of them together are a form's labels.
 */
export function trainingIn(text: string): (readonly [key: string, word: string])[] {
  const lines = text.replaceAll(unticked, '').replaceAll(ticked, '').split('\n')
  const training = lines.flatMap((line, at) => {
    const [head, expertise, saves, beside = ''] = heading.exec(line) ?? []
    if (head === undefined) return []
    const name = saves ? save : skill
    const list = /,\s*$/.test(beside) ? `${beside} ${lines[at + 1]}` : beside
    const names = list ? list.split(between).filter((part) => part.trim()) : namesBelow(lines.slice(at + 1), name)
    const told = names.map((part) => name.exec(part) ?? [])
    // "Con saves with advantage" trains nobody.
    return saves && !told.every(([isName]) => isName) ? [] : trained(told, saves !== undefined, expertise !== undefined)
  })
  return training.toSorted(([, one], [, other]) => (ranks[other] ?? 0) - (ranks[one] ?? 0))
}

function trained(told: readonly (readonly string[])[], areSaves: boolean, areExpert: boolean) {
  // Beside "Stealth (P)", a mere "Nature" is in the list only for its number.
  const areMarked = told.some(([, , how = '']) => /^p(?:rof.*)?$/i.test(how))
  const found = told.flatMap(([, name, how = '']) => {
    const key = name && (areSaves ? `${name.slice(0, 3).toLowerCase()}save` : normalizeFieldKey(name))
    return key && (how || !areMarked)
      ? [[key, areExpert || /^e(?:xp.*)?$/i.test(how) ? 'expertise' : 'trained'] as const]
      : []
  })
  return found.length < (areSaves ? abilityKeys.length : skillNames.length / 2) ? found : []
}

/** Below the last one, its number may stand. */
function namesBelow(lines: readonly string[], name: RegExp): readonly string[] {
  const end = lines.findIndex((line) => !name.test(line))
  if (end < 0) return lines
  return /^\W*\d/.test(lines[end] ?? '') ? [] : lines.slice(0, end)
}

/** With the numbers that follow from it. */
export function withTrainedBonuses(reading: SheetReading): SheetReading {
  const { scores, proficiency } = sheetFromReading(reading)
  const bonus = (text: string, ability: AbilityKey) => {
    const rank = ranks[text]
    return rank ? signedNumber(abilityModifier(scores[ability]) + rank * proficiency) : text
  }
  return {
    ...reading,
    saves: byAbility((key) => bonus(reading.saves[key], key)),
    skills: reading.skills.map((one) =>
      isSkillName(one.name) ? { ...one, bonus: bonus(one.bonus, skillAbilities[one.name]) } : one,
    ),
  }
}
