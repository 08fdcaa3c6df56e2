/*
 * Links a property's job to a ship and to the effect it has there. `kind` decides the shape: a
 * repair names a component and at least 1 HP, an upgrade carries its whole definition.
 */
import { z } from '../../base/schema.ts'
import { id } from '../fields.ts'
import { shipUpgradeSchema } from './ship-config.ts'
import { shipCount } from './ship-stats.ts'

/** What a property's project does for a ship once it is finished. */
export const shipWorkSchema = z.strictObject({
  jobId: id,
  propertyId: id,
  facilityId: id,
  effect: z.discriminatedUnion('kind', [
    z.strictObject({ kind: z.literal('repair'), componentId: id, hp: shipCount.min(1) }),
    z.strictObject({ kind: z.literal('upgrade'), upgrade: shipUpgradeSchema }),
  ]),
  recipeFingerprint: z.string(),
  applied: z.boolean(),
})

export type ShipWork = z.infer<typeof shipWorkSchema>
