import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id, trimmed } from '../../records/fields.ts'
import { isOpenCommission, smithOrderSchema } from '../../records/smithing/smith-order.ts'
import { defineCommand } from '../define-command.ts'
import { assertSmithingDm, draftBlacksmith, draftOrder, orderTerms, writeSmithEvent } from './smithing.ts'

/** The DM lets work rest or go on, or ends it. Money and materials stay where they went. */
export const smithControl = defineCommand({
  kind: 'smith-control',
  schema: z.strictObject({
    orderId: id,
    before: smithOrderSchema,
    action: z.enum(['pause', 'resume', 'cancel']),
    reason: trimmed(1, 1000),
  }),
  describe: () => 'Change the progress of a commission',
  terms: orderTerms,
  run(context, { orderId, action, reason }) {
    const blacksmith = draftBlacksmith(context)
    assertSmithingDm(context)
    const order = draftOrder(blacksmith, orderId)
    const { purseId, status } = order
    const mayChange = { pause: status === 'active', resume: status === 'paused', cancel: isOpenCommission(order) }
    must(mayChange[action], 'This commission cannot make that status change.')
    order.status = ({ pause: 'paused', resume: 'active', cancel: 'cancelled' } as const)[action]
    order.message = reason
    writeSmithEvent(context, 'control', { purseId })
  },
})
