import type { ShipProps } from '../ship-management.tsx'

/** Where a ship has been and is going, and the next voyage to propose. */
export function ShipVoyagesPanel(_: ShipProps) {
  return null
}
