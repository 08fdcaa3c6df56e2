import { addCoins, coinNames, copperToCoins, emptyCoins } from '../../base/money/coins.ts'
import { readCoinCount, readMoney, withEnglishCoins } from '../../base/money/read-money.ts'
import { numberText } from '../../base/money/read-number.ts'
import { cutText } from '../../base/text.ts'
import { longSheetText } from '../../records/characters/character-sheet.ts'
import {
  abilityKeys,
  type AbilityKey,
  abilityModifier,
  byAbility,
  skillAbilities,
} from '../../records/characters/abilities.ts'
import type { SheetReading } from '../../records/characters/imported-sheet.ts'
import { coinsInText } from './coins-in-text.ts'

/** What was found on a sheet, by normalised keys: every kind of file is first brought into this form. */
type SheetFields = ReadonlyMap<string, string>

export const sheetAbilities: Readonly<Record<AbilityKey, string>> = {
  str: 'Strength',
  dex: 'Dexterity',
  con: 'Constitution',
  int: 'Intelligence',
  wis: 'Wisdom',
  cha: 'Charisma',
}

/** Skills by name, with the keys under which sheets have them. */
export const sheetSkills: ReadonlyMap<string, readonly string[]> = new Map(
  Object.keys(skillAbilities).map((name) => {
    const key = normalizeFieldKey(name)
    return [name, name === 'Animal Handling' ? [key, 'animal'] : [key]]
  }),
)

const longest = 4000
export const coinLabels = { cp: 'copper', sp: 'silver', ep: 'electrum', gp: 'gold', pp: 'platinum' } as const

/** What sheets call the list of what somebody carries. */
export const equipmentNames = ['equipment', 'inventory', 'gear', 'items', 'possessions', 'belongings'] as const

export function normalizeFieldKey(name: string): string {
  return name.toLowerCase().replace(/[^a-z0-9]/g, '')
}

export function cleanFieldValue(value: unknown): string {
  if (typeof value === 'number') return Number.isFinite(value) ? numberText(value) : ''
  if (typeof value !== 'string') return ''
  const text = value
    .replace(/\r\n?/g, '\n')
    .replace(/[^\S\n]+/g, ' ')
    .trim()
  return saysNothing.test(text) ? '' : withEnglishCoins(text)
}

/** Forms write "Off" for a box that isn't ticked, and people "none" or a dash where they have nothing. */
export const saysNothing =
  /^(?:off|false|undefined|[(-]?\s?(?:none|nothing|n\/a|tb[ad]|keine?|nichts|aucune?|ningun[oa]|nenhuma?)(?: yet| so far)?\s?[.)]?|[-\u2013\u2014]+)$/i

/** Collects values under their keys; the first one that says anything counts. */
export function collectFields(entries: Iterable<readonly [string, unknown]>): Map<string, string> {
  const fields = new Map<string, string>()
  for (const [name, value] of entries) {
    const [key, text] = [normalizeFieldKey(name), cleanFieldValue(value)]
    if (text && !fields.has(key)) fields.set(key, text)
  }
  return fields
}

/**
 * The sheet that a form's fields amount to. What it has no place for is kept, by the names that the form gives it. `loose`
 * is what stands on it outside of all fields.
 */
export function sheetFromForm(
  entries: readonly (readonly [name: string, value: unknown])[],
  loose: readonly string[] = [],
): SheetReading | undefined {
  const fields = collectFields(entries)
  const asked = new Set<string>()
  const texts = ['treasure', 'money', 'coins', 'currency', 'wealth', ...equipmentNames]
    .map((name) => fields.get(name) ?? '')
    .concat(loose)
  const reading = sheetFromFields(fields, asked, texts.join('\n…\n'))
  const told = new Set([...asked].map((key) => fields.get(key)))
  const other = entries.flatMap(([name, value]) => {
    const text = cleanFieldValue(value)
    // Boxes that are ticked and numbered counts, such as of spell slots, say nothing by themselves.
    const isMark = /^(?:yes|on|true|x|)$/i.test(text) || (/^\d+$/.test(text) && /\d/.test(name))
    // A name stands on each page.
    const isRepeated = /\p{L}{2}/u.test(text) && told.has(text)
    return isMark || isRepeated || asked.has(normalizeFieldKey(name)) ? [] : [`${name.trim()}: ${text}`]
  })
  return reading && { ...reading, other: longSheetText([reading.other, ...other].join('\n').trim()) }
}

