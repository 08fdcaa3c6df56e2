import { z } from '../../base/schema.ts'
import { color, id, name, visibility } from '../fields.ts'
import { squareIndex, squareOffset } from './square-position.ts'
import { tokenFootprint, tokenSizeClasses } from './token-size.ts'

/** How a token is drawn, what it sees and who may move it. */
const tokenExtensionFields = {
  /** Only the DM moves it. */
  locked: z.boolean().optional(),
  controllerPurseIds: z.array(id).max(100).optional(),
  offsetX: squareOffset.optional(),
  offsetY: squareOffset.optional(),
  style: z
    .strictObject({
      color: color.optional(),
      size: z.number().min(0.25).max(8).default(1),
      labels: z.enum(['always', 'selected', 'never']).default('always'),
    })
    .optional(),
  vision: z
    .strictObject({
      enabled: z.boolean().default(true),
      rangeFeet: z.number().positive().max(1_000_000).default(60),
      darkvisionFeet: z.number().min(0).max(1_000_000).default(0),
    })
    .optional(),
  sizeClass: z.enum(tokenSizeClasses).optional(),
  /** The map from which it came here through an entrance: its player knows that way. */
  cameFrom: id.optional(),
  /** Its side in squares, where that differs from its size class: a quarter, or whole squares. */
  footprint: z.union([z.literal(0.25), z.int().min(1).max(8)]).optional(),
  /** `corner`: column and row name its top-left square. */
  anchor: z.literal('corner').optional(),
}

/** A token on a map's grid. */
export const mapTokenSchema = z
  .strictObject({
    ...tokenExtensionFields,
    id,
    label: name,
    kind: z.enum(['character', 'ship', 'creature', 'other']),
    /** The character's purse, or the ship's property holding. */
    entityId: id.optional(),
    encounterId: id.optional(),
    combatantId: id.optional(),
    column: squareIndex,
    row: squareIndex,
    visibility,
  })
  .refine(
    ({ kind, entityId }) => (kind !== 'character' && kind !== 'ship') || entityId !== undefined,
    'Choose an existing character or ship.',
  )
  .refine(
    ({ kind, encounterId, combatantId }) =>
      kind !== 'creature' || (encounterId !== undefined && combatantId !== undefined),
    'Choose an encounter combatant.',
  )
  .refine(
    (token) => tokenFootprint(token) <= 1 || token.anchor === 'corner',
    'A token wider than one square is placed by its top-left square.',
  )

export type MapToken = z.infer<typeof mapTokenSchema>
