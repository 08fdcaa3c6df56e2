import { isRecord } from '#model/base/is-record.ts'
import { abilityKeys } from '#model/records/characters/abilities.ts'
import { normalizeImportedSheet, type SheetReading } from '#model/records/characters/imported-sheet.ts'
import { textOf } from '#model/records/lists/stored-list.ts'
import {
  cleanFieldValue,
  equipmentNames,
  sheetAbilities,
  sheetFromForm,
  sheetSkills,
} from '#model/rules/sheet-import/sheet-fields.ts'
import { modifierText } from './modifier-text.ts'

type Values = Partial<Record<string, unknown>>
type Entries = (readonly [string, unknown])[]

const objectOf = (value: unknown): Values => (typeof value === 'object' && value !== null ? (value as Values) : {})
const listOf = (value: unknown): Values[] => (Array.isArray(value) ? value.map(objectOf) : [])

/** Reads a character out of a JSON document, whichever kind of export it is. */
export function sheetFromJson(value: unknown): SheetReading | undefined {
  if (typeof value !== 'object' || value === null) return undefined
  const document = objectOf(value)
  return fromOwnExport(document) ?? fromActor(document) ?? fromCharacter(document) ?? fromPlainJson(document)
}

function fromOwnExport(document: Values): SheetReading | undefined {
  if (document['edition'] !== '2014' || !document['abilities'] || typeof document['abilities'] !== 'object')
    return undefined
  const stored = normalizeImportedSheet({ ...document, purseId: 'file' })
  if (!stored) return undefined
  const { purseId: _p, importedAt: _i, ...reading } = stored
  return reading
}

const actorSkills = new Map(
  'acr Acrobatics|ani Animal Handling|arc Arcana|ath Athletics|dec Deception|his History|ins Insight|itm Intimidation|inv Investigation|med Medicine|nat Nature|prc Perception|prf Performance|per Persuasion|rel Religion|slt Sleight of Hand|ste Stealth|sur Survival'
    .split('|')
    .map((entry) => [entry.slice(0, 3), entry.slice(4)]),
)

/** A character as virtual tabletops export it: a system with abilities, and items beside it. */
function fromActor(document: Values): SheetReading | undefined {
  const system = objectOf(document['system'])
  const abilities = objectOf(system['abilities'])
  if (typeof abilities['str'] !== 'object') return undefined
  const [details, attributes] = [objectOf(system['details']), objectOf(system['attributes'])]
  const items = listOf(document['items'])
  const named = (value: unknown) => textOf(value) || textOf(objectOf(value)['name'])
  const classes = items
    .filter((item) => item['type'] === 'class')
    .map((item) => `${textOf(item['name'])} ${cleanFieldValue(objectOf(item['system'])['levels'] ?? item['levels'])}`)
  const level = details['level']
  const hp = objectOf(attributes['hp'])
  const walk = objectOf(attributes['movement'])['walk']

  const entries: Entries = [
    ['charactername', document['name']],
    ['race', named(details['race']) || named(details['species'])],
    ['background', named(details['background'])],
    ['alignment', named(details['alignment'])],
    ['classlevel', classes.join(', ') || (typeof level === 'number' ? `Level ${level}` : '')],
    ['xp', objectOf(details['xp'])['value']],
    ['ac', objectOf(attributes['ac'])['value']],
    ['hpmax', hp['max']],
    ['hpcurrent', hp['value']],
    ['speed', typeof walk === 'number' || typeof walk === 'string' ? `${walk} ft` : ''],
    ['equipment', goodsAmong(items)],
    [
      'spells',
      byLevel(
        items
          .filter((item) => item['type'] === 'spell')
          .map((item) => ({ name: item['name'], level: objectOf(item['system'])['level'] })),
      ),
    ],
    ['features', namesOf(items.filter((item) => item['type'] === 'feat'))],
    ...['trait', 'ideal', 'bond', 'flaw'].map((name) => [`${name}s`, details[name]] as const),
    ['Biography', textOf(objectOf(details['biography'])['value']).replaceAll(/<[^>]*>/g, ' ')],
    ...Object.entries(objectOf(system['currency'])),
  ]
  for (const key of abilityKeys) {
    const { value, mod, proficient } = objectOf(abilities[key])
    entries.push([key, value], [`${key}mod`, mod])
    if (proficient) entries.push([`st${sheetAbilities[key]}`, modifierText(mod, value)])
  }
  for (const [id, skill] of Object.entries(objectOf(system['skills']))) {
    const { total, mod, value, proficient = value } = objectOf(skill)
    const name = actorSkills.get(id)
    if (name && proficient) entries.push([sheetSkills.get(name)?.[0] ?? name, total ?? mod])
  }
  return sheetFromForm(entries)
}

const definitionName = (value: Values) => textOf(objectOf(value['definition'])['name'])
const nameOf = (thing: Values) => textOf(thing['name']) || definitionName(thing)
const namesOf = (things: readonly Values[]) => things.map(nameOf).join('\n')

/** Weapons and potions are goods, too: all that has a quantity is. */
function goodsAmong(items: readonly Values[]): string {
  return items
    .flatMap((item) => {
      const { quantity = item['quantity'] ?? (item['type'] === 'equipment' ? 1 : 0) } = objectOf(item['system'])
      const name = nameOf(item)
      return name && Number(quantity) > 0 ? [Number(quantity) === 1 ? name : `${name} × ${Number(quantity)}`] : []
    })
    .join('\n')
}