/**
 * The sheet that the fields amount to, or nothing where they hardly are one. `asked` gets the keys that were looked for;
 * `text` is where coins may stand without a field of their own.
 */
export function sheetFromFields(
  fields: SheetFields,
  asked = new Set<string>(),
  text = equipmentNames.map((name) => fields.get(name) ?? '').join('\n'),
): SheetReading | undefined {
  const first = (...keys: string[]) => {
    for (const key of keys) asked.add(key)
    return keys.map((key) => fields.get(key)).find(Boolean) ?? ''
  }
  /** A long text may stand in several places: one doesn't speak for another. */
  const all = (...keys: string[]) => [...new Set(keys.map((key) => first(key)))].filter(Boolean).join('\n')
  const numbered = (prefix: string) => numberedKeys(fields, prefix).map((key) => first(key))
  const labels = byAbility((key) => sheetAbilities[key].toLowerCase())
  const abilities = withScores(
    byAbility((key) => ({
      score: first(key, labels[key], `${labels[key]}score`),
      modifier: first(`${key}mod`, `${labels[key]}mod`, `${labels[key]}modifier`),
    })),
  )
  const name = first('charactername', 'charname', 'pcname', 'name', 'fullname')
  const [subclass, called] = [
    first('subclass'),
    first('classlevel', 'classandlevel', 'classandlevels', 'classes', 'class'),
  ]
  // Before its level, a character has none.
  const isToldOrNone = called.includes(subclass) || /^(?:none\b.*|n\/a|\P{L}+)$/iu.test(subclass)
  const calling = called && !isToldOrNone ? `${called} (${subclass})` : called
  const classLevel = /\d/.test(calling) ? calling : `${calling} ${first('level', 'characterlevel')}`.trim()
  const scores = abilityKeys.filter((key) => abilities[key].score !== '').length
  // The second page of a sheet may have neither.
  if (scores < 3 && !name && !classLevel && !equipmentNames.some((list) => fields.has(list))) return undefined

  const rest: string[] = []
  /** What is longer goes on among the others, from the line that no longer fits. */
  const cut = (text: string) => {
    if (text.length <= longest) return text
    const kept = cutText(text, longest - 2).replace(/\n.*$/, '')
    rest.push(text.slice(kept.length).trim())
    return `${kept}\n…`
  }

  return {
    edition: '2014',
    name,
    race: first('race', 'ancestry', 'species'),
    classLevel,
    background: first('background'),
    alignment: first('alignment'),
    experience: first('xp', 'experience', 'experiencepoints', 'totalexperience'),
    abilities,
    saves: byAbility((key) => first(`st${labels[key]}`, `${key}save`, `${labels[key]}save`)),
    skills: [...sheetSkills].flatMap(([skill, keys]) => {
      const bonus = first(...keys)
      return bonus ? [{ name: skill, bonus }] : []
    }),
    armorClass: first('ac', 'armorclass'),
    initiative: first('initiative', 'init'),
    speed: first('speed'),
    hitPoints: hitPoints(first),
    hitDice: hitDice(first),
    proficiency: first('profbonus', 'proficiencybonus', 'proficiency'),
    passivePerception: first('passive', 'passiveperception', 'passivewisdom', 'passive1'),
    traits: cut(all('personalitytraits', 'traits')),
    ideals: cut(first('ideals')),
    bonds: cut(first('bonds')),
    flaws: cut(first('flaws')),
    features: cut(
      [
        all('featuresandtraits', 'featurestraits', 'features', 'classtraits') || numbered('featurestraits').join('\n'),
        all('classfeatures', ...numberedKeys(fields, 'classfeatures'), 'speciestraits', 'racialtraits', 'feats'),
      ]
        .filter(Boolean)
        .join('\n'),
    ),
    proficiencies: cut(all('proficiencieslang', 'otherproficiencieslanguages', 'proficiencies', 'languages')),
    attacks: cut(
      [weapons(first) || all('attacksandspellcasting', 'attacksspellcasting', 'attacks'), ...numbered('actions')]
        .filter(Boolean)
        .join('\n'),
    ),
    equipment: cut(all(...equipmentNames) || equipmentLines(fields, first)),
    spells: cut(all('spellcasting', 'spells', 'spellslist') || numberedSpells(fields, first)),
    other: rest.join('\n'),
    ...coinsOf(first, asked, text),
  }
}

