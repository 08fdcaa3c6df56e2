import { sameParts } from '../../base/same-parts.ts'
import type { CharacterSheet } from '../../records/characters/character-sheet.ts'
import { sheetFieldNames, sheetPartName } from '../../records/characters/sheet-permissions.ts'

export function changedFields(before: CharacterSheet, sheet: CharacterSheet): (keyof CharacterSheet)[] {
  const fields = Object.keys({ ...before, ...sheet }) as (keyof CharacterSheet)[]
  return fields.filter((field) => !sameParts(before[field], sheet[field]))
}

/** What somebody changed in a sheet, as a text from which it can be entered again; empty when that is nothing. */
export function writtenInSheet(before: CharacterSheet, sheet: CharacterSheet): string {
  // A picture is none to write again.
  const fields = changedFields(before, sheet).filter((field) => field !== 'portrait')
  const lines = fields.map((field) => `${sheetFieldNames[field]}: ${valueText(sheet[field], before[field])}`)
  return lines.length > 0 ? [before.name, ...lines].join('\n') : ''
}

const entriesOf = (value: unknown) => (Array.isArray(value) ? (value as { id?: string; name?: string }[]) : [])

/** The same, but only what a refusal names: a field, or entries of a list. */
export function namedInSheet(before: CharacterSheet, sheet: CharacterSheet, fault: string): string {
  const isNamed = (name = '') => fault.includes(`“${name}”`)
  const named = changedFields(before, sheet).map((field) => {
    if (isNamed(sheetFieldNames[field])) return [field, sheet[field]]
    // Goods may have another name by now.
    const renamed = entriesOf(before[field]).flatMap(({ id, name }) => (id !== undefined && isNamed(name) ? [id] : []))
    const entries = entriesOf(sheet[field]).filter(({ id = '', name }) => isNamed(name) || renamed.includes(id))
    return [field, entries.length > 0 ? entries : before[field]]
  })
  return writtenInSheet(before, { ...before, ...Object.fromEntries(named) } as CharacterSheet)
}

type Parts = Readonly<Record<string, unknown>>

/** A value as somebody can enter it again; of a list or a group, what differs. */
function valueText(value: unknown, before?: unknown): string {
  if (Array.isArray(value)) {
    const known = Array.isArray(before) ? (before as Parts[]) : []
    const isSame = (one: Parts, other: Parts) => entryKey(one) === entryKey(other)
    const entries = (value as Parts[]).flatMap((entry) => {
      const old = known.find((one) => isSame(one, entry))
      return sameParts(old, entry) ? [] : [entryText(entry, old)]
    })
    return entries.join(', ')
  }
  if (typeof value === 'object' && value !== null) return partsText(value as Parts, before as Parts).join(', ')
  return String((value as string | number | undefined) ?? '')
}

const entryKey = ({ id, name, level }: Parts) => id ?? name ?? level

function entryText({ name, level, ...entry }: Parts, old: Parts = {}): string {
  const isNamed = typeof name === 'string'
  const parts = partsText(isNamed ? { level, ...entry } : entry, old)
  return (isNamed ? name : `level ${level as number}`) + (parts.length > 0 ? ` (${parts.join(', ')})` : '')
}

/** Of what is new, the empty parts say nothing. */
function partsText(value: Parts, before: Parts = {}): string[] {
  return Object.entries(value).flatMap(([part, now]) => {
    if (part === 'id' || part === 'image' || sameParts(now || undefined, before[part] || undefined)) return []
    const name = sheetPartName(part)
    if (typeof now === 'boolean') return [now ? name : `not ${name}`]
    return [`${name} ${valueText(now, before[part])}`]
  })
}
