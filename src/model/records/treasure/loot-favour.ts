import { z } from '../../base/schema.ts'
import { id } from '../fields.ts'

const mostStanding = 1_000_000_000_000_000

/** Whom a resolution favoured, because they had received less than the others. */
export const lootFavourSchema = z.strictObject({
  id,
  /** The time over which the loot received is compared. */
  basis: z.enum(['campaign', 'session']),
  totals: z.array(z.strictObject({ purseId: id, copper: z.int().min(-mostStanding).max(mostStanding) })).max(100),
  lots: z.array(z.strictObject({ holdingId: id, purseIds: z.array(id).max(100) })).max(50),
})

export type LootFavour = z.infer<typeof lootFavourSchema>
