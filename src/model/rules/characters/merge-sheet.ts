import { derivedId } from '../../base/derived-id.ts'
import { coinNames, type Coins, sameCoins } from '../../base/money/coins.ts'
import { must } from '../../base/refusal.ts'
import { sameParts } from '../../base/same-parts.ts'
import { sheetFieldNames } from '../../records/characters/sheet-permissions.ts'
import type { CharacterSheet, SheetEquipmentLine } from '../../records/characters/character-sheet.ts'
import { recounted } from './hit-points.ts'

const elsewhere = 'This character changed elsewhere.'
export const changedElsewhere = `${elsewhere} Export your draft, reload and retry.`

/** Whether a save was refused for what somebody else changed meanwhile. */
export const isChangedElsewhere = (error: unknown) => error instanceof Error && error.message.startsWith(elsewhere)

interface SentSheet {
  /** The sheet as the client loaded it. */
  before: CharacterSheet
  sheet: CharacterSheet
  changeId: string
}

/** The lists whose entries are merged one by one, by what tells them apart; the second name is the number that is counted. */
const lists: { [Field in 'attacks' | 'spells' | 'slots' | 'resources']: readonly [key: string, counted?: string] } = {
  attacks: ['name'],
  spells: ['name'],
  slots: ['level', 'used'],
  resources: ['name', 'current'],
}

/** Each of their abilities and skills stands for itself. */
const groups = new Set<keyof CharacterSheet>(['scores', 'saves', 'skills'])

/** Something as a client loaded it, as it sent it, and as it is now. */
type Versions<Value = unknown> = readonly [before: Value, sent: Value, current: Value]

/**
 * What a client changed, on top of the sheet as it is now: fields, and goods, spells and the like one by one. Whatever is
 * used up and regained counts as a difference, so that a rest that is saved late undoes no hit. Only where both changed
 * the same of all else is it refused. Whatever the client left alone comes from `current`, as the very same object, so that
 * a made-up baseline brings nothing in.
 */
export function mergeSheet(current: CharacterSheet, sent: SentSheet): CharacterSheet {
  const { before, sheet } = sent
  const merged = { ...current }
  const take = <Field extends keyof CharacterSheet>(field: Field) => {
    const value = mergeField(field, [before[field], sheet[field], current[field]], merged) as CharacterSheet[Field]
    if (value === undefined) delete merged[field]
    else merged[field] = value
  }
  for (const field of Object.keys({ ...before, ...sheet }) as (keyof CharacterSheet)[])
    if (!['hp', 'tempHp', 'coins', 'equipment'].includes(field)) take(field)
  return {
    ...merged,
    ...recounted(merged, before, sheet),
    coins: mergeCoins(before.coins, sheet.coins, current.coins),
    equipment: mergeEquipment(current.equipment, sent),
  }
}

function mergeField(field: keyof CharacterSheet, versions: Versions, { level }: CharacterSheet): unknown {
  const [before, sent, current] = versions
  if (sameParts(before, sent)) return current
  // Where nobody else changed anything, it stays in the order in which it was sent.
  if (sameParts(before, current)) return sent
  const name = sheetFieldNames[field]
  if (groups.has(field)) return mergeParts(name, versions as Versions<Parts>)
  if (field in lists) return mergeList(name, versions as Versions<readonly Parts[]>, lists[field as keyof typeof lists])
  if (field === 'deathSuccesses' || field === 'deathFailures') return settledCount(versions as Versions<number>, 3)
  const dice = field === 'hitDice' && settledDice(versions as Versions<string>, level)
  if (dice) return dice
  // The same experience twice may be one award or two.
  return isLeftAlone(name, versions, field === 'xp') ? current : sent
}

/** What both used up and regained, taken together, as far as there is any. */
function settledCount([before, sent, current]: Versions<number>, most: number): number {
  return Math.max(0, Math.min(most, current + sent - before))
}

/** The same for dice that are written, such as `3d8`; nothing if more than their number differs. */
function settledDice(versions: Versions<string>, level: number): string | undefined {
  const [before, sent, current] = versions.map((text) => /^(\d+)(d.*)$/i.exec(text) ?? [])
  if (!before?.[2] || before[2] !== sent?.[2] || before[2] !== current?.[2]) return undefined
  const counts = [Number(before[1]), Number(sent[1]), Number(current[1])] as const
  return `${settledCount(counts, Math.max(level, ...counts))}${before[2]}`
}

