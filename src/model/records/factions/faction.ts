import { listReader, recordReader } from '../../base/reader.ts'
import { z } from '../../base/schema.ts'
import { dmOnly } from '../who-reads.ts'
import { allDistinct, between, id, tierKey, trimmed } from '../fields.ts'
import { uniqueList } from '../unique-list.ts'
import { favor, favorMarketSchema, favorRequestSchema, mostFavorRequests } from './favor-market.ts'

export const minRenown = -1000
export const maxRenown = 1000
/** From one end of the ladder to the other. */
export const maxRenownChange = maxRenown - minRenown

const renown = between(minRenown, maxRenown)

/** One step of a faction's ladder, and the renown from which on one stands on it. */
const factionTierSchema = z.object({ id: tierKey, name: trimmed(1, 40), min: renown })

export type FactionTier = z.infer<typeof factionTierSchema>

const factionTiersSchema = z
  .array(factionTierSchema)
  .min(2)
  .max(9)
  .refine(([lowest]) => lowest?.min === minRenown, 'The lowest tier starts at −1000.')
  .refine(
    (tiers) => tiers.every(({ min }, place) => min > (tiers[place - 1]?.min ?? Number.NEGATIVE_INFINITY)),
    'Each tier starts above the one before it.',
  )
  .refine((tiers) => allDistinct(tiers.map((tier) => tier.id)), 'Each tier needs its own key.')

/** By tier, the percent by which prices are higher. */
const priceByTier = z.record(tierKey, between(-90, 500))

export const factionId = z.string().regex(/^[A-Za-z0-9_-]{1,150}$/, 'A faction ID uses letters, digits, - and _.')

export const mostFactions = 100

export const factionSchema = z.object({
  id: factionId,
  name: trimmed(1, 80),
  description: z.string().max(1000),
  note: dmOnly(z.string().max(1000).optional()),
  hidden: z.literal(true).optional(),
  /** It stays as history, and has no part in the game. */
  deleted: z.literal(true).optional(),
  tiers: factionTiersSchema,
  /** Favor earned for 100 renown gained. */
  favorRatePercent: between(0, 1000),
  /** Where the party's standing moves prices. */
  controls: z.object({ locationIds: z.array(id).max(100), shopIds: z.array(id).max(300) }),
  priceByTier,
  /** By shop: prices of its own. */
  shopPriceByTier: z.record(id, priceByTier).optional(),
  /** By character: renown and favor. */
  standing: z.record(id, z.tuple([renown, favor])),
  favorMarket: favorMarketSchema.optional(),
  favorRequests: z.array(favorRequestSchema).max(mostFavorRequests).optional(),
  revision: z.int().min(0),
  /** In a player's copy, which lacks the others' standing: where the party stands. */
  party: z.strictObject({ tier: tierKey, renown: renown.optional() }).optional(),
})

export type Faction = z.infer<typeof factionSchema>

/** The `factions` section of the journal. */
export const readFactions = recordReader(
  uniqueList(factionSchema, 'id', 'Faction IDs must be unique.').max(mostFactions),
)

/** In a player's copy: all that factions do to a shop's prices, where the player may not know each of them. */
export const factionAdjustmentSchema = z.strictObject({ shopId: id, rate: z.number().min(0.1).max(10) })

export type FactionAdjustment = z.infer<typeof factionAdjustmentSchema>

/** The `factionAdjustments` section of a player's copy. */
export const readFactionAdjustments = listReader(factionAdjustmentSchema)
