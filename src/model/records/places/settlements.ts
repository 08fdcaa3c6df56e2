import { recordReader } from '../../base/reader.ts'
import { z } from '../../base/schema.ts'
import { copper, id, trimmed } from '../fields.ts'
import { shopWealths } from '../shops/shop.ts'
import { rarities } from '../shops/stock-line.ts'

export const settlementLadderKeys = ['pf1', 'simple'] as const

const tierKey = z.string().regex(/^[a-z0-9-]{1,40}$/, 'A tier key uses lowercase letters, digits and -.')
const saleLimit = copper.min(1)
const wealth = z.enum(shopWealths)
const maxRarity = z.enum(rarities)

/** How big a city or town is, and what is different there from others of its tier. */
const settlementProfileSchema = z.object({
  tier: tierKey,
  population: trimmed(1, 60).optional(),
  wealth: wealth.optional(),
  /** The merchant purse of a new shop, and its refill. */
  purse: copper.optional(),
  refill: copper.optional(),
  saleLimit: saleLimit.optional(),
  maxRarity: maxRarity.optional(),
})

export type SettlementProfile = z.infer<typeof settlementProfileSchema>

/** Only what differs from the ladder. */
const settlementLimitsSchema = z.object({
  /** What happens to a sale above the limit; absent: nothing. */
  sale: z.enum(['refuse', 'pay-limit']).optional(),
  saleLimits: z.record(tierKey, saleLimit).optional(),
  rarityOff: z.literal(true).optional(),
  maxRarity: z.record(tierKey, maxRarity).optional(),
})

const mostPlaces = 1000

const settlementsSchema = z.object({
  ladder: z.enum(settlementLadderKeys).optional(),
  /** The campaign's own names for tiers. */
  names: z.record(tierKey, trimmed(1, 40)).optional(),
  limits: settlementLimitsSchema.optional(),
  /** By the id of the city or town. */
  places: z
    .record(id, settlementProfileSchema)
    .refine(
      (places) => Object.keys(places).length <= mostPlaces,
      `A campaign keeps at most ${mostPlaces} settlement profiles.`,
    )
    .default({}),
})

export type Settlements = z.infer<typeof settlementsSchema>

/** The `settlements` section of the journal. */
export const readSettlements = recordReader(settlementsSchema)
