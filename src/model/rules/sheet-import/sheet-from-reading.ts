import { clamp } from '../../base/clamp.ts'
import { plainFigures } from '../../base/money/read-number.ts'
import {
  abilityKeys,
  type AbilityKey,
  abilityModifier,
  isSkillName,
  skillAbilities,
} from '../../records/characters/abilities.ts'
import { blankCharacterSheet } from '../../records/characters/blank-sheet.ts'
import { type CharacterSheet, longSheetText, shortSheetText } from '../../records/characters/character-sheet.ts'
import type { SheetReading } from '../../records/characters/imported-sheet.ts'
import { listsInReading } from './sheet-lists.ts'

/** A whole number within its limits, out of a text that may say anything. */
export function boundedIntegerText(text: string, least: number, most: number): number | undefined {
  const clean = plainFigures(text)
  const number = Number(clean)
  return /^[+-]?\d+$/.test(clean) && number >= least && number <= most ? number : undefined
}

/** An ability's score. With a sign, it is its modifier. */
export function abilityScore(text: string): number | undefined {
  return /^\d/.test(plainFigures(text)) ? boundedIntegerText(text, 1, 30) : undefined
}

/** "Fighter 3 / Wizard 2 (Evocation)" is level 5; a text that names a class without one level of its own tells none. */
export function levelFromClasses(text: string): number | undefined {
  const classes = plainFigures(text)
    .replaceAll(/\([^()]*\)/g, ' ')
    .split(/[/,+;&\n]|\band\b/i)
  const levels = classes.map((part) => Number(/^\D*(\d{1,2})(?!\d)\D*$/.exec(part)?.[1]))
  const sum = levels.reduce((total, level) => total + level, 0)
  return levels.every((level) => level >= 1 && level <= 20) && sum <= 20 ? sum : undefined
}

/** "31 / 38, 5 temp". */
export const temporaryHitPoints = /, (\d+) temp\b/

const hitPointCount = (digits = '0') => Math.min(9999, Number(digits))

/** Those that last, and the most of them. "1,012", "-3" and a "3l" from a picture aren't 1 or 3. */
export function lastingHitPoints(text: string): { hp: number; maxHp: number } | undefined {
  const [lasting = ''] = plainFigures(text).split(temporaryHitPoints)
  const counts = (lasting.match(/(?<![\w.,'’+-])[\w.,'’+-]*\d(?:[\w.,'’+-]*\w)?/g) ?? []).map(
    (word) => /^(\d+)(?:hp)?$/i.exec(word)?.[1],
  )
  const [hp, most] = counts
  // "31 24 19 / 31": the first ones were struck through.
  const isStruck = /^\s*\d+ \d/.test(lasting) && Number(most) < Number(hp)
  return hp === undefined || isStruck
    ? undefined
    : { hp: hitPointCount(hp), maxHp: Math.max(hitPointCount(hp), hitPointCount(most)) }
}

const spellAbility = /(?:spellcasting ?ability\b[^:\n]*:\s*|spell save dc \d+ · )([a-z]{3})/i

const castingClasses = {
  int: /\b(?:wizard|artificer)\b/i,
  wis: /\b(?:cleric|druid|ranger)\b/i,
  cha: /\b(?:bard|paladin|sorcerer|warlock)\b/i,
}

/** What the spells of "Cleric 3" go by. Of several classes, they may go by several. */
export function spellAbilityFromClasses(text: string): AbilityKey | undefined {
  const [told, other] = (['int', 'wis', 'cha'] as const).filter((ability) => castingClasses[ability].test(text))
  return other ? undefined : told
}

/** What the spells go by, where a form or a printed sheet names it; or else what the class goes by. */
export function spellAbilityIn({ other, spells, classLevel }: SheetReading): AbilityKey | undefined {
  const [, named = ''] = spellAbility.exec(`${other}\n${spells}`) ?? []
  return abilityKeys.find((ability) => ability === named.toLowerCase()) ?? spellAbilityFromClasses(classLevel)
}

/** What the texts add to a sheet's notes. It keeps as much as it can hold: first what no list of it has. */
function notesIn({ attacks, equipment, spells, proficiencies, other }: SheetReading): string {
  return longSheetText([other, proficiencies, attacks, equipment, spells].filter((text) => text.trim()).join('\n\n'))
}

/** The structured sheet that an imported one amounts to; without any, the sheet of somebody unknown. */
export function sheetFromReading(reading: SheetReading | undefined, name = ''): CharacterSheet {
  const blank = {
    ...blankCharacterSheet(),
    name: shortSheetText(name) || 'New character',
    hp: 0,
    maxHp: 0,
  }
  if (!reading) return blank
  const scores = { ...blank.scores }
  for (const ability of abilityKeys) scores[ability] = abilityScore(reading.abilities[ability].score) ?? scores[ability]
  const modifier = (ability: keyof typeof scores) => abilityModifier(scores[ability])

  const saves = { ...blank.saves }
  for (const ability of abilityKeys) {
    const bonus = boundedIntegerText(reading.saves[ability], -100, 100)
    if (bonus !== undefined) saves[ability] = { rank: 0, extra: withinBonus(bonus - modifier(ability)) }
  }
  const skills = { ...blank.skills }
  for (const skill of reading.skills) {
    const bonus = boundedIntegerText(skill.bonus, -100, 100)
    if (isSkillName(skill.name) && bonus !== undefined)
      skills[skill.name] = { rank: 0, extra: withinBonus(bonus - modifier(skillAbilities[skill.name])) }
  }
  const [, temporary] = reading.hitPoints.split(temporaryHitPoints)
  const initiative = boundedIntegerText(reading.initiative, -100, 100)

  return {
    ...blank,
    ...listsInReading(reading),
    species: shortSheetText(reading.race),
    classes: shortSheetText(reading.classLevel),
    level: levelFromClasses(reading.classLevel) ?? 1,
    proficiency: boundedIntegerText(reading.proficiency, 0, 20) ?? 2,
    hitDice: shortSheetText(reading.hitDice) || blank.hitDice,
    background: shortSheetText(reading.background),
    features: longSheetText(reading.features),
    notes: notesIn(reading),
    description: describe(reading),
    scores,
    saves,
    skills,
    spellAbility: spellAbilityIn(reading) ?? blank.spellAbility,
    initiative: initiative === undefined ? blank.initiative : withinBonus(initiative - modifier('dex')),
    ...lastingHitPoints(reading.hitPoints),
    tempHp: hitPointCount(temporary),
    ac: boundedIntegerText(reading.armorClass, 0, 99) ?? blank.ac,
    speed: shortSheetText(reading.speed) || blank.speed,
  }
}

function withinBonus(bonus: number): number {
  return clamp(bonus, -100, 100)
}

function describe({ alignment, experience, traits, ideals, bonds, flaws }: SheetReading): string {
  const parts = [
    alignment && `Alignment: ${alignment}`,
    experience && `Experience: ${experience}`,
    traits,
    ideals,
    bonds,
    flaws,
  ]
  return longSheetText(parts.filter(Boolean).join('\n'))
}
