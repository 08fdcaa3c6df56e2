import { listReader, recordReader } from '../../base/reader.ts'
import { z } from '../../base/schema.ts'
import { dmOnly } from '../who-reads.ts'
import { between, id, trimmed } from '../fields.ts'
import { uniqueList } from '../unique-list.ts'
import { marketCategories } from './market-category.ts'

export const maxMarketEvents = 300
export const tooManyMarketEvents = `A campaign keeps at most ${maxMarketEvents} market events, ended ones included.`

export const marketEventId = z
  .string()
  .regex(/^[A-Za-z0-9_-]{1,150}$/, 'A market event ID uses letters, digits, - and _.')

const category = z.enum(marketCategories).optional()
const campaignDay = between(0, 1_000_000_000)

/** A blight, a festival: for some days, prices in some shops are others. Ended ones stay as history. */
export const marketEventSchema = z
  .strictObject({
    id: marketEventId,
    name: trimmed(1, 80),
    scope: z.discriminatedUnion('kind', [
      z.object({ kind: z.literal('realm') }),
      z.object({ kind: z.literal('location'), locationId: id }),
      z.object({ kind: z.literal('shop'), shopId: id }),
    ]),
    /** Absent: all goods. */
    category,
    /** What prices are multiplied by, in thousandths. */
    permille: between(100, 10_000),
    startDay: campaignDay,
    /** The first day on which it no longer holds. */
    endDay: campaignDay,
    /** Players learn only what it does to prices. */
    secret: z.literal(true).optional(),
    note: dmOnly(z.string().max(500).optional()),
  })
  .refine(({ startDay, endDay }) => endDay >= startDay, "An event can't end before it starts.")

export type MarketEvent = z.infer<typeof marketEventSchema>

/** The `marketEvents` section of the journal. */
export const readMarketEvents = recordReader(
  uniqueList(marketEventSchema, 'id', 'Market event IDs must be unique.').max(maxMarketEvents, tooManyMarketEvents),
)

/** In a player's copy: all that events do to a shop's prices on one day, where the player may not know each of them. */
export const marketAdjustmentSchema = z.strictObject({
  shopId: id,
  /** Absent: for goods of any category without an adjustment of its own. */
  category,
  rate: z.number().min(0.1).max(10),
  day: campaignDay,
})

export type MarketAdjustment = z.infer<typeof marketAdjustmentSchema>

/** The `marketAdjustments` section of a player's copy. */
export const readMarketAdjustments = listReader(marketAdjustmentSchema)
