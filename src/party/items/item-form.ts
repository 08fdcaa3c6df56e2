import { numberText, readNumber } from '#model/base/money/read-number.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { maxItemUses } from '#model/records/items/item-uses.ts'
import { type ItemDetails, itemDetails } from '#model/rules/items/item-details.ts'

/** In pounds. */
export const weightRange = { max: 9999, step: 'any' } as const

/** What the item editor holds. */
export interface ItemForm {
  name: string
  category: string
  notes: string
  /** Of one, as it is typed; empty where nobody knows. */
  weight: string
  details: ItemDetails
}

/** `category` is the one that the inventory sorts it under. */
export function itemForm(holding: Holding, category: string): ItemForm {
  const { name, notes, weight } = holding
  return { name, category, notes, weight: numberText(weight), details: itemDetails(holding) }
}

/** The item as the form has it, or what is wrong with the form. */
export function readItemForm(holding: Holding, { notes, details, ...form }: ItemForm): Holding | string {
  const name = form.name.trim()
  if (!name) return 'Enter a name.'
  const { number: weight, fault } = form.weight.trim() ? readNumber(form.weight, weightRange) : {}
  if (fault) return 'Enter a weight from 0 to 9,999, or leave it empty.'
  const { uses, requiresAttunement } = details
  if (uses && !(Number.isInteger(uses.max) && uses.max >= 1 && uses.max <= maxItemUses))
    return `Enter maximum uses from 1 to ${maxItemUses}.`
  if (uses && uses.current > uses.max) return `Enter uses left from 0 to ${uses.max}.`
  const { uses: _u, requiresAttunement: _r, weight: _w, category: stored, ...rest } = holding
  const typed = form.category.trim()
  // The kind's own word says nothing that isn't known.
  const category = typed === holding.kind ? stored : typed
  return {
    ...rest,
    name,
    notes,
    ...(category && { category }),
    ...(weight !== undefined && { weight }),
    ...(uses && { uses }),
    ...(requiresAttunement && { requiresAttunement }),
  }
}
