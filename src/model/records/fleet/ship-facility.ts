import { z } from '../../base/schema.ts'
import { copper, id, name } from '../fields.ts'
import { shipCount } from './ship-stats.ts'

/** The terms of a dock or shipyard; ships of its owner pay nothing. */
export const shipyardConfigSchema = z.strictObject({
  slots: shipCount.min(1).max(1000),
  maxLengthFeet: shipCount.min(1),
  maxDimensions: z.string().max(160),
  dockCopper: copper,
  dryCopper: copper,
  yardCopper: copper,
  repair: z.boolean(),
  upgrades: z.boolean(),
})

export const shipFacilitySchema = shipyardConfigSchema.extend({
  id,
  /** Null: it belongs to nobody's property. */
  propertyId: id.nullable(),
  name,
  locationId: id,
  public: z.boolean(),
  /** Who may use a facility that isn't public. */
  accessPurseIds: z.array(id).max(100),
})

export type ShipFacility = z.infer<typeof shipFacilitySchema>
