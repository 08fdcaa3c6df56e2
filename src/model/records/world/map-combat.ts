import { z } from '../../base/schema.ts'
import { id } from '../fields.ts'

const combat = {
  mapId: id,
  status: z.enum(['draft', 'active', 'concluded']),
  round: z.int().min(0),
}

/** What the server tells players of a fight on a map: whose turn it is. */
export const mapCombatHudSchema = z.strictObject({ ...combat, activeTokenId: id.optional() })

export type MapCombatHud = z.infer<typeof mapCombatHudSchema>

/** The order of a fight on a map, as the seat that asks may see it. */
export const mapCombatOrderSchema = z.strictObject({
  ...combat,
  /** Nobody acts yet, not even somebody whom the seat doesn't see. */
  waiting: z.literal(true).optional(),
  /** The tokens of dead creatures. */
  fallen: z.array(id).max(200).optional(),
  entries: z
    .array(
      z.strictObject({
        tokenId: id,
        label: z.string().max(160),
        initiative: z.number().nullable(),
        active: z.boolean(),
        /** The viewer's own. */
        own: z.boolean(),
        hp: z.int().optional(),
        maxHp: z.int().optional(),
      }),
    )
    .max(200),
})

export type MapCombatOrder = z.infer<typeof mapCombatOrderSchema>
