import { z } from '../../base/schema.ts'
import { id, name, visibility } from '../fields.ts'

export const tokenSizeSquares = { tiny: 0.25, small: 1, medium: 1, large: 2, huge: 3, gargantuan: 4 } as const

export type TokenSizeClass = keyof typeof tokenSizeSquares

const offset = z.number().min(-0.5).max(0.5)
const square = z.int().min(0).max(199)

/** A place on the grid; the offsets are in squares. */
export const squarePositionSchema = z.strictObject({
  column: square,
  row: square,
  offsetX: offset.optional(),
  offsetY: offset.optional(),
})

export type SquarePosition = z.infer<typeof squarePositionSchema>

/** A character, ship, creature or thing on a map's grid. */
export const mapTokenSchema = z
  .strictObject({
    locked: z.boolean().optional(),
    controllerPurseIds: z.array(id).max(100).optional(),
    offsetX: offset.optional(),
    offsetY: offset.optional(),
    // The tabletop's own look and sight of a token come with the tabletop; until then they are kept as they are.
    style: z.unknown().optional(),
    vision: z.unknown().optional(),
    sizeClass: z.enum(Object.keys(tokenSizeSquares) as TokenSizeClass[]).optional(),
    footprint: z.union([z.literal(0.25), z.int().min(1).max(8)]).optional(),
    anchor: z.literal('corner').optional(),
    id,
    label: name,
    kind: z.enum(['character', 'ship', 'creature', 'other']),
    entityId: id.optional(),
    encounterId: id.optional(),
    combatantId: id.optional(),
    column: square,
    row: square,
    visibility,
  })
  .check(({ value: token, issues }) => {
    const fault = (message: string) => issues.push({ code: 'custom', message, input: token })
    if ((token.kind === 'character' || token.kind === 'ship') && !token.entityId)
      fault('Choose an existing character or ship.')
    if (token.kind === 'creature' && !(token.encounterId && token.combatantId)) fault('Choose an encounter combatant.')
    if (tokenFootprint(token) > 1 && token.anchor !== 'corner')
      fault('A token wider than one square is placed by its top-left square.')
  })

export type MapToken = z.infer<typeof mapTokenSchema>

/** A token's side in squares. */
export function tokenFootprint(token: { footprint?: number; sizeClass?: TokenSizeClass }): number {
  return token.footprint ?? (token.sizeClass ? tokenSizeSquares[token.sizeClass] : 1)
}
