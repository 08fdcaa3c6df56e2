import { coinNames } from '../../base/money/coins.ts'
import { abilityKeys, type AbilityKey, abilityModifier, isSkillName } from '../../records/characters/abilities.ts'
import type { SheetReading, SheetTextField } from '../../records/characters/imported-sheet.ts'
import { sheetAbilities } from './sheet-fields.ts'
import {
  abilityScore,
  boundedIntegerText,
  lastingHitPoints,
  spellAbilityIn,
  levelFromClasses,
  temporaryHitPoints,
} from './sheet-from-reading.ts'
import { listsInReading } from './sheet-lists.ts'

/**
 * Which fields of a sheet an imported one fills, with names such as `scores.str` for the parts of a field. A text that
 * isn't understood, such as an armour class of "18 (shield)", fills none: the default that stands for it is no finding.
 */
export function fieldsInReading(reading: SheetReading): string[] {
  const isBonus = (text: string) => boundedIntegerText(text, -100, 100) !== undefined
  const { attacks, equipment, spells, slots, resources } = listsInReading(reading)
  const hasText = (...fields: SheetTextField[]) => fields.some((field) => reading[field].trim())
  const hasHitPoints = lastingHitPoints(reading.hitPoints) !== undefined
  const found: Record<string, boolean> = {
    name: hasText('name'),
    species: hasText('race'),
    classes: hasText('classLevel'),
    level: levelFromClasses(reading.classLevel) !== undefined,
    background: hasText('background'),
    proficiency: boundedIntegerText(reading.proficiency, 0, 20) !== undefined,
    // Below a table, a "Total" may be anything's.
    hitDice: /d\d/i.test(reading.hitDice),
    ac: boundedIntegerText(reading.armorClass, 0, 99) !== undefined,
    speed: hasText('speed'),
    initiative: isBonus(reading.initiative),
    features: hasText('features'),
    hp: hasHitPoints,
    maxHp: hasHitPoints,
    tempHp: temporaryHitPoints.test(reading.hitPoints),
    attacks: attacks.length > 0,
    equipment: equipment.length > 0,
    spells: spells.length > 0,
    slots: slots.length > 0,
    spellAbility: spellAbilityIn(reading) !== undefined,
    resources: resources.length > 0,
    description: hasText('traits', 'ideals', 'bonds', 'flaws', 'alignment', 'experience'),
    notes: hasText('attacks', 'equipment', 'spells', 'proficiencies', 'other'),
  }
  return [
    ...Object.keys(found).filter((field) => found[field]),
    ...abilityKeys
      .filter((ability) => abilityScore(reading.abilities[ability].score) !== undefined)
      .map((ability) => `scores.${ability}`),
    ...abilityKeys.filter((ability) => isBonus(reading.saves[ability])).map((ability) => `saves.${ability}`),
    ...reading.skills
      .filter(({ name, bonus }) => isSkillName(name) && isBonus(bonus))
      .map(({ name }) => `skills.${name}`),
    ...coinNames.filter((coin) => reading.coins[coin] > 0).map((coin) => `coins.${coin}`),
  ]
}

export interface UnclearText {
  /** As `fieldsInReading` calls it. */
  field: string
  label: string
  text: string
}

/** "Money: 35 crowns", "Credits: 4500". */
const otherMoney = /^(?:credits?|coins?|money|currency|wealth|cash|purse|funds)\b.*[1-9].*/im

/** How many somebody has left doesn't tell how many they had, and on a picture "31" may be read as "3 1". */
function isBelowMaximum(hitPoints: string): boolean {
  const [, left, most] = /^(\d+) \/ (\d+|\?)/.exec(hitPoints) ?? []
  return left === undefined || Number(left) <= Number(most)
}

/** The same for a score: its modifier tells it, too. */
function isAtOdds({ score, modifier }: SheetReading['abilities'][AbilityKey]): boolean {
  const told = abilityScore(score)
  const bonus = /^[+\-\u2212]/.test(modifier) ? boundedIntegerText(modifier, -5, 10) : undefined
  return told !== undefined && bonus !== undefined && abilityModifier(told) !== bonus
}

/** What the file says and nothing can be made of, such as an armour class of "18 (shield)". */
export function unclearSheetTexts(reading: SheetReading): UnclearText[] {
  const { abilities, saves, skills, coins, uncounted = [], other } = reading
  const found = new Set(fieldsInReading(reading))
  const [money = ''] = coinNames.some((coin) => coins[coin] > 0) ? [] : (otherMoney.exec(other) ?? [])
  const texts: (readonly [field: string, label: string, text: string])[] = [
    ['level', 'Level', reading.classLevel],
    ['maxHp', 'Hit points', reading.hitPoints],
    ['mostHp', 'Hit point maximum', isBelowMaximum(reading.hitPoints) ? '' : reading.hitPoints],
    ['ac', 'Armor class', reading.armorClass],
    ['initiative', 'Initiative', reading.initiative],
    ['proficiency', 'Proficiency bonus', reading.proficiency],
    ...abilityKeys.map((key) => {
      const { score, modifier } = abilities[key]
      return [`scores.${key}`, sheetAbilities[key], score || modifier] as const
    }),
    ...abilityKeys.map((key) => {
      const { score, modifier } = abilities[key]
      return [
        `modifiers.${key}`,
        sheetAbilities[key],
        isAtOdds(abilities[key]) ? `${score} (${modifier})` : '',
      ] as const
    }),
    ...abilityKeys.map((key) => [`saves.${key}`, `${sheetAbilities[key]} save`, saves[key]] as const),
    ...skills.map(({ name, bonus }) => [`skills.${name}`, name, bonus] as const),
    ['coins.gp', 'Coins', uncounted.some((text) => money.includes(text)) ? '' : money],
  ]
  return texts.flatMap(([field, label, text]) => (text.trim() && !found.has(field) ? [{ field, label, text }] : []))
}
