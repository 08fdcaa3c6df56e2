import { z } from '../../base/schema.ts'

/** Charges of an item. For several units they count the unit in use; the others are full. */
export const maxItemUses = 1000

export const itemUsesSchema = z
  .strictObject({
    current: z.int().min(0).max(maxItemUses),
    max: z.int().min(1).max(maxItemUses),
    whenEmpty: z.enum(['remove', 'keep']),
  })
  .refine((uses) => uses.current <= uses.max, "Uses left can't be more than the maximum.")

export type ItemUses = z.infer<typeof itemUsesSchema>

interface Usable {
  kind: 'item' | 'property'
  uses?: ItemUses | undefined
  service?: boolean | undefined
}

/** How often something can be used: whatever counts no charges is used up as it is used, such as a torch. */
export function usesOf({ kind, uses, service }: Usable): ItemUses | undefined {
  return uses ?? (kind === 'item' && !service ? { current: 1, max: 1, whenEmpty: 'remove' } : undefined)
}