type Parts = Readonly<Record<string, unknown>>

function mergeParts(name: string, [before, sent, current]: Versions<Parts>, counted?: string): Parts {
  const merged = { ...current }
  for (const part of Object.keys({ ...before, ...sent }))
    if (part !== counted && !isLeftAlone(name, [before[part], sent[part], current[part]])) merged[part] = sent[part]
  if (counted !== undefined) {
    const counts = [before[counted], sent[counted], current[counted]] as unknown as Versions<number>
    merged[counted] = settledCount(counts, Number(merged['max']))
  }
  return merged
}

function mergeList(
  name: string,
  versions: Versions<readonly Parts[]>,
  [key, counted]: readonly [key: string, counted?: string],
): Parts[] {
  const [known, sent, held] = versions.map((entries) => byKey(entries, key)) as [
    Map<string, Parts>,
    Map<string, Parts>,
    Map<string, Parts>,
  ]
  for (const id of new Set([...known.keys(), ...sent.keys()])) {
    const [before, next, now] = [known.get(id), sent.get(id), held.get(id)]
    const what = key === 'name' ? id : name
    if (before && next && now) held.set(id, mergeParts(what, [before, next, now], counted))
    else if (isLeftAlone(what, [before, next, now])) continue
    else if (next) held.set(id, next)
    else held.delete(id)
  }
  return [...held.values()]
}

/** Two entries of one name are told apart by their order. */
function byKey(entries: readonly Parts[], key: string): Map<string, Parts> {
  const found = new Map<string, Parts>()
  for (const entry of entries) {
    let id = String(entry[key])
    while (found.has(id)) id += '+'
    found.set(id, entry)
  }
  return found
}

/** Refuses what was changed here and elsewhere, unless both made the same of it and it isn't counted. */
function isLeftAlone(name: string, [before, sent, current]: Versions, counts = false): boolean {
  if (sameParts(before, sent) || (!counts && sameParts(sent, current))) return true
  must(sameParts(before, current), changedTwice(name))
  return false
}

const changedTwice = (name: string) => `${elsewhere} Somebody else changed “${name}”, too.`

/** What came and went here and elsewhere, taken together. */
function addUp(name: string, [before, sent, current]: Versions<number>): number {
  const sum = current + sent - before
  must(sum >= 0, changedTwice(name))
  return sum
}

function mergeCoins(before: Coins, sent: Coins, current: Coins): Coins {
  if (sameCoins(before, sent)) return current
  const merged = { ...current }
  for (const coin of coinNames) merged[coin] = addUp(sheetFieldNames.coins, [before[coin], sent[coin], current[coin]])
  return merged
}

function mergeEquipment(
  current: readonly SheetEquipmentLine[],
  { before, sheet, changeId }: SentSheet,
): SheetEquipmentLine[] {
  const [known, sent] = [byId(before.equipment), byId(sheet.equipment)]
  must(sent.size === sheet.equipment.filter(({ id }) => id !== undefined).length, 'Duplicate inventory item.')
  must(
    [...sent.keys()].every((id) => known.has(id)),
    'Unknown inventory item. Reload the sheet.',
  )
  const held = byId(current)
  for (const [id, line] of known) {
    const [next, now] = [sent.get(id), held.get(id)]
    if (next && now) held.set(id, mergeLine(line, next, now))
    else if (!isLeftAlone(line.name, [line, next, now])) held.delete(id)
  }
  const added = sheet.equipment.flatMap((line, index) =>
    line.id === undefined ? [{ ...line, id: newItemId(changeId, index) }] : [],
  )
  return [...held.values(), ...added]
}

function mergeLine(before: SheetEquipmentLine, sent: SheetEquipmentLine, current: SheetEquipmentLine) {
  if (sameParts(before, sent)) return current
  const { name } = before
  const quantity = addUp(name, [before.quantity, sent.quantity, current.quantity])
  const lines = [before, sent, current].map((line) => ({ ...line, quantity })) as [unknown, unknown, unknown]
  return isLeftAlone(name, lines) ? { ...current, quantity } : { ...sent, quantity }
}

/** The id of an item that a change adds: the one at this place of the sheet. */
export function newItemId(changeId: string, index: number): string {
  return derivedId(changeId, `-item-${index}`)
}

function byId(lines: readonly SheetEquipmentLine[]): Map<string, SheetEquipmentLine> {
  return new Map(lines.flatMap((line) => (line.id === undefined ? [] : [[line.id, line]])))
}
