/*
 * Turns the JSON text in a quote's `before` back into the commodities, exchanges and realm it was
 * planned on, checking shape, size and distinct ids on the way. Text that isn't JSON, doesn't fit
 * the schema or tells of another epoch gives undefined, so callers have a single failure to
 * handle.
 */
import { remembered } from '../../base/remembered.ts'
import { z } from '../../base/schema.ts'
import { allDistinct } from '../fields.ts'
import { realmConditionsSchema } from '../realm.ts'
import { commoditySchema } from './commodity.ts'
import { tradeExchangeSchema } from './trade-exchange.ts'
import type { SeasonQuote } from './trade-season.ts'

const seasonSnapshotSchema = z
  .object({
    epoch: z.int().min(0),
    commodities: z.array(commoditySchema).max(500),
    exchanges: z.array(tradeExchangeSchema).max(100),
    realm: realmConditionsSchema,
  })
  .refine(
    ({ commodities, exchanges }) =>
      [commodities, exchanges].every((list) => allDistinct(list.map(({ id }) => id))) &&
      exchanges.every(({ offers }) => allDistinct(offers.map(({ commodityId }) => commodityId))),
  )

/** The market that a season was planned on. */
export type SeasonSnapshot = z.infer<typeof seasonSnapshotSchema>

/** Reads it back from the fingerprint in a proposal; undefined where that doesn't tell it. */
export const parseSeasonSnapshot = remembered(
  ({ before, fromEpoch }: Pick<SeasonQuote, 'before' | 'fromEpoch'>): SeasonSnapshot | undefined => {
    try {
      const snapshot = seasonSnapshotSchema.safeParse(JSON.parse(before)).data
      // With a `fromEpoch` of 4, a snapshot of epoch 3 is turned down. A failed parse leaves no
      // data, and undefined never equals a number, so it ends here too.
      return snapshot?.epoch === fromEpoch ? snapshot : undefined
    } catch {
      return undefined
    }
  },
)
