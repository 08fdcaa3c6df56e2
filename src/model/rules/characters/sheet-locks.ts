import { refuse } from '../../base/refusal.ts'
import { sameParts } from '../../base/same-parts.ts'
import { joinNames } from '../../base/text.ts'
import type { Actor } from '../../records/actor.ts'
import type { CharacterSheet, SheetEquipmentLine } from '../../records/characters/character-sheet.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { sheetFieldNames } from '../../records/characters/sheet-permissions.ts'
import { mayEditSheetField, type SheetField } from './may-edit-sheet-field.ts'
import { changedFields } from './written-in-sheet.ts'

/** What play itself changes, evening after evening. */
const playState: readonly SheetField[] = [
  'hp',
  'tempHp',
  'inspiration',
  'deathSuccesses',
  'deathFailures',
  'conditions',
  'notes',
]

/** What is left of a sheet for the DM to guard, once play and the player's own fields are out. */
function guarded(purse: Purse, sheet: CharacterSheet): unknown {
  const open = (field: SheetField) =>
    playState.includes(field) || field === 'coins' || field === 'equipment' || mayEditSheetField(purse, field)
  const rest = Object.entries(sheet).filter(([field]) => !open(field as SheetField) && !isAward(field))
  return {
    ...Object.fromEntries(rest),
    ...(!open('resources') && { resources: sheet.resources.map(({ current: _, ...resource }) => resource) }),
    ...(!open('slots') && { slots: sheet.slots.map(({ used: _, ...slot }) => slot) }),
    ...(!open('spells') && { spells: sheet.spells.map(({ prepared: _, ...spell }) => spell) }),
  }
}

function isAward(field: string): boolean {
  return field === 'xp' || field === 'milestoneLevel'
}

/** Whether a player only put on, took off or used up what the character already had. Nobody uses up a house. */
export function isOnlyUsed(before: readonly SheetEquipmentLine[], after: readonly SheetEquipmentLine[]): boolean {
  const fixed = ({ quantity: _, equipped: _e, ...line }: SheetEquipmentLine) => line
  const isUse = after.every((line) => {
    const old = before.find((candidate) => candidate.id !== undefined && candidate.id === line.id)
    return old !== undefined && line.quantity <= old.quantity && sameParts(fixed(old), fixed(line))
  })
  // Older campaigns have houses of which nothing is left.
  const left = new Map(after.map(({ id, quantity }) => [id, quantity]))
  return isUse && before.filter(isDeed).every(({ id, quantity }) => (left.get(id) ?? 0) === quantity)
}

export const isDeed = ({ kind }: Pick<SheetEquipmentLine, 'kind'>) => kind === 'property'

/** Why a player may not change a sheet like this: the DM has locked it. */
export function sheetLockFault(
  purse: Purse,
  actor: Pick<Actor, 'role'>,
  before: CharacterSheet,
  after: CharacterSheet,
): string | undefined {
  if (actor.role === 'dm') return undefined
  if (!sameParts(guarded(purse, before), guarded(purse, after)))
    return 'Character editing is locked. Only the DM can approve these changes. Ask the DM to open editing; gameplay actions remain available.'
  if (!mayEditSheetField(purse, 'coins') && !sameParts(before.coins, after.coins))
    return 'Only the DM can adjust funds.'
  if (!mayEditSheetField(purse, 'level') && (before.xp !== after.xp || before.milestoneLevel !== after.milestoneLevel))
    return 'Only the DM can award XP or milestones.'
  if (!mayEditSheetField(purse, 'equipment') && !isOnlyUsed(before.equipment, after.equipment))
    return 'Only the DM can approve item changes; players may equip or consume existing items while editing is locked.'
  return undefined
}

const locked = ' Locked: '

/** Whether a change was refused for what the DM has locked, which it then names. */
export const isLockFault = (fault: string) => fault.includes(locked)

type Change = Parameters<typeof sheetLockFault>

export function assertSheetUnlocked(...change: Change): void {
  const fault = sheetLockFault(...change)
  if (fault)
    refuse(fault + locked + joinNames(lockedFields(...change).map((field) => `“${sheetFieldNames[field]}”`)) + '.')
}

/** The sheet as it is sent, without what the DM has locked of it. */
export function withoutLocked(...change: Change): CharacterSheet {
  const [, , before, after] = change
  return { ...after, ...Object.fromEntries(lockedFields(...change).map((field) => [field, before[field]])) }
}

const lockedFields = (...[purse, actor, before, after]: Change) =>
  changedFields(before, after).filter((field) =>
    sheetLockFault(purse, actor, before, { ...before, [field]: after[field] }),
  )
