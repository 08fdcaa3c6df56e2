import { z } from '../../base/schema.ts'
import { fraction, id, key } from '../fields.ts'

/** Tenths of a mile. */
export const deciMiles = z.int().min(1).max(1_000_000_000)

const deliveryDays = z.int().min(1).max(3650)

export const courierDestinationSchema = z.strictObject({ locationId: id, deciMiles, days: deliveryDays })

export type CourierDestination = z.infer<typeof courierDestinationSchema>

/** A coach's way to another place. It can be booked once it is drawn on a map. */
export const coachRouteSchema = z.strictObject({
  key,
  toLocationId: id,
  mapId: id.optional(),
  points: z
    .array(z.strictObject({ x: fraction, y: fraction, locationId: id.optional() }))
    .min(2)
    .max(100)
    .optional(),
  legs: z
    .array(
      z.strictObject({
        environment: z.string().max(40),
        biome: z.string().max(40).optional(),
        description: z.string().max(200).optional(),
      }),
    )
    .min(1)
    .max(99)
    .optional(),
  paceMilesPerDay: z.int().min(1).max(200),
})

export type CoachRoute = z.infer<typeof coachRouteSchema>

/** To whom a courier can carry a letter: worked out for each viewer, never stored. */
export const courierRecipientSchema = z.strictObject({
  purseId: id,
  npcId: id,
  name: z.string().max(160),
  locationId: id.optional(),
  placeName: z.string().max(160).optional(),
  deciMiles: deciMiles.optional(),
  days: deliveryDays.optional(),
  /** Why the letter can't go; empty when it can. */
  blocked: z.string().max(300),
})

export type CourierRecipient = z.infer<typeof courierRecipientSchema>

/** What a coach's way is to one of the viewer's characters: worked out for each viewer, never stored. */
export const coachTripSchema = z.strictObject({
  routeKey: key,
  purseId: id,
  placeName: z.string().max(160),
  /** Of the whole way; 0 when it can't be booked. */
  deciMiles: z.int().min(0),
  passengers: z.int().min(0).max(10_000),
  /** Why it can't be booked; empty when it can. */
  blocked: z.string().max(500),
})

export type CoachTrip = z.infer<typeof coachTripSchema>
