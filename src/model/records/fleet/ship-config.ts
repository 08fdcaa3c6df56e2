import { z } from '../../base/schema.ts'
import { copper, id, name } from '../fields.ts'
import { cargoWeight, milesPerDay, shipComponentSchema, shipCount, shipStatsSchema } from './ship-stats.ts'

const shipMaterials = z.array(z.strictObject({ materialKey: id, quantity: shipCount.min(1) })).max(100)

/** What fitting the upgrade takes, and what it adds to the ship. */
export const shipUpgradeSchema = z.strictObject({
  key: id,
  name,
  laborDays: shipCount.min(1).max(3650),
  laborCopper: copper,
  materials: shipMaterials,
  cargoWeight,
  speedFeet: shipCount,
  milesPerDay,
  passengers: shipCount.max(10_000),
  hullHp: shipCount,
  hullAc: shipCount.max(100),
  component: shipComponentSchema.optional(),
})

export type ShipUpgrade = z.infer<typeof shipUpgradeSchema>

/** A ship and the terms on which it runs. */
export const shipConfigSchema = z.strictObject({
  stats: shipStatsSchema,
  /** The costs of a day at sea, at a berth, and in dry storage or a shipyard. */
  sailingCopper: copper,
  dockedCopper: copper,
  storedCopper: copper,
  repairCopperPerHp: copper,
  repairHpPerDay: shipCount.min(1),
  repairMaterials: shipMaterials,
  upgrades: z.array(shipUpgradeSchema).max(100),
})

export type ShipConfig = z.infer<typeof shipConfigSchema>
