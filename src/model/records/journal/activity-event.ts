import { z } from '../../base/schema.ts'
import { dmOnly, told } from '../who-reads.ts'
import { copper, id, storedCopper, storedId, time } from '../fields.ts'
import { lootFavourSchema } from '../treasure/loot-favour.ts'
import { lootClaimNoteSchema, lootPoolNoteSchema, shownItemName } from '../treasure/loot-notes.ts'
import { lootResolutionSchema } from '../treasure/loot-resolution.ts'
import { splitRecordSchema } from './coin-split.ts'

const activityKinds = ['management', 'prices', 'request', 'session'] as const

const plainValues = z.record(z.string(), z.union([z.string(), z.number(), z.boolean(), z.null()])).nullable()

/** What an event changed, told field by field. */
const activityChangeSchema = z.object({
  entity: z.enum(['stock', 'realm', 'shop', 'holding', 'account']),
  entityId: id.optional(),
  before: plainValues,
  after: plainValues,
})

export type ActivityChange = z.infer<typeof activityChangeSchema>

/** An unidentified item that left the inventory: older records that name it still show what players were told. */
const identityEndedSchema = z.strictObject({
  /** The item, and those that had merged into it. */
  holdingIds: z.array(id).min(1).max(51),
  /** What one was truly worth, and what players were told. */
  unitCopper: storedCopper,
  value: copper.optional(),
})

/** What the DM put into the purse by hand, or took out of it. */
const byHandSchema = z.strictObject({ holdingId: told(storedId), name: told(shownItemName), quantity: told(z.int()) })

const awardedSchema = z.strictObject({
  unit: z.enum(['xp', 'milestone']),
  /** `isFirst`: the sheet had no number before. */
  gains: z.array(z.strictObject({ purseId: storedId, gain: z.int(), isFirst: z.literal(true).optional() })),
})

/** One entry of the campaign's history. */
export const activityEventSchema = z.object({
  id,
  at: time,
  summary: z.string().max(500),
  kind: z.enum(activityKinds),
  /** Only the DM sees it. */
  dmOnly: z.boolean().optional(),
  /** Players read it, though it is about no character: `rules/journal/party-news.ts`. */
  forParty: told(z.literal(true).optional()),
  purseId: id.optional(),
  /** The debt, order, journey or ship that it tells the progress of: where days are told as one, only the last counts. */
  progressOf: told(id.optional()),
  /** Whose experience it brought: they are told. */
  earnedBy: z.array(id).optional(),
  /** What each of them got, for as long as the DM can take it back. */
  award: dmOnly(awardedSchema.optional()),
  propertyId: id.optional(),
  factionId: id.optional(),
  shopId: id.optional(),
  locationId: id.optional(),
  listingId: id.optional(),
  npcId: id.optional(),
  split: splitRecordSchema.optional(),
  lootClaim: lootClaimNoteSchema.optional(),
  lootPool: lootPoolNoteSchema.optional(),
  lootResolution: lootResolutionSchema.optional(),
  lootFavour: lootFavourSchema.optional(),
  byHand: told(byHandSchema.optional()),
  identityEnded: identityEndedSchema.optional(),
  change: dmOnly(activityChangeSchema.optional()),
  /** The purse that it is about was removed, and what it moved until then was the party's money. */
  leftParty: dmOnly(z.literal(true).optional()),
})

export type ActivityEvent = z.infer<typeof activityEventSchema>
