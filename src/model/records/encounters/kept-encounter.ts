import { z } from '../../base/schema.ts'
import { between, id, storedCopper, timestamp } from '../fields.ts'
import { remainderRules } from '../journal/coin-split.ts'
import { encounterId } from './combatant.ts'
import { encounterSchema } from './encounter.ts'

const text = z.string()

const encounterRollSchema = z.object({
  /** 1 for an encounter's first roll, and one more for each further one. */
  seq: z.int(),
  at: timestamp,
  /** The same request gets the same roll again. */
  requestKey: text,
  label: text,
  formula: text,
  source: text,
  total: z.number(),
  /** One value for each die; none for results of dice on the table. */
  dice: z.array(z.int()).max(100).optional(),
  mode: text.max(20).optional(),
  modifier: z.int().optional(),
  /** The loot table that was rolled on, and the place of the entry that came up. */
  tableId: text.optional(),
  selected: z.number().optional(),
  resultName: text.optional(),
})

export type EncounterRoll = z.infer<typeof encounterRollSchema>

const xpAwardReceiptSchema = z.object({
  id: text.max(200),
  at: timestamp,
  unit: z.enum(['xp', 'milestone']),
  total: z.int().min(0),
  shares: z.array(z.object({ purseId: encounterId, gain: z.int().min(0) })).max(20),
  remainder: z.int().min(0).optional(),
  remainderTo: encounterId.nullable().optional(),
})

export type XpAwardReceipt = z.infer<typeof xpAwardReceiptSchema>

const paid = { purseId: encounterId.min(1), copper: storedCopper.min(1) }

/** What was handed out, which happens once. */
const encounterAwardSchema = z.object({
  receiptId: text,
  at: timestamp,
  coinShares: z.array(z.object(paid)).max(20).optional(),
  coinRemainder: z.object({ ...paid, rule: z.enum(remainderRules) }).optional(),
  coinSplitId: id.optional(),
  poolFundId: encounterId.optional(),
  xp: xpAwardReceiptSchema.optional(),
})

export type EncounterAward = z.infer<typeof encounterAwardSchema>

/** A draft is prepared, an active one played; in review its loot is decided, and an awarded one stays as it is. */
export const encounterStatuses = ['draft', 'active', 'review', 'awarded'] as const

export type EncounterStatus = (typeof encounterStatuses)[number]

/** An encounter as this device keeps it with the campaign. */
export const deviceEncounterSchema = z.object({
  id: text.startsWith('local-'),
  code: z.literal('device'),
  body: encounterSchema,
  /** Counts every change but rolls. */
  revision: between(0, Number.MAX_SAFE_INTEGER),
  status: z.enum(encounterStatuses),
  updated_at: timestamp,
  /** Oldest first. */
  rolls: z.array(encounterRollSchema),
  award: encounterAwardSchema.nullable(),
  /** The requests that saved it last, so that one that comes again saves nothing twice. */
  saves: z.array(text).optional(),
})

export type DeviceEncounter = z.infer<typeof deviceEncounterSchema>
