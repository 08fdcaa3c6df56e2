import { z } from '../../base/schema.ts'
import { copper, id } from '../fields.ts'
import { mapGridSchema } from '../world/map-grid.ts'
import { copperRemainder } from './vessel.ts'

/** At most 3,650 days. */
const minutes = z.int().min(0).max(5_256_000)

const routeSquare = z.strictObject({ column: z.int().min(0).max(199), row: z.int().min(0).max(199) })

/** A voyage's way over a map. */
const shipRouteSchema = z
  .strictObject({ mapId: id, grid: mapGridSchema, points: z.array(routeSquare).min(2).max(100) })
  .refine(
    ({ grid, points }) => points.every(({ column, row }) => column < grid.columns && row < grid.rows),
    'Ship route must fit inside its grid.',
  )

export const voyageSchema = z.strictObject({
  id,
  /** The ship. */
  propertyId: id,
  originId: id,
  destinationId: id,
  /** The berth on arrival. */
  destinationFacilityId: id.nullable(),
  durationMinutes: minutes.min(1),
  elapsedMinutes: minutes,
  budgetCopper: copper,
  spentCopper: copper,
  travelExpenseRemainder: copperRemainder.default(0),
  payerId: id,
  /** The member of the ship's staff in command. */
  captainId: id.nullable(),
  crewPurseIds: z.array(id).max(1000),
  status: z.enum(['proposed', 'active', 'blocked', 'arrived', 'cancelled', 'dm-overridden', 'denied']),
  message: z.string().max(1000),
  requestedBy: id,
  routeVersion: z.literal(1),
  routeNotes: z.string().max(2000),
  mapRoute: shipRouteSchema.optional(),
})

export type Voyage = z.infer<typeof voyageSchema>

/** It has left port. */
export function isUnderWay({ status }: Pick<Voyage, 'status'>): boolean {
  return status === 'active' || status === 'blocked'
}

const endedStatuses: readonly Voyage['status'][] = ['arrived', 'cancelled', 'dm-overridden', 'denied']

/** Something is still to come of the voyage. */
export function isOpenVoyage({ status }: Pick<Voyage, 'status'>): boolean {
  return !endedStatuses.includes(status)
}
