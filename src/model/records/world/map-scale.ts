import { z } from '../../base/schema.ts'
import { mapPointSchema } from './map-point.ts'

/** A distance measured between two handles on a map. */
export const mapScaleSchema = z
  .strictObject({
    a: mapPointSchema,
    b: mapPointSchema,
    distance: z.number().positive().max(1_000_000),
    unit: z.enum(['mi', 'km', 'ft']),
    /** The image's width divided by its height. */
    aspect: z.number().min(0.01).max(100),
  })
  .refine(({ a, b, aspect }) => Math.hypot((b.x - a.x) * aspect, b.y - a.y) >= 0.001, 'Drag the scale handles apart.')

export type MapScale = z.infer<typeof mapScaleSchema>
