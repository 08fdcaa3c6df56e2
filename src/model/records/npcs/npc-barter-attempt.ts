import { z } from '../../base/schema.ts'
import { dmOnly } from '../who-reads.ts'
import { between, copper, id, timestamp, trimmed } from '../fields.ts'
import { tradeSideSchema } from './barter-trade.ts'
import { barterLineKeys, barterModes, barterReplies } from './npc-barter-words.ts'

const d20 = between(1, 20)

/** What is kept of how the rules judged an offer. */
const judgedOfferSchema = z.strictObject({
  /** What the NPC counts as received, and what it gives, in this offer alone. */
  received: copper,
  given: copper,
  /** Received for given, in thousandths; with the day's earlier trades where they are judged together. */
  ratio: between(0, 1_000_000_000),
  dc: between(0, 30),
  kind: z.enum(['accept', 'check', 'refuse', 'dm']),
  /** The character's Persuasion. */
  bonus: between(-30, 60),
  advantage: z.enum(['normal', 'advantage', 'disadvantage']),
  /** The chance of success, in thousandths. */
  chance: between(0, 1000),
  /** Earlier attempts that count. */
  repeat: between(0, 60),
  combined: z.boolean(),
  reasons: z.array(z.string().max(300)).max(10),
})

export type JudgedOffer = z.infer<typeof judgedOfferSchema>

/** The DM's own values of offered goods. */
const barterValuesSchema = z.array(z.strictObject({ holdingId: id, copper })).max(20)

/** One offer to an NPC, and what came of it. */
export const barterAttemptSchema = z.strictObject({
  id,
  npcId: id,
  purseId: id,
  /** Who made the offer: `character:`, `account:` or `seat:` and an id. */
  account: z.string().min(1).max(200),
  at: timestamp,
  /** The campaign minute. */
  minute: z.int().min(0),
  revision: z.int().min(0),
  mode: z.enum(barterModes),
  reply: z.enum(barterReplies),
  give: tradeSideSchema,
  ask: tradeSideSchema,
  quote: judgedOfferSchema,
  roll: z
    .strictObject({
      dice: z.array(d20).min(1).max(2),
      kept: d20,
      total: between(-40, 80),
      source: z.enum(['server', 'local']),
    })
    .optional(),
  /** `queued` waits for the DM's decision, `confirm` for the DM's consent to what the rules decided. */
  status: z.enum(['accepted', 'countered', 'refused', 'queued', 'confirm', 'declined', 'cancelled']),
  counterCopper: copper.optional(),
  /** What the NPC said. */
  lines: z.array(z.strictObject({ key: z.enum(barterLineKeys), text: z.string().max(600) })).max(12),
  /** The command that exchanged the goods. */
  settled: id.optional(),
  decidedAt: timestamp.optional(),
  /** Of one that was cancelled: why it ended by itself. */
  dmReason: trimmed(0, 1000).optional(),
  showReason: z.boolean().optional(),
  values: dmOnly(barterValuesSchema.optional()),
  /** The DM let the character try again at once. */
  cleared: z.boolean().optional(),
})

export type NpcBarterAttempt = z.infer<typeof barterAttemptSchema>
