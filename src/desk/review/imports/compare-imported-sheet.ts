import { isRecord } from '#model/base/is-record.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'

interface SheetFieldChange {
  label: string
  before: string
  after: string
}

interface SheetChangeGroup {
  name: string
  changes: SheetFieldChange[]
}

type Field = keyof CharacterSheet

/** Money and goods stay the campaign's. */
const left = new Set<Field>(['version', 'coins', 'equipment'])

const importFieldGroups: readonly (readonly [string, readonly Field[]])[] = [
  ['Identity', ['name', 'species', 'classes', 'background', 'level', 'edition', 'portrait', 'description']],
  ['Abilities and training', ['scores', 'proficiency', 'saves', 'skills']],
  [
    'Combat',
    [
      'hp',
      'maxHp',
      'tempHp',
      'ac',
      'speed',
      'initiative',
      'inspiration',
      'deathSuccesses',
      'deathFailures',
      'conditions',
      'hitDice',
      'attacks',
    ],
  ],
  ['Spells', ['spellAbility', 'spellAttackExtra', 'spellDcExtra', 'spells', 'slots']],
  ['Resources', ['resources']],
]

function groupOf(field: Field): string {
  return importFieldGroups.find(([, fields]) => fields.includes(field))?.[0] ?? 'Details'
}

/** What a field is called: `maxHp` reads "Max Hp". */
export function sheetFieldName(key: string): string {
  const words = key.replace(/[A-Z]/g, (letter) => ` ${letter}`)
  return words.charAt(0).toUpperCase() + words.slice(1)
}

/** What a submitted sheet would change, by topic. */
export function compareImportedSheet(current: CharacterSheet, submitted: CharacterSheet): SheetChangeGroup[] {
  const groups = new Map<string, SheetFieldChange[]>()
  for (const field of Object.keys(submitted) as Field[]) {
    if (left.has(field)) continue
    const changes = field === 'portrait' ? portraitChanges(current, submitted) : changesOf(field, current, submitted)
    if (changes.length === 0) continue
    const name = groupOf(field)
    groups.set(name, [...(groups.get(name) ?? []), ...changes])
  }
  return [...groups].map(([name, changes]) => ({ name, changes }))
}

function portraitChanges(
  { portrait: before }: CharacterSheet,
  { portrait: after }: CharacterSheet,
): SheetFieldChange[] {
  if (before === after) return []
  const none = 'No portrait'
  return [{ label: 'Portrait', before: before ? 'Current portrait' : none, after: after ? 'Submitted portrait' : none }]
}

function changesOf(field: Field, current: CharacterSheet, submitted: CharacterSheet): SheetFieldChange[] {
  const label = sheetFieldName(field)
  const [before, after]: unknown[] = [current[field], submitted[field]]
  if (Array.isArray(before) && Array.isArray(after)) return listChanges(label, before, after)
  if (!isRecord(before) || !isRecord(after)) return change(label, before, after)
  return Object.keys({ ...before, ...after }).flatMap((key) => {
    const part = key.length === 3 ? key.toUpperCase() : sheetFieldName(key)
    return change(`${label}: ${part}`, before[key], after[key])
  })
}

function change(label: string, before: unknown, after: unknown): SheetFieldChange[] {
  if (JSON.stringify(before) === JSON.stringify(after)) return []
  return [{ label, before: shown(before), after: shown(after) }]
}

/** Rows that can be told apart are compared one by one, whatever their order. */
function listChanges(label: string, before: readonly unknown[], after: readonly unknown[]): SheetFieldChange[] {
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
  const { id, name, level } = row
  if (typeof id === 'string') return id
  if (typeof name === 'string') return name
  return typeof level === 'number' ? `Level ${level}` : undefined
}

function shown(value: unknown): string {
  if (value === undefined) return 'Not present'
  if (value === null || value === '') return '—'
  if (typeof value === 'boolean') return value ? 'Yes' : 'No'
  return typeof value === 'object' ? JSON.stringify(value, null, 2) : String(value as string | number)
}
