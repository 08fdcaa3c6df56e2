import { z } from '../../base/schema.ts'

const percent = z.int().min(0).max(100)
const multiplier = z.number().min(0.05).max(10)

export const tradeModes = ['classic', 'automatic'] as const
export const hardshipTypes = ['shortage', 'roads', 'war', 'plague'] as const

export const tradeEconomySettingsSchema = z
  .strictObject({
    enabled: z.boolean().default(false),
    /** `classic` keeps the DM's prices through a season, `automatic` works them out from seasonal rolls. */
    mode: z.enum(tradeModes).default('classic'),
    volatility: percent.default(20),
    hardshipChance: percent.default(20),
    hardshipTypes: z.array(z.enum(hardshipTypes)).max(4).default(['shortage', 'roads']),
    /** The lowest and highest selling price, as multiples of the commodity's usual one. */
    minMultiplier: multiplier.default(0.25),
    maxMultiplier: multiplier.default(4),
    /** What exchanges pay, in hundredths of a percent of what they ask. */
    bidRateBps: z.int().min(0).max(10_000).default(6000),
    /** How far a season's trade moves supply and demand. */
    feedback: percent.default(25),
  })
  .refine(
    (settings) => settings.minMultiplier <= settings.maxMultiplier,
    'Minimum price must not exceed maximum price.',
  )

export type TradeEconomySettings = z.infer<typeof tradeEconomySettingsSchema>
