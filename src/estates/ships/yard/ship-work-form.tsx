import type { ShipProps } from '../ship-management.tsx'

/** Quotes a repair or an upgrade at the ship's yard, and proposes it. */
export function ShipWorkForm(_: ShipProps) {
  return null
}
