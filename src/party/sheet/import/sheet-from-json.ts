import { isRecord } from '#model/base/is-record.ts'
import { abilityKeys } from '#model/records/characters/abilities.ts'
import { textOf } from '#model/records/lists/stored-list.ts'
import { normalizeImportedSheet, type SheetReading } from '#model/records/characters/imported-sheet.ts'
import {
  cleanFieldValue,
  equipmentNames,
  normalizeFieldKey,
  sheetAbilities,
  sheetFromForm,
  sheetSkills,
} from '#model/rules/sheet-import/sheet-fields.ts'
import { printedLabel } from './sheet-labels.ts'
import { byLevel, type Entries, fromActor, fromCharacter, listOf, objectOf, type Values } from './sheet-from-tool.ts'

/** Reads a character out of a JSON document, whichever kind of export it is. */
export function sheetFromJson(value: unknown): SheetReading | undefined {
  if (typeof value !== 'object' || value === null) return undefined
  const document = objectOf(value)
  const read = fromOwnExport(document) ?? fromActor(document) ?? fromCharacter(document) ?? fromPlainJson(document)
  // A service's answer has its character within, as a list of one has.
  return read ?? sheetFromJson(Array.isArray(value) && value.length === 1 ? value[0] : document['data'])
}

function fromOwnExport(document: Values): SheetReading | undefined {
  if (document['edition'] !== '2014' || !document['abilities'] || typeof document['abilities'] !== 'object')
    return undefined
  const stored = normalizeImportedSheet({ ...document, purseId: 'file' })
  if (!stored) return undefined
  const { purseId: _p, importedAt: _i, ...reading } = stored
  return reading
}

/** A bare number would count things: "+5", "1.5 lb", "level 3", "50 gp". */
function factOf([name, value]: readonly [string, unknown]): string {
  // "cost": { "amount": 50, "unit": "gp" }
  if (isRecord(value)) return Object.entries(value).map(coinsOrText).join(' ')
  const text = coinsOrText([name, value])
  if (!/^\d[\d.,]*$/.test(text)) return text
  if (name === 'weight') return `${text} lb`
  return /bonus|to_?hit/i.test(name) ? `+${text}` : `${name.replaceAll('_', ' ')} ${text}`
}

/** "value_gp": 50 */
function coinsOrText([name, value]: readonly [string, unknown]): string {
  const [, coin] = /(?:^|_)([csegp]p)$/i.exec(name) ?? []
  return coin && typeof value === 'number' ? `${value} ${coin}` : cleanFieldValue(value)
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

const [partLists, training, hitPoints, spellLists] = [
  /^(?:abilit(?:y|ies)(?:[ _]?scores?)?|attributes|(?:combat[ _]?)?stats|combat|coins|currency|money|purse|wealth)$/i,
  /^(?:skills?|(sav(?:es|ing[ _]?throws?)))(?:[ _]?proficienc(?:y|ies))?$/i,
  /^(?:hp|hit[ _]?points?)$/i,
  /^spells?(?:[ _]?(?:list|known))?$/i,
] as const

/** What of a part is its name in a list: `{ "name": "Strength", "score": 8 }`, `{ "type": "gp", "amount": 12 }`. */
const partNames = ['name', 'type', 'ability', 'skill', 'coin', 'denomination', 'unit']

/** "Stealth +7", "Stealth (expertise)", "Stealth" */
const trained = /^(.+?)[ :(]*([+-]\d+|expertise)?\)?$/i

/** A score or a count; but "abilities" may also be what somebody can do. */
const hasFigure = (part: unknown) =>
  isRecord(part) && Object.values(part).some((told) => /^\d/.test(cleanFieldValue(told)))

/** A list of named parts says the same as a record of them. */
function partsOf(value: unknown): Entries {
  if (!Array.isArray(value)) return Object.entries(objectOf(value))
  return value.flatMap((part: unknown): Entries => {
    const [, text, bonus = 'trained'] = trained.exec(textOf(part)) ?? []
    if (text) return [[text, bonus.toLowerCase()]]
    const name = partNames.find((one) => typeof objectOf(part)[one] === 'string')
    const { [name ?? '']: called, ...told } = objectOf(part)
    if (!name) return Object.entries(told)
    return [[textOf(called), Object.keys(told).length > 0 ? told : 'trained']]
  })
}

/** How well somebody does something: a number, or else what it follows from. */
function bonusOf(told: unknown): unknown {
  if (!isRecord(told)) return told === true ? 'trained' : told
  const { mod, modifier = mod, value = modifier, bonus = value, total = bonus, expertise, proficient } = told
  return total ?? (expertise ? 'expertise' : bonusOf(proficient))
}

const trainable = new Set([
  ...[...sheetSkills.values()].flat(),
  ...abilityKeys.flatMap((key) => [`${key}save`, `${sheetAbilities[key].toLowerCase()}save`]),
])

/** Nothing where other things than skills and saves stand. Other skills, such as sailing, stay a text. */
function trainingOf([key, value]: readonly [string, unknown]): Entries | undefined {
  const [isTraining, areSaves] = training.exec(key) ?? []
  const names = textOf(value).split(/\s*[,;\n]\s*/)
  const areNames = names.every((name) => printedLabel(trained.exec(name)?.[1] ?? ''))
  if (!isTraining || !(areNames || typeof value === 'object')) return undefined
  return partsOf(areNames ? names : value).flatMap(([part, told]): Entries => {
    const [field, bonus] = [areSaves ? `${part} save` : part, bonusOf(told)]
    if (bonus !== undefined && trainable.has(normalizeFieldKey(field))) return [[field, bonus]]
    return typeof bonus === 'string' ? [[key, `${part} ${bonus}`]] : entriesOf([`${key} ${part}`, told])
  })
}

/** What stands under a name: `"hp": { "max": 24 }`, `"str": { "score": 8 }`, but `"coins": { "gp": 24 }`. */
function entriesOf([key, value]: readonly [string, unknown]): Entries {
  const trainedIn = trainingOf([key, value])
  if (trainedIn) return trainedIn
  if (partLists.test(key) && (isRecord(value) || (Array.isArray(value) && value.every(hasFigure))))
    return partsOf(value).flatMap(entriesOf)
  if (Array.isArray(value)) {
    const lines = value.map(lineOf).join('\n')
    const spells = spellLists.test(key) && byLevel(listOf(value))
    if (spells) return [[key, spells], ...(lines.includes(', ') ? [[`${key} in full`, lines] as const] : [])]
    // Of a class, what is counted is its level.
    return [[key, /^class/i.test(key) ? lines.replaceAll(/\((?:\w+ )?(\d+)(?:, (.*))?\)/g, '$1 $2') : lines]]
  }
  if (typeof value !== 'object') return [[key, value]]
  const parts = Object.entries(objectOf(value))
  const {
    count,
    quantity = count,
    amount = quantity,
    value: plain = amount,
    score = plain,
    mod,
    modifier = mod,
    ...others
  } = objectOf(value)
  /** What stands beside a count, such as when it comes back, isn't lost. */
  const within = (inner: Values) =>
    Object.entries(inner).flatMap(([part, told]) => entriesOf([training.test(part) ? part : `${key} ${part}`, told]))
  if (score !== undefined) return [[key, score], [`${key}mod`, modifier], ...within(others)]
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
  return within(objectOf(value))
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
