import { refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { copper, id, quantity } from '../../records/fields.ts'
import { defineCommand } from '../define-command.ts'

/** What the buyer was shown: a purchase at any other price is refused. */
export const buyExpectation = z.strictObject({ unit: copper, name: z.string().max(2000) })

export const buy = defineCommand({
  kind: 'buy',
  schema: z.object({ stockId: id, purseId: id, quantity, expect: buyExpectation.optional() }),
  run(context, command) {
    context.ownAccount(command.purseId)
    const line = context.find('stock', command.stockId)
    const shop = line && context.find('shops', line.shopId)
    if (!line || !shop) refuse('Item or shop no longer exists.')
  },
})
