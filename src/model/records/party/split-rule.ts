import { z } from '../../base/schema.ts'
import { splitRuleKinds } from './zone.ts'

export const voteMajorities = ['majority', 'unanimous'] as const

/** What happens when a player's move would split the party. */
export const splitRuleSchema = z.strictObject({
  rule: z.enum(splitRuleKinds),
  majority: z.enum(voteMajorities),
  /** How long a vote stays open; 0: until it is decided. */
  minutes: z.union([z.literal(2), z.literal(5), z.literal(15), z.literal(0)]),
})

export type SplitRule = z.infer<typeof splitRuleSchema>

export const defaultSplitRule: Readonly<SplitRule> = { rule: 'vote', majority: 'majority', minutes: 5 }
