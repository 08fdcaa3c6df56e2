import { derivedId } from '../../base/derived-id.ts'
import { mergeTexts } from '../../base/merge-texts.ts'
import { coinNames, type Coins, sameCoins } from '../../base/money/coins.ts'
import { must } from '../../base/refusal.ts'
import { sameParts } from '../../base/same-parts.ts'
import { joinNames } from '../../base/text.ts'
import {
  type CharacterSheet,
  longSheetText,
  type SheetEquipmentLine,
  shortSheetText,
} from '../../records/characters/character-sheet.ts'
import { sheetFieldNames, sheetPartName } from '../../records/characters/sheet-permissions.ts'
import { recounted } from './hit-points.ts'

const elsewhere = 'This character changed elsewhere.'
export const changedElsewhere = `${elsewhere} Export your draft, reload and retry.`

/** Whether a save was refused for what somebody else changed meanwhile. */
export const isChangedElsewhere = (error: unknown) => error instanceof Error && error.message.startsWith(elsewhere)

/** Whether it says that both changed the same: then the user may say whose counts. */
export const isClash = (fault: string) => fault.startsWith(elsewhere) && fault !== changedElsewhere

/** What such a refusal says of both changes, for where the rest was saved. */
export const withoutElsewhere = (fault: string) => fault.slice(elsewhere.length + 1)

