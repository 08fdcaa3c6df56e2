import type { CharacterSheet } from '../../records/characters/character-sheet.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { sheetFieldLabels, type SheetPermissionKey } from '../../records/characters/sheet-permissions.ts'

export type SheetField = keyof CharacterSheet

function isLabelled(field: SheetField): field is SheetPermissionKey {
  return Object.hasOwn(sheetFieldLabels, field)
}

/**
 * Whether the player may change a field of the character's sheet. What happens in play always may; the rest follows the
 * DM's word for the field, else whether editing is open. Coins and goods only ever follow their own word.
 */
export function mayEditSheetField(purse: Pick<Purse, 'permissions' | 'editingAllowed'>, field: SheetField): boolean {
  if (!isLabelled(field)) return field !== 'version'
  return purse.permissions?.[field] ?? (purse.editingAllowed === true && field !== 'coins' && field !== 'equipment')
}
