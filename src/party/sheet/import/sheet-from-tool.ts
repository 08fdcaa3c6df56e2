/*
 * Turns two shapes of exported JSON into a sheet reading. `fromActor` and `fromCharacter` each
 * first check for the parts that mark their shape and give undefined where these are missing. Then
 * they gather pairs of a field's name and its value, which `sheetFromForm` makes into the reading.
 * Nested parts are read through `objectOf` and `listOf`, so a gap in the file becomes an empty
 * value and doesn't throw. Goods, spells and sums go through the same helpers for both shapes.
 */
import { type Coin, coinNames } from '#model/base/money/coins.ts'
import { abilityKeys, abilityModifier } from '#model/records/characters/abilities.ts'
import type { SheetReading } from '#model/records/characters/imported-sheet.ts'
import { textOf } from '#model/records/lists/stored-list.ts'
import {
  cleanFieldValue,
  normalizeFieldKey,
  sheetAbilities,
  sheetFromForm,
  sheetSkills,
} from '#model/rules/sheet-import/sheet-fields.ts'

/*
 * Characters as other programs export them. These work out most numbers only when they show them: what a file has is what
 * they are made of.
 */

export type Values = Partial<Record<string, unknown>>
/**
 * Pairs, not an object: a field may come twice, and the order is kept, which `trainingOf` needs to
 * put expertise before proficiency.
 */
export type Entries = (readonly [string, unknown])[]

/**
 * Arrays pass as well, since their type is "object"; null, text and numbers become an empty
 * object, whose properties are all undefined.
 */
export const objectOf = (value: unknown): Values =>
  typeof value === 'object' && value !== null ? (value as Values) : {}
/**
 * An entry that is no object becomes an empty one and keeps its place. An object keyed by ids
 * isn't an array, and gives an empty list.
 */
export const listOf = (value: unknown): Values[] => (Array.isArray(value) ? value.map(objectOf) : [])

/**
 * Each entry is cut by position: three letters of id, a space, then the name as `sheetSkills` has
 * it.
 */
const actorSkills = new Map(
  'acr Acrobatics|ani Animal Handling|arc Arcana|ath Athletics|dec Deception|his History|ins Insight|itm Intimidation|inv Investigation|med Medicine|nat Nature|prc Perception|prf Performance|per Persuasion|rel Religion|slt Sleight of Hand|ste Stealth|sur Survival'
    .split('|')
    .map((entry) => [entry.slice(0, 3), entry.slice(4)]),
)

/** How well somebody is trained, as `withTrainedBonuses` knows it. */
const training = ['', 'trained', 'expertise']

/** Earlier versions called it "data". */
const systemOf = (thing: Values) => objectOf(thing['system'] ?? thing['data'])

/** A character as virtual tabletops export it: a system with abilities, and items beside it. */
export function fromActor(document: Values): SheetReading | undefined {
  const system = systemOf(document)
  const abilities = objectOf(system['abilities'])
  if (typeof abilities['str'] !== 'object') return undefined
  const [details, attributes] = [objectOf(system['details']), objectOf(system['attributes'])]
  const items = listOf(document['items'])
  const ofKind = (kind: string) => items.filter(({ type }) => type === kind)
  /** Where it is an item, the details have only its id. */
  const named = (kind: string) =>
    namesOf(ofKind(kind)) || textOf(details[kind]) || textOf(objectOf(details[kind])['name'])
  const classes = ofKind('class').map(
    (item) => `${textOf(item['name'])} ${cleanFieldValue(systemOf(item)['levels'] ?? item['levels'])}`,
  )
  const level = details['level']
  const hp = objectOf(attributes['hp'])
  // `value` goes first and `flat` stands in: { flat: 15 } leaves `ac` undefined, so 15 is what the
  // entry below gets.
  const { value: ac, flat = ac } = objectOf(attributes['ac'])
  const walk = objectOf(attributes['movement'])['walk']

  const entries: Entries = [
    ['charactername', document['name']],
    ['race', named('race') || named('species')],
    ['background', named('background')],
    ['alignment', details['alignment']],
    ['classlevel', classes.join(', ') || (typeof level === 'number' ? `Level ${level}` : '')],
    ['xp', objectOf(details['xp'])['value']],
    ['ac', ac ?? flat],
    ['hpmax', hp['max']],
    ['hpcurrent', hp['value']],
    ['speed', typeof walk === 'number' || typeof walk === 'string' ? `${walk} ft` : ''],
    ['equipment', goodsAmong(items)],
    ['spells', byLevel(ofKind('spell').map((item) => ({ name: item['name'], level: systemOf(item)['level'] })))],
    ['features', namesOf(ofKind('feat'))],
    ...['trait', 'ideal', 'bond', 'flaw'].map((name) => [`${name}s`, details[name]] as const),
    ['Biography', textOf(objectOf(details['biography'])['value']).replaceAll(/<[^>]*>/g, ' ')],
    // Some of them lie in a backpack.
    ...coinsIn([system, ...items.map(systemOf)].map(({ currency }) => objectOf(currency))),
  ]
  for (const key of abilityKeys) {
    const { value, mod, proficient } = objectOf(abilities[key])
    entries.push([key, value], [`${key}mod`, mod])
    // Being trained is told apart from the number, in a field of its own: "st" before the
    // ability's name.
    if (proficient) entries.push([`st${sheetAbilities[key]}`, 'trained'])
  }
  for (const [id, skill] of Object.entries(objectOf(system['skills']))) {
    // Where `proficient` is missing, `value` is how well the skill is trained: 0 leaves the skill
    // out. Without a total or a modifier, 1 gives "trained" and 2 "expertise". A modifier of 0
    // still counts as a number.
    const { total, mod, value, proficient = value } = objectOf(skill)
    const name = actorSkills.get(id)
    if (name && proficient)
      entries.push([sheetSkills.get(name)?.[0] ?? name, total ?? mod ?? training[Number(proficient)]])
  }
  return sheetFromForm(entries)
}

