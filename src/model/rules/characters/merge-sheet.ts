import { derivedId } from '../../base/derived-id.ts'
import { coinNames, type Coins, sameCoins } from '../../base/money/coins.ts'
import { must } from '../../base/refusal.ts'
import { sameParts } from '../../base/same-parts.ts'
import { sheetFieldNames } from '../../records/characters/sheet-permissions.ts'
import type { CharacterSheet, SheetEquipmentLine } from '../../records/characters/character-sheet.ts'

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

/**
 * Whether a field is counted, as what is used up and regained is: the same number twice is two changes, such as two hits.
 * Of all else, both made the same.
 */
const isCounted: Record<keyof CharacterSheet, boolean> = {
  version: false,
  name: false,
  species: false,
  classes: false,
  background: false,
  level: false,
  xp: true,
  milestoneLevel: false,
  edition: false,
  description: false,
  portrait: false,
  scores: false,
  proficiency: false,
  saves: false,
  skills: false,
  hp: true,
  maxHp: false,
  tempHp: true,
  ac: false,
  speed: false,
  initiative: false,
  inspiration: false,
  deathSuccesses: true,
  deathFailures: true,
  conditions: false,
  hitDice: true,
  spellAbility: false,
  spellAttackExtra: false,
  spellDcExtra: false,
  attacks: false,
  spells: false,
  slots: true,
  resources: true,
  equipment: true,
  coins: true,
  features: false,
  notes: false,
  source: false,
}

/**
 * What a client changed, on top of the sheet as it is now: fields, and goods line by line. Only where both changed the
 * same is it refused; coins and quantities add up. Whatever the client left alone comes from `current`, as the very same
 * object, so that a made-up baseline brings nothing in.
 */
export function mergeSheet(current: CharacterSheet, sent: SentSheet): CharacterSheet {
  const { before, sheet } = sent
  const merged = { ...current }
  const take = <Field extends keyof CharacterSheet>(field: Field) => {
    const value = sheet[field]
    if (isLeftAlone(sheetFieldNames[field], [before[field], value, current[field]], isCounted[field])) return
    if (value === undefined) delete merged[field]
    else merged[field] = value
  }
  for (const field of Object.keys({ ...before, ...sheet }) as (keyof CharacterSheet)[])
    if (field !== 'equipment' && field !== 'coins') take(field)
  return {
    ...merged,
    coins: mergeCoins(before.coins, sheet.coins, current.coins),
    equipment: mergeEquipment(current.equipment, sent),
  }
}

/** Refuses what was changed here and elsewhere, unless both made the same of it and it isn't counted. */
function isLeftAlone(name: string, [before, sent, current]: readonly unknown[], counts = false): boolean {
  if (sameParts(before, sent) || (!counts && sameParts(sent, current))) return true
  must(sameParts(before, current), changedTwice(name))
  return false
}

const changedTwice = (name: string) =>
  `${elsewhere} Somebody else changed “${name}”, too: put back the old value, and you can save the rest.`

/** What came and went here and elsewhere, taken together. */
function addUp(name: string, [before, sent, current]: readonly [number, number, number]): number {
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
  const lines = [before, sent, current].map((line) => ({ ...line, quantity }))
  return isLeftAlone(name, lines) ? { ...current, quantity } : { ...sent, quantity }
}

/** The id of an item that a change adds: the one at this place of the sheet. */
export function newItemId(changeId: string, index: number): string {
  return derivedId(changeId, `-item-${index}`)
}

function byId(lines: readonly SheetEquipmentLine[]): Map<string, SheetEquipmentLine> {
  return new Map(lines.flatMap((line) => (line.id === undefined ? [] : [[line.id, line]])))
}