type First = (...keys: string[]) => string

/** "18 (+4)", "+4/18": both in one box. */
const scoreWithModifier = /^([+-]?\d{1,2})(?:\s*[(/|,;\s]\s*|(?=[+-]))([+-]?\d{1,2})\s*\)?$/

/** Many write the modifiers into a form's large boxes and the scores into the small ones. */
function withScores(abilities: SheetReading['abilities']): SheetReading['abilities'] {
  const read = byAbility((key) => {
    const { score, modifier } = abilities[key]
    const large = score.replace('\u2212', '-')
    const [, one, other] = scoreWithModifier.exec(large) ?? []
    return inTheirOrder(one && other ? { score: one, modifier: other } : { score: large, modifier })
  })
  const scores = abilityKeys.map((key) => read[key].score).filter(Boolean)
  // Nobody is that weak in everything.
  const areModifiers = scores.length >= 3 && scores.every((score) => Number(score) <= 7)
  return byAbility((key) => {
    const { score, modifier } = read[key]
    return areModifiers || /^(?:[+-]|[0-2]$)/.test(score) ? { score: modifier, modifier: score } : read[key]
  })
}

/**
 * Of two numbers without a sign, the larger one is the score. Where the other doesn't follow from it, it may be the border
 * of a table that was photographed.
 */
function inTheirOrder(ability: { score: string; modifier: string }) {
  const { score, modifier } = ability
  const isTurned = [score, modifier].every((text) => /^\d+$/.test(text)) && Number(score) < Number(modifier)
  if (!isTurned) return ability
  return abilityModifier(Number(modifier)) === Number(score)
    ? { score: modifier, modifier: score }
    : { score: `${score} ${modifier}`, modifier: '' }
}

/** What stands in the five boxes, or else in a text. "12.5" in the box for gold comes with five pieces of silver. */
function coinsOf(first: First, asked: Set<string>, text: string): Pick<SheetReading, 'coins' | 'uncounted'> {
  const boxes = coinNames.flatMap((coin) => {
    const written = first(coin, coinLabels[coin], `${coinLabels[coin]}pieces`)
    return /[^\s_.\u2013-]/.test(written) ? [[coin, written] as const] : []
  })
  const { counts, others } = coinsInText(text, new Map(boxes))
  const uncounted = [...others]
  const coins = Array.from(counts).reduce((sum, [coin, written]) => {
    const count = readCoinCount(written, coin)
    const { copper = 0, fault } = readMoney(written, coin)
    if (count === undefined && fault) {
      uncounted.push(`${coin.toUpperCase()}: ${written}`)
      // It is kept as it stands there.
      for (const key of [coin, coinLabels[coin], `${coinLabels[coin]}pieces`]) asked.delete(key)
    }
    return addCoins(sum, count === undefined ? copperToCoins(copper) : { ...emptyCoins(), [coin]: count })
  }, emptyCoins())
  return { coins, uncounted }
}

function hitPoints(first: First): string {
  const stated = first('hitpoints', 'hp')
  const left = first('hpcurrent', 'currenthp', 'currenthitpoints')
  const current = left || stated
  const most = first('hpmax', 'maxhp', 'hitpointmaximum') || (left && stated)
  const temporary = first('hptemp', 'temphp', 'temporaryhitpoints')
  // How many somebody has left doesn't tell how many they had.
  const lasting = current && (most || left) ? `${current} / ${most || '?'}` : current || most
  return /^\d+$/.test(temporary) ? `${lasting}, ${temporary} temp` : lasting
}

