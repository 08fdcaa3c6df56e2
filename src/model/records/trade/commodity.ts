import { z } from '../../base/schema.ts'
import { copper, key, name, weight } from '../fields.ts'
import { marketCategories } from './market-category.ts'

/** Goods that are traded by the unit at exchanges. */
export const commoditySchema = z.strictObject({
  id: key,
  name,
  unit: name,
  description: z.string().max(4000).default(''),
  category: z.enum(marketCategories),
  baseCopper: copper.min(1),
  weight,
  /** The building material that it counts as. */
  materialKey: key.optional(),
  /** Seasons leave other goods alone. */
  active: z.boolean(),
})

export type Commodity = z.infer<typeof commoditySchema>
