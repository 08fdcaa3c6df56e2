import { z } from '../../base/schema.ts'
import { copper, id, key, name } from '../fields.ts'

/** Units of a commodity in store or traded. */
export const tradeUnits = z.int().min(0).max(1_000_000_000)

/** What presses on a price; 100 is neutral. */
const pressure = z.int().min(1).max(1000)

/** One commodity at one exchange. A lock keeps seasons from changing what it names. */
export const exchangeOfferSchema = z
  .strictObject({
    commodityId: key,
    stock: tradeUnits,
    targetStock: tradeUnits,
    capacity: tradeUnits,
    supply: pressure,
    demand: pressure,
    askCopper: copper.min(1),
    bidCopper: copper,
    lockPrice: z.boolean().default(false),
    lockStock: z.boolean().default(false),
    lockIndices: z.boolean().default(false),
  })
  .refine(
    ({ stock, targetStock, capacity, askCopper, bidCopper }) =>
      stock <= capacity && targetStock <= capacity && bidCopper <= askCopper,
    'Stock must fit capacity and the buyback price must not exceed the selling price.',
  )

export type ExchangeOffer = z.infer<typeof exchangeOfferSchema>

export const tradeExchangeSchema = z.strictObject({
  id,
  name,
  /** Null: it stands in no particular place. */
  locationId: id.nullable(),
  /** Its treasury, a purse of its own. */
  purseId: id,
  /** The city that it was opened for by itself. */
  defaultCityId: id.optional(),
  open: z.boolean(),
  visible: z.boolean(),
  notes: z.string().max(4000).default(''),
  offers: z.array(exchangeOfferSchema).max(500),
})

export type TradeExchange = z.infer<typeof tradeExchangeSchema>
