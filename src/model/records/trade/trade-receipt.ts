import { z } from '../../base/schema.ts'
import { dmOnly } from '../who-reads.ts'
import { copper, id, key, name, time, trimmed } from '../fields.ts'
import { tradeUnits } from './trade-exchange.ts'

const receiptId = z.string().min(1).max(300)

export const tradeReceiptSchema = z.strictObject({
  id: receiptId,
  at: time,
  /** The trade season that it counts in. */
  epoch: z.int().min(0),
  exchangeId: id,
  commodityId: key,
  name,
  unit: name,
  purseId: id,
  direction: z.enum(['buy', 'sell']),
  quantity: tradeUnits.min(1),
  copper,
  /** `shop`: through a stock line that is tied to a commodity; `manager`: ordered for a property. */
  origin: z.enum(['exchange', 'shop', 'manager']),
  propertyId: id.optional(),
  operationId: dmOnly(receiptId.optional()),
  reversalOf: receiptId.optional(),
  reversalReason: trimmed(1, 2000).optional(),
  /** What it takes to undo the trade to the copper. */
  settlement: dmOnly(
    z
      .strictObject({
        version: z.literal(1),
        treasuryPurseId: id,
        /** The goods that changed hands, as JSON text. */
        holding: z.string().min(2),
        storageOwnerId: id.optional(),
      })
      .optional(),
  ),
})

export type TradeReceipt = z.infer<typeof tradeReceiptSchema>