function coinsIn(purses: readonly Values[]): (readonly [Coin, unknown])[] {
  return coinNames.map((coin) => {
    const counts = purses.map((purse) => purse[coin]).filter(Boolean)
    // 10 gp in the purse and 5 in a backpack make 15. A single count is passed on as the file has
    // it, and a coin that nobody has stays undefined.
    return [coin, counts.length > 1 ? sumOf(counts) : counts[0]]
  })
}

const definitionName = (value: Values) => textOf(objectOf(value['definition'])['name'])
const nameOf = (thing: Values) => textOf(thing['name']) || definitionName(thing)
/**
 * One name a line. No things give an empty text, which lets `named` go on to the details.
 */
const namesOf = (things: readonly Values[]) => things.map(nameOf).join('\n')

/** Weapons and potions are goods, too: all that has a quantity is. */
function goodsAmong(items: readonly Values[]): string {
  return items
    .flatMap((item) => {
      // Without a quantity, equipment counts as one and all else as none, which keeps feats,
      // classes and spells out of the goods.
      const { quantity = item['quantity'] ?? (item['type'] === 'equipment' ? 1 : 0) } = systemOf(item)
      const name = nameOf(item)
      const count = Number(quantity) === 1 ? '' : ` × ${Number(quantity)}`
      return name && Number(quantity) > 0 ? [name + count + worthOf(item)] : []
    })
    .join('\n')
}

/** " (75 gp each)". What a bundle costs isn't the price of one arrow. */
function worthOf(item: Values): string {
  // The later spread wins: a definition over the system, and that over the item itself. `price` is
  // used only where there is no `cost`.
  const { price, cost = price, bundleSize } = { ...item, ...systemOf(item), ...objectOf(item['definition']) }
  // A cost may be a mere number or an object: 2 gives "2 gp", and { value: 5, denomination: 'sp' }
  // gives "5 sp".
  const { value = cost, denomination = 'gp' } = objectOf(cost)
  return Number(value) > 0 && !(Number(bundleSize) > 1) ? ` (${Number(value)} ${textOf(denomination)} each)` : ''
}

/** "Level 3: Haste", "cantrip: Light". */
export function byLevel(spells: readonly Values[]): string {
  return spells
    .flatMap(({ name, level }) => {
      // Only a single digit gets the word before it: "3" becomes "Level 3", while "cantrip" stays.
      // A spell whose level comes out empty is left out.
      const told = cleanFieldValue(level).replace(/^\d$/, 'Level $&')
      return told ? [`${told}: ${textOf(name)}`] : []
    })
    .join('\n')
}

/**
 * The place in the list is the id, so the order must stay; the empty first entry makes "Lawful
 * good" number 1.
 */
const alignmentsById = [
  '',
  'Lawful good',
  'Neutral good',
  'Chaotic good',
  'Lawful neutral',
  'Neutral',
  'Chaotic neutral',
  'Lawful evil',
  'Neutral evil',
  'Chaotic evil',
]

