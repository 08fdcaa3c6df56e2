import { recordReader } from '../../base/reader.ts'
import { z } from '../../base/schema.ts'
import { copper, id, tierKey, trimmed } from '../fields.ts'
import { shopWealths } from '../shops/shop.ts'
import { rarities } from '../shops/stock-line.ts'

export const settlementLadderKeys = ['pf1', 'simple'] as const

const tierName = trimmed(1, 40)
const saleLimit = copper.min(1)
const wealth = z.enum(shopWealths)
const maxRarity = z.enum(rarities)

/** How big a city or town is, and what is different there from others of its tier. */
export const settlementProfileSchema = z.object({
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

export type StoredSettlementLimits = z.infer<typeof settlementLimitsSchema>

/** The limits as their form has them: a tier that isn't named there is as in the ladder. */
export const settlementLimitsFormSchema = z.object({
  /** What happens when a player sells something dearer than a town's shops pay. */
  sale: z.enum(['off', 'refuse', 'pay-limit']),
  saleLimits: z.record(tierKey, saleLimit),
  /** Whether new shops' stock is no rarer than their town's tier has it. */
  rarity: z.boolean(),
  maxRarity: z.record(tierKey, maxRarity),
})

export type SettlementLimits = z.infer<typeof settlementLimitsFormSchema>

/** The ladder as its form has it, with the campaign's own names for tiers. */
export const settlementLadderFormSchema = z.object({
  ladder: z.enum(settlementLadderKeys),
  names: z.record(tierKey, tierName),
})

export type SettlementLadderChoice = z.infer<typeof settlementLadderFormSchema>

export const mostSettlements = 1000
export const tooManySettlements = `A campaign keeps at most ${mostSettlements} settlement profiles.`

export const settlementsSchema = z.object({
  ladder: z.enum(settlementLadderKeys).optional(),
  /** The campaign's own names for tiers. */
  names: z.record(tierKey, tierName).optional(),
  limits: settlementLimitsSchema.optional(),
  /** By the id of the city or town. */
  places: z
    .record(id, settlementProfileSchema)
    .refine((places) => Object.keys(places).length <= mostSettlements, tooManySettlements)
    .default({}),
})

export type Settlements = z.infer<typeof settlementsSchema>

/** The `settlements` section of the journal. */
export const readSettlements = recordReader(settlementsSchema)
