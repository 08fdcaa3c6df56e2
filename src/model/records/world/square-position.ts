import { z } from '../../base/schema.ts'

/** The number of a column or row of a grid. */
export const squareIndex = z.int().min(0).max(199)

/** How far from the middle of its square a token stands, in squares. */
export const squareOffset = z.number().min(-0.5).max(0.5)

export const squarePositionSchema = z.strictObject({
  column: squareIndex,
  row: squareIndex,
  offsetX: squareOffset.optional(),
  offsetY: squareOffset.optional(),
})

export type SquarePosition = z.infer<typeof squarePositionSchema>
