import type { Vessel } from '#model/records/fleet/vessel.ts'
import type { Holding } from '#model/records/items/holding.ts'

interface ShipSettingsFormProps {
  holding: Holding
  /** Absent while the property is no ship. */
  before?: Vessel | undefined
}

/** The DM says what a ship is like, or makes a ship of a property. */
export function ShipSettingsForm(_: ShipSettingsFormProps) {
  return null
}
