import { z } from '../../base/schema.ts'
import { copper, fraction, id, timestamp, trimmed } from '../fields.ts'
import { mapGridSchema } from '../world/map-grid.ts'
import { mapPointSchema } from '../world/map-point.ts'
import { mapScaleSchema } from '../world/map-scale.ts'
import { dmReasonSchema } from './dm-reason.ts'
import { hasStrayBiome, lacksBiome, surroundingsFields } from './surroundings.ts'

const journeyStatuses = [
  'proposed',
  'planned',
  'active',
  'stopped',
  'arrived',
  'completed',
  'cancelled',
  'denied',
] as const

export type JourneyStatus = (typeof journeyStatuses)[number]

/** A group can have one journey of these at a time. */
export const openJourneyStatuses: readonly JourneyStatus[] = ['proposed', 'planned', 'active', 'arrived']

export const travelPaces = ['slow', 'normal', 'fast'] as const

/** 3,650 days, in minutes. */
export const longestJourney = 5_256_000

const routePointSchema = z.strictObject({ x: fraction, y: fraction, locationId: id.optional() })

export type RoutePoint = z.infer<typeof routePointSchema>

/** The land between two waypoints. */
const journeyLegSchema = z
  .strictObject({ ...surroundingsFields, description: surroundingsFields.description.optional() })
  .refine((leg) => !lacksBiome(leg), 'Choose a wilderness biome for each wilderness leg.')
  .refine((leg) => !hasStrayBiome(leg), 'Biomes apply to wilderness legs.')

export type JourneyLeg = z.infer<typeof journeyLegSchema>

/** What a route was measured on. */
const journeyFrameSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('grid'), grid: mapGridSchema }),
  z.strictObject({ kind: z.literal('scale'), scale: mapScaleSchema }),
])

export type JourneyFrame = z.infer<typeof journeyFrameSchema>

/** The route as the DM's review fixed it: later changes of the map don't move a party on its way. */
const frozenRouteSchema = z.strictObject({
  frame: journeyFrameSchema.optional(),
  fingerprint: z.string().max(5000).optional(),
  /** The length of each leg, in tenths of a mile. */
  legDeciMiles: z.array(z.int().min(0).max(1_000_000_000)).max(99).optional(),
  durationMinutes: z.int().min(1).max(longestJourney),
  travellerIds: z.array(id).max(500),
  /** What a day's food cost when the route was fixed. */
  unitCopper: z
    .strictObject({ rations: z.int().min(0).max(1_000_000), mounts: z.int().min(0).max(1_000_000) })
    .optional(),
})

export const mostMounts = 50

const journeyCostsSchema = z.strictObject({
  rations: z.boolean(),
  mounts: z.boolean(),
  payerId: id.nullable(),
  mountHoldingIds: z.array(id).max(mostMounts),
  /** A seat on a coach, ordered as a service. */
  fare: z.strictObject({ orderId: id, copper, payerId: id }).optional(),
})

export const journeySchema = z
  .strictObject({
    id,
    status: z.enum(journeyStatuses),
    /** `dm`, or the purse of the character who proposed it. */
    requestedBy: id,
    groupId: id.optional(),
    message: trimmed(0, 500).optional(),
    reason: dmReasonSchema.optional(),
    mapId: id.optional(),
    points: z.array(routePointSchema).min(2).max(100).optional(),
    /** The visible stretches of a route that a player sees only in part. */
    runs: z.array(z.array(mapPointSchema).min(2).max(2500)).max(200).optional(),
    legs: z.array(journeyLegSchema).min(1).max(99),
    originLocationId: id.nullable().optional(),
    destinationLocationId: id.nullable().optional(),
    pace: z.strictObject({ preset: z.enum([...travelPaces, 'custom']), milesPerDay: z.int().min(1).max(200) }),
    forcedMarchHours: z.int().min(0).max(8),
    costs: journeyCostsSchema,
    frozen: frozenRouteSchema.optional(),
    elapsedMinutes: z.int().min(0).max(longestJourney),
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
