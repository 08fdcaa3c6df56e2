import { z } from '../../base/schema.ts'
import { id, key, storedCopper, storedId } from '../fields.ts'

export const rarities = ['common', 'uncommon', 'rare', 'magic'] as const

export type Rarity = (typeof rarities)[number]

/** One line of a shop's stock. */
export const stockLineSchema = z.object({
  id: storedId,
  shopId: storedId,
  name: z.string(),
  copper: storedCopper,
  /** Null: the shop never runs out. */
  quantity: z.int().min(0).nullable(),
  notes: z.string(),
  category: z.string().max(80).optional(),
  service: z.boolean().optional(),
  commodityId: key.optional(),
  tradeExchangeId: id.optional(),
})

/** Where the price came from; a stored line may lack these, and readers then give the defaults. */
interface StockPricing {
  baseCopper: number
  rarity: Rarity
}

export type StockLine = z.infer<typeof stockLineSchema> & StockPricing

export type StoredStockLine = Omit<StockLine, keyof StockPricing> & Partial<StockPricing>
