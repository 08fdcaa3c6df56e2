import { maxCopper } from '../../base/money/coins.ts'
import { z } from '../../base/schema.ts'
import { id } from '../fields.ts'
import { fleetSchema } from '../fleet/fleet-state.ts'
import { tradeLegSchema } from '../ledger/ledger-line.ts'
import { openRecord } from '../open-record.ts'
import { tradeEconomySchema } from '../trade/trade-economy.ts'
import { worldStateSchema } from '../world/world-state.ts'
import { propertyOperationsSchema } from './property-operations.ts'

/** What some days of downtime would make of all properties. */
export const propertyOperationsQuoteSchema = openRecord({
  /** The days that characters spend on projects. */
  characterWorkDays: z.array(z.object({ purseId: id, days: z.number().min(0).max(3650) })).optional(),
  fleet: fleetSchema.optional(),
  world: worldStateSchema.optional(),
  /** Older versions kept the seasons in it. */
  tradeEconomy: tradeEconomySchema.strip().optional(),
  /** Tells the campaign state that it was worked out on. */
  before: z.string(),
  state: propertyOperationsSchema,
  holdings: z.array(openRecord({ id: z.string(), purseId: z.string(), quantity: z.int() })),
  stock: z.array(openRecord({ id: z.string(), shopId: z.string() })),
  movements: z.array(
    z.object({
      id: z.string().min(1).max(300),
      purseId: id,
      copper: z.int().min(-maxCopper).max(maxCopper),
      summary: z.string().max(500),
      shopId: id.optional(),
      transactionType: z.enum(['purchase', 'sale', 'transfer', 'payment']).optional(),
      trade: tradeLegSchema.optional(),
    }),
  ),
  notices: z.array(z.object({ propertyId: id, summary: z.string().max(1000) })),
})

export type PropertyOperationsQuote = z.infer<typeof propertyOperationsQuoteSchema>
