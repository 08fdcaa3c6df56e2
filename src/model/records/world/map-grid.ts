import { z } from '../../base/schema.ts'
import { fraction } from '../fields.ts'

const span = z.number().min(0.01).max(1)

/** The squares laid over a map's picture, from its top left corner. */
export const mapGridSchema = z
  .strictObject({
    columns: z.int().min(1).max(200),
    rows: z.int().min(1).max(200),
    feetPerTile: z.number().min(0.1).max(1_000_000).default(5),
    diagonal: z.enum(['equal', 'euclidean', 'orthogonal', 'alternating']).default('equal'),
    x: fraction.default(0),
    y: fraction.default(0),
    width: span.default(1),
    height: span.default(1),
  })
  .refine(
    (grid) => grid.x + grid.width <= 1.000000001 && grid.y + grid.height <= 1.000000001,
    'Grid must fit inside the map image.',
  )

export type MapGrid = z.infer<typeof mapGridSchema>

export const mapPointSchema = z.strictObject({ x: fraction, y: fraction })

export type MapPoint = z.infer<typeof mapPointSchema>

/** A measured distance between two handles; `aspect` is the picture's width over its height. */
export const mapScaleSchema = z
  .strictObject({
    a: mapPointSchema,
    b: mapPointSchema,
    distance: z.number().gt(0).max(1_000_000),
    unit: z.enum(['mi', 'km', 'ft']),
    aspect: z.number().min(0.01).max(100),
  })
  .refine(({ a, b, aspect }) => Math.hypot((b.x - a.x) * aspect, b.y - a.y) >= 0.001, 'Drag the scale handles apart.')

export type MapScale = z.infer<typeof mapScaleSchema>
