/*
 * Pauses, resumes or cancels a commission for the DM. The shared controlWork decides whether the
 * step is allowed and returns the new status, and the given reason becomes the order's message. No
 * money or material is moved here.
 */
import { z } from '../../base/schema.ts'
import { id, trimmed } from '../../records/fields.ts'
import { smithOrderSchema } from '../../records/smithing/smith-order.ts'
import { controlWork } from '../ordered-work.ts'
import { customerOf } from '../../rules/party/hidden-shop-mark.ts'
import { defineCommand } from '../define-command.ts'
import { draftBlacksmith, draftOrder, onlyDm, orderTerms, writeSmithEvent } from './smithing.ts'

/** The DM lets work rest or go on, or ends it. Money and materials stay where they went. */
export const smithControl = defineCommand({
  kind: 'smith-control',
  onlyDm,
  schema: z.strictObject({
    orderId: id,
    before: smithOrderSchema,
    action: z.enum(['pause', 'resume', 'cancel']),
    reason: trimmed(1, 1000),
  }),
  describe: () => 'Change the progress of a commission',
  terms: orderTerms,
  run(context, { orderId, action, reason }) {
    draftBlacksmith(context)
    const order = draftOrder(context, orderId)
    const title = order.terms.design.name
    const refusal = 'This commission cannot make that status change.'
    // The refusal text is passed along for steps that don't fit the current status, such as
    // resuming an order that is already active.
    order.status = controlWork(context, order, { action, reason, title, refusal })
    order.message = reason
    writeSmithEvent(context, 'control', { purseId: customerOf(order) })
  },
})
