import { z } from '../../base/schema.ts'
import { copper, fraction, id, timestamp } from '../fields.ts'
import { mapGridSchema, mapScaleSchema } from '../world/map-grid.ts'
import { dmReasonSchema } from './party-group.ts'
import { lacksBiome, strayBiome, terrain } from './party-position.ts'

export const travelPaces = ['slow', 'normal', 'fast'] as const
export const journeyStatuses = [
  'proposed',
  'planned',
  'active',
  'stopped',
  'arrived',
  'completed',
  'cancelled',
  'denied',
] as const
export const openJourneyStatuses: readonly (typeof journeyStatuses)[number][] = [
  'proposed',
  'planned',
  'active',
  'arrived',
]

const milesPerDay = z.int().min(1).max(200)
const extraHours = z.int().min(0).max(8)
const journeyMinutes = z.int().min(0).max(5_256_000)
const provisionCopper = z.int().min(0).max(1_000_000)
const provision = z.strictObject({ name: z.string().trim().min(1).max(160), unitCopper: provisionCopper })

export const travelSettingsSchema = z.strictObject({
  paces: z.strictObject({ slow: milesPerDay, normal: milesPerDay, fast: milesPerDay }),
  forcedMarch: z.strictObject({ allowed: z.boolean(), maxExtraHours: extraHours }),
  /** What each traveller, and each mount, eats in a day. */
  rations: provision.optional(),
  mounts: provision.optional(),
})

export type TravelSettings = z.infer<typeof travelSettingsSchema>

export const defaultTravelSettings: Readonly<Required<TravelSettings>> = {
  paces: { slow: 18, normal: 24, fast: 30 },
  forcedMarch: { allowed: false, maxExtraHours: 0 },
  rations: { name: "Day's trail rations", unitCopper: 5 },
  mounts: { name: 'Nosebag of oats', unitCopper: 8 },
}

/** The campaign's travel rules; what is stored takes the place of the defaults field by field. */
export function travelSettings(stored: unknown): Required<TravelSettings> {
  return { ...structuredDefaults(), ...(stored === undefined ? {} : travelSettingsSchema.parse(stored)) }
}

function structuredDefaults(): Required<TravelSettings> {
  const { paces, forcedMarch, rations, mounts } = defaultTravelSettings
  return { paces: { ...paces }, forcedMarch: { ...forcedMarch }, rations: { ...rations }, mounts: { ...mounts } }
}

export const routePointSchema = z.strictObject({ x: fraction, y: fraction, locationId: id.optional() })

export const journeyLegSchema = z
  .strictObject({ ...terrain, description: z.string().trim().max(200).optional() })
  .refine((leg) => !lacksBiome(leg), 'Choose a wilderness biome for each wilderness leg.')
  .refine((leg) => !strayBiome(leg), 'Biomes apply to wilderness legs.')

/** What a reviewed route was measured on. */
export const journeyFrameSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('grid'), grid: mapGridSchema }),
  z.strictObject({ kind: z.literal('scale'), scale: mapScaleSchema }),
])

export const journeySchema = z
  .strictObject({
    id,
    status: z.enum(journeyStatuses),
    /** `dm`, or the character who proposed it. */
    requestedBy: id,
    groupId: id.optional(),
    message: z.string().trim().max(500).optional(),
    reason: dmReasonSchema.optional(),
    mapId: id.optional(),
    points: z.array(routePointSchema).min(2).max(100).optional(),
    runs: z
      .array(
        z
          .array(z.strictObject({ x: fraction, y: fraction }))
          .min(2)
          .max(2500),
      )
      .max(200)
      .optional(),
    legs: z.array(journeyLegSchema).min(1).max(99),
    originLocationId: id.nullable().optional(),
    destinationLocationId: id.nullable().optional(),
    pace: z.strictObject({ preset: z.enum([...travelPaces, 'custom']), milesPerDay }),
    forcedMarchHours: extraHours,
    costs: z.strictObject({
      rations: z.boolean(),
      mounts: z.boolean(),
      payerId: id.nullable(),
      mountHoldingIds: z.array(id).max(50),
      fare: z.strictObject({ orderId: id, copper, payerId: id }).optional(),
    }),
    /** The route as the DM's review fixed it. */
    frozen: z
      .strictObject({
        frame: journeyFrameSchema.optional(),
        fingerprint: z.string().max(5000).optional(),
        legDeciMiles: z.array(z.int().min(0).max(1_000_000_000)).max(99).optional(),
        durationMinutes: journeyMinutes.min(1),
        travellerIds: z.array(id).max(500),
        unitCopper: z.strictObject({ rations: provisionCopper, mounts: provisionCopper }).optional(),
      })
      .optional(),
    elapsedMinutes: journeyMinutes,
    downtimeIds: z.array(id).max(3650),
    createdAt: timestamp,
    decidedAt: timestamp.optional(),
  })
  .refine(({ points, legs }) => !points || legs.length === points.length - 1, 'Each leg needs its terrain.')
  .refine(
    ({ frozen, legs }) => !frozen?.legDeciMiles || frozen.legDeciMiles.length === legs.length,
    'Frozen legs do not match the route.',
  )
  .refine(
    ({ frozen, elapsedMinutes }) => !frozen || elapsedMinutes <= frozen.durationMinutes,
    'A journey cannot travel past its end.',
  )

export type Journey = z.infer<typeof journeySchema>
export type JourneyLeg = z.infer<typeof journeyLegSchema>
export type JourneyFrame = z.infer<typeof journeyFrameSchema>
