import { z } from '../../base/schema.ts'
import { id, trimmed } from '../fields.ts'

/** Names a place: a zone, or a location or map that is in none. */
export const placeKeySchema = z
  .string()
  .max(160)
  .regex(/^(?:zone|loc|map):[^]/, 'A place is a zone, a location or a map.')

export const zoneKinds = ['district', 'town', 'city', 'dungeon', 'wilderness', 'region', 'custom'] as const

export const splitRuleKinds = ['block', 'session-end', 'vote'] as const

/** Maps and locations that count as one place. */
export const zoneSchema = z.strictObject({
  id,
  name: trimmed(1, 80),
  kind: z.enum(zoneKinds),
  parentZoneId: placeKeySchema.optional(),
  mapIds: z.array(id).max(500).default([]),
  locationIds: z.array(id).max(500).default([]),
  derivedFrom: placeKeySchema.optional(),
  settings: z.strictObject({
    travel: z.enum(['free', 'journey']),
    sizeMiles: z.number().min(0).max(5000).optional(),
    adjacent: z.array(placeKeySchema).max(200).optional(),
    notAdjacent: z.array(placeKeySchema).max(200).optional(),
    splitRule: z.enum([...splitRuleKinds, 'allow']).optional(),
  }),
})

export type Zone = z.infer<typeof zoneSchema>
