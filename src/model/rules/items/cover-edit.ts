/*
 * Applies a sheet's line to an unidentified holding after comparing it with what players are
 * shown. The result is a copy that keeps the true name, notes and value, since nothing but
 * quantity and `equipped` is taken from the edit.
 */
import { must } from '../../base/refusal.ts'
import type { SheetEquipmentLine } from '../../records/characters/character-sheet.ts'
import type { Holding } from '../../records/items/holding.ts'
import { toldHolding } from './told-holding.ts'

/** The only change that a sheet makes to an unidentified item: how many there are, and whether it is worn. */
export function applyCoverEdit(
  holding: Holding,
  edit: Partial<SheetEquipmentLine> & Pick<SheetEquipmentLine, 'name' | 'quantity'>,
): Holding {
  must(holding.unidentified, 'Not an unidentified item.')
  const shown = toldHolding(holding)
  // Apart from weight, a field left out counts as its default, not as unchanged.
  const { name, notes = '', unitCopper = 0, kind = 'item', weight = shown.weight ?? 0, quantity, equipped } = edit
  must(
    name === shown.name &&
      notes === shown.notes &&
      unitCopper === shown.unitCopper &&
      kind === shown.kind &&
      weight === (shown.weight ?? 0),
    'This item is unidentified. Only its quantity and whether it is equipped change here; the DM edits it from Party → Funds & inventory.',
  )
  return { ...holding, quantity, ...(equipped !== undefined && { equipped }) }
}
