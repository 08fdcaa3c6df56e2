import { isRecord } from '../../base/is-record.ts'
import { coinNames } from '../../base/money/coins.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { sameParts } from '../../base/same-parts.ts'
import { capitalized } from '../../base/text.ts'
import { abilityKeys, signedNumber } from '../../records/characters/abilities.ts'
import type { CharacterSheet } from '../../records/characters/character-sheet.ts'

export interface SheetChange {
  label: string
  before: string
  after: string
}

/** What each rank of training is called, from 0 on. */
export const trainingRanks = ['Untrained', 'Proficient', 'Expertise'] as const

const shortNames: ReadonlySet<string> = new Set([...abilityKeys, ...coinNames])

/** What a field of a sheet is called, or a part of one: `maxHp` reads "Max Hp". */
function partName(key: string): string {
  if (shortNames.has(key)) return key.toUpperCase()
  const words = key.replace(/[A-Z]/g, (letter) => ` ${letter}`)
  return capitalized(words)
}

/** Any part of a sheet in words; of a list, one thing a line. */
function valueText(value: unknown): string {
  if (value === undefined) return 'Not present'
  if (typeof value === 'boolean') return value ? 'Yes' : 'No'
  if (Array.isArray(value)) return value.map(valueText).join('\n') || '—'
  if (!isRecord(value)) return String((value as string | number | null) ?? '') || '—'
  const { name, rank, extra, ...facts } = value
  if (typeof rank === 'number') return [trainingRanks[rank], extra ? signedNumber(Number(extra)) : []].flat().join(', ')
  const texts = Object.entries(facts).flatMap(([key, fact]) => {
    // Neither an id nor a picture's letters are for reading.
    if (key === 'id' || key === 'image' || fact === '') return []
    return key === 'unitCopper' ? `Value: ${formatCopper(Number(fact))}` : `${partName(key)}: ${valueText(fact)}`
  })
  return [...(typeof name === 'string' ? [name] : []), ...texts].join(' · ')
}

/** All that a sheet says, but for its picture. */
export function sheetTexts(sheet: CharacterSheet): [label: string, text: string][] {
  return Object.entries(sheet)
    .filter(([field]) => field !== 'version' && field !== 'portrait')
    .map(([field, value]) => [partName(field), valueText(value)])
}

/** What differs in a field of two sheets, part by part. */
export function sheetChanges(
  field: keyof CharacterSheet,
  current: CharacterSheet,
  next: CharacterSheet,
): SheetChange[] {
  const label = partName(field)
  const [before, after]: unknown[] = [current[field], next[field]]
  if (field === 'portrait')
    return before === after ? [] : [{ label, before: before ? 'A picture' : '—', after: after ? 'A new picture' : '—' }]
  if (Array.isArray(before) && Array.isArray(after)) return listChanges(label, before, after)
  if (!isRecord(before) || !isRecord(after)) return change(label, before, after)
  return Object.keys({ ...before, ...after }).flatMap((key) =>
    change(`${label}: ${partName(key)}`, before[key], after[key]),
  )
}

/**
 * What a save took that no sheet shows any more: hit points as they were, and goods. Whoever sets right what a child has
 * spent needs no more than this.
 */
export function spentText(before: CharacterSheet, now: CharacterSheet): string {
  const left = new Map(now.equipment.map(({ id, quantity }) => [id, quantity]))
  const goods = before.equipment.flatMap(({ id, name, quantity, unitCopper = 0 }) => {
    const rest = left.get(id) ?? 0
    const worth = unitCopper > 0 ? ` (${formatCopper(unitCopper)} each)` : ''
    return rest < quantity ? `${name} ${quantity} → ${rest}${worth}` : []
  })
  const hitPoints = before.hp === now.hp ? [] : `HP ${before.hp} → ${now.hp}`
  return [hitPoints, goods].flat().join(', ')
}

function change(label: string, before: unknown, after: unknown): SheetChange[] {
  return sameParts(before, after) ? [] : [{ label, before: valueText(before), after: valueText(after) }]
}

/** Rows that can be told apart are compared one by one, whatever their order. */
function listChanges(label: string, before: readonly unknown[], after: readonly unknown[]): SheetChange[] {
  const [old, next] = [rowsByIdentity(before), rowsByIdentity(after)]
  if (!old || !next) return change(label, before, after)
  const [oldIds, nextIds] = [[...old.keys()], [...next.keys()]]
  const rows = [...new Set([...oldIds, ...nextIds])].flatMap((id) =>
    change(`${label}: ${id}`, old.get(id), next.get(id)),
  )
  const isReordered =
    oldIds.length === nextIds.length &&
    oldIds.every((id) => next.has(id)) &&
    oldIds.some((id, index) => id !== nextIds[index])
  return isReordered
    ? [...rows, { label: `${label}: order`, before: oldIds.join(' → '), after: nextIds.join(' → ') }]
    : rows
}

/** Undefined when two rows would have the same identity, or one has none. */
function rowsByIdentity(rows: readonly unknown[]): Map<string, unknown> | undefined {
  const found = new Map<string, unknown>()
  for (const row of rows) {
    const identity = identityOf(row)
    if (identity === undefined || found.has(identity)) return undefined
    found.set(identity, row)
  }
  return found
}

function identityOf(row: unknown): string | undefined {
  if (!isRecord(row)) return undefined
  const { name, level } = row
  if (typeof name === 'string') return name
  return typeof level === 'number' ? `Level ${level}` : undefined
}
