import { cutText, wholeNumberIn } from '#model/base/text.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { type ItemUses, maxItemUses } from '#model/records/items/item-uses.ts'

/** What the item editor holds, as it is typed. */
export interface ItemForm {
  name: string
  category: string
  notes: string
  tracksUses: boolean
  max: string
  /** Only for an item that has no uses yet; empty means full. */
  left: string
  whenEmpty: ItemUses['whenEmpty']
  needsAttunement: boolean
  requirement: string
}

const anyAttunement = 'Requires attunement'

/** `category` is the one that the inventory sorts it under. */
export function itemForm(holding: Holding, category: string): ItemForm {
  const { name, notes, uses, requiresAttunement } = holding
  return {
    name,
    category,
    notes,
    tracksUses: uses !== undefined,
    max: String(uses?.max ?? 1),
    left: '',
    whenEmpty: uses?.whenEmpty ?? 'remove',
    needsAttunement: requiresAttunement !== undefined,
    requirement: requiresAttunement ?? anyAttunement,
  }
}

/** The item as the form has it, or what is wrong with the form. */
export function readItemForm(holding: Holding, form: ItemForm): Holding | string {
  const name = form.name.trim()
  if (!name) return 'Enter a name.'
  const isItem = holding.kind === 'item'
  const uses = isItem && form.tracksUses ? readUses(holding.uses, form) : undefined
  if (typeof uses === 'string') return uses
  const requirement = isItem && form.needsAttunement && (cutText(form.requirement.trim(), 200) || anyAttunement)
  const { uses: _u, requiresAttunement: _r, category: stored, ...rest } = holding
  const typed = form.category.trim()
  // The kind's own word says nothing that isn't known.
  const category = typed === holding.kind ? stored : typed
  return {
    ...rest,
    name,
    notes: form.notes,
    ...(category && { category }),
    ...(uses && { uses }),
    ...(requirement && { requiresAttunement: requirement }),
  }
}

function readUses(stored: ItemUses | undefined, { max: typedMax, left, whenEmpty }: ItemForm): ItemUses | string {
  const max = wholeNumberIn(typedMax, 1, maxItemUses)
  if (max === undefined) return `Enter maximum uses from 1 to ${maxItemUses}.`
  if (stored) return { current: Math.min(stored.current, max), max, whenEmpty }
  const current = left.trim() === '' ? max : wholeNumberIn(left, 0, max)
  return current === undefined ? `Enter uses left from 0 to ${max}.` : { current, max, whenEmpty }
}
