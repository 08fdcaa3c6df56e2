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
type MarketLocationKind = MarketLocation['kind']

/** Whether a place may lie directly in one of another kind: null for in none, undefined where that one isn't known. */
export function fitsInPlace(kind: MarketLocationKind, parentKind: MarketLocationKind | null | undefined): boolean {
  if (kind === 'region') return parentKind === null
  return kind === 'area' ? parentKind === 'city' || parentKind === 'town' : parentKind === 'region'
}
