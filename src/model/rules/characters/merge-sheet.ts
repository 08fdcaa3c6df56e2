import { derivedId } from '../../base/derived-id.ts'
import { must } from '../../base/refusal.ts'
import { sameParts } from '../../base/same-parts.ts'
import type { CharacterSheet, SheetEquipmentLine } from '../../records/characters/character-sheet.ts'

export const changedElsewhere = 'This character changed elsewhere. Export your draft, reload and retry.'

interface SentSheet {
  /** The sheet as the client loaded it. */
  before: CharacterSheet
  sheet: CharacterSheet
  changeId: string
}

/**
 * What a client changed, on top of the sheet as it is now: fields, and goods line by line. Only where both changed the
 * same is it refused. Whatever the client left alone comes from `current`, as the very same object, so that a made-up
 * baseline brings nothing in.
 */
export function mergeSheet(current: CharacterSheet, sent: SentSheet): CharacterSheet {
  const { before, sheet } = sent
  const merged = { ...current }
  const take = <Field extends keyof CharacterSheet>(field: Field) => {
    const value = sheet[field]
    if (isLeftAlone(before[field], value, current[field])) return
    if (value === undefined) delete merged[field]
    else merged[field] = value
  }
  for (const field of Object.keys({ ...before, ...sheet }) as (keyof CharacterSheet)[])
    if (field !== 'equipment') take(field)
  return { ...merged, equipment: mergeEquipment(current.equipment, sent) }
}

/** Refuses what was changed here and elsewhere, unless both made the same of it. */
function isLeftAlone(before: unknown, sent: unknown, current: unknown): boolean {
  if (sameParts(before, sent) || sameParts(sent, current)) return true
  must(sameParts(before, current), changedElsewhere)
  return false
}

function mergeEquipment(
  current: readonly SheetEquipmentLine[],
  { before, sheet, changeId }: SentSheet,
): SheetEquipmentLine[] {
  const [known, sent] = [byId(before.equipment), byId(sheet.equipment)]
  must(sent.size === sheet.equipment.filter(({ id }) => id !== undefined).length, 'Duplicate inventory item.')
  must(
    sent.keys().every((id) => known.has(id)),
    'Unknown inventory item. Reload the sheet.',
  )
  const held = byId(current)
  for (const [id, line] of known)
    if (!isLeftAlone(line, sent.get(id), held.get(id))) setOrDelete(held, id, sent.get(id))
  const added = sheet.equipment.flatMap((line, index) =>
    line.id === undefined ? [{ ...line, id: newItemId(changeId, index) }] : [],
  )
  return [...held.values(), ...added]
}

/** The id of an item that a change adds: the one at this place of the sheet. */
export function newItemId(changeId: string, index: number): string {
  return derivedId(changeId, `-item-${index}`)
}

function byId(lines: readonly SheetEquipmentLine[]): Map<string, SheetEquipmentLine> {
  return new Map(lines.flatMap((line) => (line.id === undefined ? [] : [[line.id, line]])))
}

function setOrDelete<Value>(map: Map<string, Value>, key: string, value: Value | undefined): void {
  if (value === undefined) map.delete(key)
  else map.set(key, value)
}
