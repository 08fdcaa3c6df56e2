import { fraction, id, timestamp } from '#model/records/fields.ts'
import { z } from '#model/base/schema.ts'

export const pingColors = ['red', 'amber', 'green', 'blue', 'violet'] as const

export type PingColor = (typeof pingColors)[number]

/** How long a ping is shown. */
export const pingMs = 5000

/** A point of a map that somebody shows to the others. */
export const sentPingSchema = z.strictObject({
  id,
  mapId: id,
  x: fraction,
  y: fraction,
  color: z.enum(pingColors),
})

export type SentPing = z.infer<typeof sentPingSchema>

/** The same as the others hear of it, by the room's clock. */
export const mapPingSchema = sentPingSchema.extend({ seatId: id, createdAt: timestamp, expiresAt: timestamp })

export type MapPing = z.infer<typeof mapPingSchema>

export interface MapSignals {
  pings: readonly MapPing[]
  /** The room's clock. */
  serverNow: number
}
