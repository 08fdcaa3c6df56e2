import { z } from '../../base/schema.ts'
import { fraction } from '../fields.ts'

/** How a diagonal step is counted. */
const gridDiagonals = ['equal', 'euclidean', 'orthogonal', 'alternating'] as const

/** Fractions such as 0.1 + 0.9 may add up to a hair more than the whole image. */
const wholeImage = 1.000000001

/** The square grid over a map. Squares count from 0 at its top-left corner. */
export const mapGridSchema = z
  .strictObject({
    columns: z.int().min(1).max(200),
    rows: z.int().min(1).max(200),
    feetPerTile: z.number().min(0.1).max(1_000_000).default(5),
    diagonal: z.enum(gridDiagonals).default('equal'),
    x: fraction.default(0),
    y: fraction.default(0),
    width: z.number().min(0.01).max(1).default(1),
    height: z.number().min(0.01).max(1).default(1),
  })
  .refine(
    ({ x, y, width, height }) => x + width <= wholeImage && y + height <= wholeImage,
    'Grid must fit inside the map image.',
  )

export type MapGrid = z.infer<typeof mapGridSchema>