interface SentSheet {
  /** The sheet as the client loaded it. */
  before: CharacterSheet
  sheet: CharacterSheet
  /** Gives new items their ids; without it, they stay new. */
  changeId?: string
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

/** The texts that go on growing: what two people write in one stands there together, as long as there is room. */
const written: Partial<Record<string, (text: string) => string>> = {
  conditions: shortSheetText,
  description: longSheetText,
  features: longSheetText,
  notes: longSheetText,
  source: longSheetText,
}

/** Whether the client's counts, where both changed the same. */
type IsMine = (name: string, current?: unknown) => boolean

/** Something as a client loaded it, as it sent it, and as it is now. */
type Versions<Value = unknown> = readonly [before: Value, sent: Value, current: Value]

/**
 * What a client changed, on top of the sheet as it is now: fields, and goods, spells and the like one by one. Whatever is
 * used up and regained counts as a difference, so that a rest that is saved late undoes no hit. Only where both changed
 * the same of all else is it refused, unless it is told whose counts. Whatever the client left alone comes from `current`,
 * as the very same object, so that a made-up baseline brings nothing in.
 */
export function mergeSheet(current: CharacterSheet, sent: SentSheet, prefer?: 'mine' | 'theirs'): CharacterSheet {
  const { before, sheet } = sent
  const clashes = new Map<string, string[]>()
  const isMine: IsMine = (name, theirs) => {
    clashes.set(name, [...(clashes.get(name) ?? []), ...shortly(theirs)])
    return prefer === 'mine'
  }
  const merged = { ...current }
  const take = <Field extends keyof CharacterSheet>(field: Field) => {
    const value = mergeField(
      field,
      [before[field], sheet[field], current[field]],
      merged.level,
      isMine,
    ) as CharacterSheet[Field]
    if (value === undefined) delete merged[field]
    else merged[field] = value
  }
  for (const field of Object.keys({ ...before, ...sheet }) as (keyof CharacterSheet)[])
    if (!['hp', 'tempHp', 'coins', 'equipment'].includes(field)) take(field)
  const coins = mergeCoins([before.coins, sheet.coins, current.coins], isMine)
  const equipment = mergeEquipment(current.equipment, sent, isMine)
  must(
    prefer !== undefined || clashes.size === 0,
    `${elsewhere} Somebody else changed ${joinNames(Array.from(clashes, clashText))}, too.`,
  )
  const hitPoints = recounted(merged, before, sheet)
  // Whoever gets up begins anew with death saves, should they fall again.
  const isUpAgain = (current.hp === 0 || before.hp === 0) && hitPoints.hp > 0
  return { ...merged, ...hitPoints, ...(isUpAgain && { deathSuccesses: 0, deathFailures: 0 }), coins, equipment }
}

function mergeField(field: keyof CharacterSheet, versions: Versions, level: number, isMine: IsMine): unknown {
  const [before, sent, current] = versions
  if (sameParts(before, sent)) return current
  // Where nobody else changed anything, it stays in the order in which it was sent.
  if (sameParts(before, current)) return sent
  const name = sheetFieldNames[field]
  if (groups.has(field)) return mergeParts(name, versions as Versions<Parts>, isMine)
  if (field in lists)
    return mergeList(name, versions as Versions<readonly Parts[]>, lists[field as keyof typeof lists], isMine)
  if (field === 'deathSuccesses' || field === 'deathFailures') return settledCount(versions as Versions<number>, 3)
  const dice = field === 'hitDice' && settledDice(versions as Versions<string>, level)
  if (dice) return dice
  // The same experience twice may be one award or two.
  return bothTexts(field, versions) ?? (isLeftAlone(name, versions, isMine, field === 'xp') ? current : sent)
}

/** A text in which both wrote, with what both made of it; nothing for all else, and where it would get too long. */
function bothTexts(field: string, [before, sent, current]: Versions): string | undefined {
  const fitted = written[field]
  if (!fitted || sameParts(before, sent) || sameParts(before, current)) return undefined
  const text = mergeTexts(String(before), String(sent), String(current), fitted === shortSheetText ? 'items' : 'lines')
  return fitted(text) === text ? text : undefined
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

function mergeParts(name: string, [before, sent, current]: Versions<Parts>, isMine: IsMine, counted?: string): Parts {
  const merged = { ...current }
  for (const part of Object.keys({ ...before, ...sent })) {
    if (part === counted) continue
    const versions = [before[part], sent[part], current[part]] as const
    const text = bothTexts(part, versions)
    const isMinePart: IsMine = (what, theirs) =>
      isMine(what, shortly(theirs).length > 0 ? `${sheetPartName(part)} ${String(theirs)}` : '')
    if (text !== undefined) merged[part] = text
    else if (isLeftAlone(name, versions, isMinePart)) continue
    else if (sent[part] === undefined) delete merged[part]
    else merged[part] = sent[part]
  }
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
  isMine: IsMine,
): Parts[] {
  const known = byKey(versions[0], key)
  const [sent, held] = [versions[1], versions[2]].map((entries) => asKnown(byKey(entries, key), known)) as [
    Map<string, Parts>,
    Map<string, Parts>,
  ]
  for (const id of new Set([...known.keys(), ...sent.keys()])) {
    const [before, next, now] = [known.get(id), sent.get(id), held.get(id)]
    const { name: what = name } = (before ?? next) as { name?: string }
    if (before && next && now) held.set(id, mergeParts(what, [before, next, now], isMine, counted))
    else if (isLeftAlone(what, [before, next, now], isMine)) continue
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

/** A new name in the place of one that is gone: it is the same entry, which somebody else may be using up meanwhile. */
function asKnown(entries: ReadonlyMap<string, Parts>, known: ReadonlyMap<string, Parts>): Map<string, Parts> {
  const places = [...known.keys()]
  return new Map(
    Array.from(entries, ([id, entry], place) => {
      const earlier = places[place]
      return [earlier === undefined || known.has(id) || entries.has(earlier) ? id : earlier, entry]
    }),
  )
}

/** Asks who counts where both changed it, unless both made the same of it and it isn't counted. */
function isLeftAlone(name: string, [before, sent, current]: Versions, isMine: IsMine, counts = false): boolean {
  if (sameParts(before, sent) || (!counts && sameParts(sent, current))) return true
  return !sameParts(before, current) && !isMine(name, current)
}

/** What it is by now is told where a line can say it. */
function shortly(current: unknown): string[] {
  const text = typeof current === 'string' || typeof current === 'number' ? shortSheetText(String(current)) : ''
  return text ? [`“${text}”`] : []
}

const clashText = ([name, now]: readonly [string, readonly string[]]) =>
  `“${name}”${now.length > 0 ? ` (now ${now.join(', ')})` : ''}`

/** What came and went here and elsewhere, taken together. */
function addUp(name: string, [before, sent, current]: Versions<number>, isMine: IsMine): number {
  const sum = current + sent - before
  if (sum >= 0) return sum
  return isMine(name) ? 0 : current
}

function mergeCoins([before, sent, current]: Versions<Coins>, isMine: IsMine): Coins {
  if (sameCoins(before, sent)) return current
  const merged = { ...current }
  for (const coin of coinNames)
    merged[coin] = addUp(sheetFieldNames.coins, [before[coin], sent[coin], current[coin]], isMine)
  return merged
}

function mergeEquipment(
  current: readonly SheetEquipmentLine[],
  { before, sheet, changeId }: SentSheet,
  isMine: IsMine,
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
    // Of what was sold meanwhile, nobody needs to hear that it was put on.
    const { equipped } = line
    if (next && now) held.set(id, mergeLine([line, next, now], isMine))
    else if (!isLeftAlone(line.name, [line, next && { ...next, equipped }, now], isMine)) held.delete(id)
  }
  const added = sheet.equipment.flatMap((line, index) =>
    line.id === undefined ? [{ ...line, ...(changeId !== undefined && { id: newItemId(changeId, index) }) }] : [],
  )
  return [...held.values(), ...added]
}

function mergeLine([before, sent, current]: Versions<SheetEquipmentLine>, isMine: IsMine): SheetEquipmentLine {
  if (sameParts(before, sent)) return current
  const { name } = before
  const quantity = addUp(name, [before.quantity, sent.quantity, current.quantity], isMine)
  const lines = [before, sent, current].map((line) => ({ ...line, quantity })) as unknown as Versions<Parts>
  return mergeParts(name, lines, isMine) as unknown as SheetEquipmentLine
}

/** The id of an item that a change adds: the one at this place of the sheet. */
export function newItemId(changeId: string, index: number): string {
  return derivedId(changeId, `-item-${index}`)
}

function byId(lines: readonly SheetEquipmentLine[]): Map<string, SheetEquipmentLine> {
  return new Map(lines.flatMap((line) => (line.id === undefined ? [] : [[line.id, line]])))
}
