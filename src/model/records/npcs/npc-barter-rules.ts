import { z } from '../../base/schema.ts'
import { between, copper } from '../fields.ts'
import { barterModes, barterStances } from './npc-barter-words.ts'

/** How NPCs answer offers in this campaign. */
export const npcBarterRulesSchema = z
  .strictObject({
    mode: z.enum(barterModes).default('dm'),
    stance: z.enum(barterStances).default('fair'),
    /** The share of their value at which an NPC counts the goods it receives. */
    receivePercent: between(0, 100).default(50),
    /** From this share of what it gives on, an NPC accepts; below the refuse level it refuses; between them dice decide. */
    acceptPercent: between(100, 300).default(110),
    refusePercent: z.int().min(10).default(60),
    /** A check that misses by no more than this brings a counter-offer. */
    counterMargin: between(0, 10).default(3),
    /** For so many campaign minutes an offer that isn't clearly better isn't heard, and a counter-offer stays open. */
    cooldownMinutes: between(0, 10_080).default(60),
    /** What each earlier attempt of the day adds to the difficulty. */
    repeatDc: between(0, 5).default(2),
    /** From this attempt of the day on, offers wait for the DM. */
    attemptsBeforeQueue: between(1, 10).default(3),
    /** Attempts of the whole party count, not only the character's own. */
    partyMemory: z.boolean().default(false),
    /** The day's accepted trades are judged together with a new offer. */
    combineTrades: z.boolean().default(true),
    /** Larger offers, and those that take the day's total past its cap, wait for the DM. */
    offerCapCopper: copper.default(5000),
    dailyCapCopper: copper.default(20_000),
    /** How many of one kind of goods an NPC takes in a day. */
    unitCap: between(1, 100).default(5),
    /** Goods without a reference price wait for the DM. */
    unreferencedToDm: z.boolean().default(true),
  })
  .refine(
    ({ refusePercent, acceptPercent }) => refusePercent <= acceptPercent,
    'The refuse level must be at or below the accept level.',
  )
  // After the rule above: its sentence says more to whoever set both levels.
  .refine(({ refusePercent }) => refusePercent <= 100, 'The refuse level must be at most 100 percent.')

export type NpcBarterRules = z.infer<typeof npcBarterRulesSchema>