/** "Level 3: Haste", "cantrip: Light". */
function byLevel(spells: readonly Values[]): string {
  return spells
    .flatMap(({ name, level }) => {
      const told = cleanFieldValue(level).replace(/^\d$/, 'Level $&')
      return told ? [`${told}: ${textOf(name)}`] : []
    })
    .join('\n')
}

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
function fromCharacter(document: Values): SheetReading | undefined {
  if (!Array.isArray(document['stats']) || typeof document['name'] !== 'string') return undefined
  const race = objectOf(document['race'])
  const classes = listOf(document['classes']).map(
    (entry) => `${definitionName(entry)} ${cleanFieldValue(entry['level'])}`,
  )
  const spells = listOf(document['classSpells']).flatMap((ofClass) => listOf(ofClass['spells']))
  return sheetFromForm([
    ['charactername', document['name']],
    ...listOf(document['stats']).map(({ id, value }) => [abilityKeys[Number(id) - 1] ?? '', value] as const),
    ['race', textOf(race['fullName']) || textOf(race['baseName'])],
    ['background', definitionName(objectOf(document['background']))],
    ['classlevel', classes.join(', ')],
    ['alignment', alignmentsById[Number(document['alignmentId'])]],
    ['equipment', goodsAmong(listOf(document['inventory']))],
    ['spells', byLevel(spells.map((spell) => objectOf(spell['definition'])))],
    ['feats', namesOf(listOf(document['feats']))],
    ...['traits', 'notes', 'currencies'].flatMap((part) => Object.entries(objectOf(document[part]))),
  ])
}

/** A bare number would count things: "+5", "1.5 lb", "level 3". */
function factOf([name, value]: readonly [string, unknown]): string {
  const text = cleanFieldValue(value)
  if (!/^\d[\d.,]*$/.test(text)) return text
  if (name === 'weight') return `${text} lb`
  return /bonus|to_?hit/i.test(name) ? `+${text}` : `${name.replaceAll('_', ' ')} ${text}`
}

/** "Dagger × 2 (200 gp, 1 lb, sharp)", "Sanity (12 / 15)": what somebody noted of one thing, in a line. */
function lineOf(thing: unknown): string {
  if (typeof thing !== 'object') return cleanFieldValue(thing)
  const { item, name = item, amount, count = amount, quantity = count, qty = quantity, ...rest } = objectOf(thing)
  const { current, max, ...others } = rest
  const isLeft = typeof current === 'number' && typeof max === 'number'
  const times = cleanFieldValue(qty)
  const facts = Object.entries(isLeft ? others : rest).map(factOf)
  const about = [isLeft && `${current} / ${max}`, ...facts].filter(Boolean).join(', ')
  return cleanFieldValue(name) + (times && times !== '1' ? ` × ${times}` : '') + (about && ` (${about})`)
}

const [partLists, hitPoints, spellLists] = [
  /^(?:abilit(?:y|ies)(?:[ _]?scores?)?|attributes|(?:combat[ _]?)?stats|combat|coins|currency|money|purse|skills)$/i,
  /^(?:hp|hit[ _]?points?)$/i,
  /^spells?(?:[ _]?(?:list|known))?$/i,
] as const

/** What stands under a name: `"hp": { "max": 24 }`, `"str": { "score": 8 }`, but `"coins": { "gp": 24 }`. */
function entriesOf([key, value]: readonly [string, unknown]): Entries {
  if (Array.isArray(value)) {
    const lines = value.map(lineOf).join('\n')
    const spells = spellLists.test(key) && byLevel(listOf(value))
    if (spells) return [[key, spells], ...(lines.includes(', ') ? [[`${key} in full`, lines] as const] : [])]
    // Of a class, what is counted is its level.
    return [[key, /^class/i.test(key) ? lines.replaceAll(/\((?:\w+ )?(\d+)(?:, (.*))?\)/g, '$1 $2') : lines]]
  }
  if (typeof value !== 'object') return [[key, value]]
  const parts = Object.entries(objectOf(value))
  const { value: plain, score = plain, mod, modifier = mod } = objectOf(value)
  if (partLists.test(key)) return parts.flatMap(entriesOf)
  if (score !== undefined)
    return [
      [key, score],
      [`${key}mod`, modifier],
    ]
  if (hitPoints.test(key)) return parts.map(([part, count]) => [`hp ${part.replace(/imum$|orary$/, '')}`, count])
  const lists = parts.filter(([, list]) => Array.isArray(list)) as [string, unknown[]][]
  if (spellLists.test(key))
    return [
      [key, lists.map(([level, list]) => `${level.replaceAll('_', ' ')}: ${list.map(lineOf).join(', ')}`).join('\n')],
    ]
  // "inventory": { "weapons": ["Dagger"], "currency": { "gp": 4 } }
  if (equipmentNames.some((name) => name === key.toLowerCase()))
    return [
      [key, lists.flatMap(([, list]) => list.map(lineOf)).join('\n')],
      ...parts.filter(([, part]) => !Array.isArray(part)).flatMap(entriesOf),
    ]
  return parts.flatMap(([part, inner]) => entriesOf([`${key} ${part}`, inner]))
}

/** Names and numbers as somebody writes them down, such as `"strength": 8`. */
function fromPlainJson({ character, ...document }: Values): SheetReading | undefined {
  if (isRecord(character)) return fromPlainJson({ ...document, ...character })
  const { edition, version: _v, portrait: _p, ...said } = document
  const reading = sheetFromForm(Object.entries(said).flatMap(entriesOf))
  // Much else has a name, too.
  const scores = abilityKeys.filter((key) => reading?.abilities[key].score).length
  const isSheet = edition === '2014' || typeof document['abilities'] === 'object' || scores >= 3
  return isSheet ? reading : undefined
}