/** A character as online character builders export it: numbered stats, and names within definitions. */
export function fromCharacter(document: Values): SheetReading | undefined {
  if (!Array.isArray(document['stats']) || typeof document['name'] !== 'string') return undefined
  const race = objectOf(document['race'])
  const classes = listOf(document['classes'])
  const spells = listOf(document['classSpells']).flatMap((ofClass) => listOf(ofClass['spells']))
  // Those of things count only for whoever wears them.
  const { item: _i, condition: _c, ...lasting } = objectOf(document['modifiers'])
  const modifiers = Object.values(lasting).flatMap(listOf)
  const scores = abilityKeys.map((key, at) => {
    // Stats are numbered from 1 in the order of `abilityKeys`: the first key has id 1.
    const inList = (list: string) => listOf(document[list]).find(({ id }) => Number(id) === at + 1)?.['value']
    const score = inList('stats')
    const name = `${sheetAbilities[key].toLowerCase()}-score`
    const raised = modifiers.filter(({ type, subType }) => type === 'bonus' && subType === name)
    const bonus = sumOf([inList('bonusStats'), ...raised.map(({ value }) => value)])
    // An override replaces everything. Otherwise a stat of 15 with a bonus of 2 gives 17; without
    // a bonus the score is passed on untouched, so that a missing one stays missing and doesn't
    // become NaN.
    return [key, inList('overrideStats') ?? (bonus ? Number(score) + bonus : score)] as const
  })
  return sheetFromForm([
    ['charactername', document['name']],
    ...scores,
    ['race', textOf(race['fullName']) || textOf(race['baseName'])],
    ['background', definitionName(objectOf(document['background']))],
    ['classlevel', classes.map((entry) => `${definitionName(entry)} ${cleanFieldValue(entry['level'])}`).join(', ')],
    ['alignment', alignmentsById[Number(document['alignmentId'])]],
    ['xp', document['currentXp']],
    ...hitPointsOf(document, Number(new Map(scores).get('con')), sumOf(classes.map(({ level }) => level))),
    ...trainingOf(modifiers),
    ['equipment', goodsAmong([...listOf(document['inventory']), ...listOf(document['customItems'])])],
    ['spells', byLevel(spells.map((spell) => objectOf(spell['definition'])))],
    ['feats', namesOf(listOf(document['feats']))],
    ...['traits', 'notes', 'currencies'].flatMap((part) => Object.entries(objectOf(document[part]))),
  ])
}

/**
 * Numbers written as text count, too; whatever is no number adds 0.
 */
const sumOf = (counts: readonly unknown[]) => counts.reduce((sum: number, count) => sum + (Number(count) || 0), 0)

/** The base is what the dice gave. */
function hitPointsOf(document: Values, constitution: number, level: number): Entries {
  const { baseHitPoints: base, bonusHitPoints: bonus, overrideHitPoints: told, removedHitPoints: lost } = document
  if (!base) return []
  // A told maximum other than 0 wins. Otherwise, a base of 20 at level 3 with a constitution of 14
  // gives 20 + 3 × 2 = 26. The constitution must be the final score, with its bonuses.
  const most = Number(told) || sumOf([base, bonus, level * abilityModifier(constitution)])
  return [
    ['hpmax', most],
    ['hpcurrent', most - sumOf([lost])],
    ['hptemp', document['temporaryHitPoints']],
  ]
}

/** Skills and saves by their fields, experts first; weapons, tools and languages by their names. */
function trainingOf(modifiers: readonly Values[]): Entries {
  const skills = new Set([...sheetSkills.values()].flat())
  const kinds = ['expertise', 'proficiency', 'language']
  // Going through the kinds one by one, not through the modifiers, is what puts the experts first.
  const told = kinds.flatMap((kind) => modifiers.filter(({ type }) => type === kind))
  const others = new Set<string>()
  const fields = told.flatMap(({ type, subType, friendlySubtypeName: name }): Entries => {
    const key = normalizeFieldKey(textOf(subType))
    const [, ability] = /^(.+)savingthrows$/.exec(key) ?? []
    // "strengthsavingthrows" becomes "ststrength", the same form of key that `fromActor` builds; a
    // skill's key is used as it is.
    if (ability || skills.has(key)) return [[ability ? `st${ability}` : key, type === 'expertise' ? type : 'trained']]
    // What is neither a save nor a skill is kept by its readable name, once however often it is
    // given.
    if (!key.startsWith('choose')) others.add(textOf(name))
    return []
  })
  return [...fields, ['proficiencies', [...others].filter(Boolean).join(', ')]]
}
