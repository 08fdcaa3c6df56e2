import { isRecord } from '#model/base/is-record.ts'
import { abilityKeys } from '#model/records/characters/abilities.ts'
import { normalizeImportedSheet, type SheetReading } from '#model/records/characters/imported-sheet.ts'
import { cleanFieldValue, equipmentNames, sheetFromForm } from '#model/rules/sheet-import/sheet-fields.ts'
import { byLevel, type Entries, fromActor, fromCharacter, listOf, objectOf, type Values } from './sheet-from-tool.ts'

/** Reads a character out of a JSON document, whichever kind of export it is. */
export function sheetFromJson(value: unknown): SheetReading | undefined {
  if (typeof value !== 'object' || value === null) return undefined
  const document = objectOf(value)
  const read = fromOwnExport(document) ?? fromActor(document) ?? fromCharacter(document) ?? fromPlainJson(document)
  // What a service answered has its character within.
  return read ?? sheetFromJson(document['data'])
}

function fromOwnExport(document: Values): SheetReading | undefined {
  if (document['edition'] !== '2014' || !document['abilities'] || typeof document['abilities'] !== 'object')
    return undefined
  const stored = normalizeImportedSheet({ ...document, purseId: 'file' })
  if (!stored) return undefined
  const { purseId: _p, importedAt: _i, ...reading } = stored
  return reading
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