function hitDice(first: First): string {
  const total = first('total')
  const die = first('hd', 'hitdice', 'hitpointdice') || (/^\d+d\d+(?:\s*[+/,]\s*\d+d\d+)*$/i.test(total) ? total : '')
  const count = first('hdtotal', 'hitdicetotal') || (/^\d+$/.test(total) ? total : '')
  // "5d10" may stand in either box, with how many are left in the other one.
  if (!die || /d\d/i.test(count)) return count
  return !count || die.startsWith(`${count}d`) ? die : `${count} × ${die}`
}

function weapons(first: First): string {
  const lines = ['', '1', '2', '3', '4', '5'].flatMap((suffix) => {
    const name = first(`wpnname${suffix}`, `weaponname${suffix}`, `attack${suffix}weapon`)
    if (!name) return []
    const bonus = first(`wpn${suffix || '1'}atkbonus`, `wpn${suffix}atkbonus`, `attack${suffix}tohit`)
    const damage = first(`wpn${suffix || '1'}damage`, `wpn${suffix}damage`, `attack${suffix}damage`)
    return [[name, bonus, damage].filter(Boolean).join(' · ')]
  })
  return lines.join('\n')
}

/** The keys that end in a number, in the order of those numbers. */
function numberedKeys(fields: SheetFields, prefix: string): string[] {
  const numberOf = (key: string) => Number(key.slice(prefix.length))
  return [...fields.keys()]
    .filter((key) => key.startsWith(prefix) && /^\d+$/.test(key.slice(prefix.length)))
    .toSorted((a, b) => numberOf(a) - numberOf(b))
}

/** What forms call a row of what somebody carries, and how many of it there are. */
const equipmentRows = [
  ['eqname', 'eqqty'],
  ['adventuringgearrow', 'adventuringgearamount'],
] as const

function equipmentLines(fields: SheetFields, first: First): string {
  return equipmentRows
    .flatMap(([row, amount]) =>
      numberedKeys(fields, row).map((key) => {
        const quantity = first(key.replace(row, amount))
        if (!/^\d+$/.test(quantity)) return first(key)
        // "Holy water, flasks of" are three, but "Rope, hempen, feet of" is one.
        const [, thing = first(key), unit] = /^(.+), (\p{L}+) of$/u.exec(first(key)) ?? []
        return unit === 'feet' ? `${thing} (${quantity} feet)` : `${thing} × ${quantity}`
      }),
    )
    .join('\n')
}

/**
 * The form that most people have numbers the lines for its spells from 1014 on, in the order of their levels but for the
 * first two. These are the last ones of each level; those of its slots are numbered from 19 on.
 */
const lastSpells = [1022, 1033, 1046, 1059, 1072, 1081, 1090, 1099, 10_106, 101_013]

function spellsByLevel(fields: SheetFields, first: First): string[] {
  const numbers = numberedKeys(fields, 'spells')
    .map((key) => Number(key.slice('spells'.length)))
    .filter((number) => number >= 1014)
  if (numbers.length === 0) return []
  const levelOf = (number: number) => (number === 1015 ? 1 : lastSpells.findIndex((last) => number <= last))
  return lastSpells.flatMap((_, level) => {
    const names = numbers.filter((number) => levelOf(number) === level)
    const slots = level > 0 && first(`slotstotal${18 + level}`)
    if (names.length === 0 && !slots) return []
    const title = level === 0 ? 'Cantrips' : `Level ${level}${slots ? ` (${slots} slots)` : ''}`
    return [title, ...names.map((number) => first(`spells${number}`))]
  })
}

/** Some forms have a field for what stands above the spells of a level, too: "=== 1st LEVEL ===", and "4 Slots OOOO". */
function numberedSpells(fields: SheetFields, first: First): string {
  const byLevel = spellsByLevel(fields, first).join('\n')
  if (byLevel) return byLevel
  const headed = [...fields.keys()].filter((key) => /^spell(?:name|header)\d/.test(key))
  return [...numberedKeys(fields, 'spell'), ...numberedKeys(fields, 'spells'), ...headed]
    .map((key) => {
      const number = key.replace('spellheader', '')
      const slots = number === key ? '' : first(`spellslotheader${number}`, `spellslotsheader${number}`)
      const [count] = /^\d+ slots?\b/i.exec(slots) ?? []
      return first(key).replace(/^=+ ?(.+?) ?=+$/, '$1') + (count ? ` (${count})` : '')
    })
    .join('\n')
}
