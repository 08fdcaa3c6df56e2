import { z } from '../../base/schema.ts'
import { id, image, name } from '../fields.ts'

export const marketLocationKinds = ['region', 'city', 'town', 'area'] as const

/** A region, a city or town in it, or an area of one of those. */
export const marketLocationSchema = z.object({
  id,
  kind: z.enum(marketLocationKinds),
  parentId: id.nullable(),
  name,
  description: z.string().max(4000),
  image: image.optional(),
})

export type MarketLocation = z.infer<typeof marketLocationSchema>
