/*
 * Settles a withdrawal request by setting its status and reason, and records the decision as an
 * event. The stored request is what gets checked, and its counterpart in operations is what gets
 * changed. Approval moves no goods: the player collects them with a later storage command, which
 * compares the lot again.
 */
import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { id, trimmed } from '../../records/fields.ts'
import { sameItemBefore } from '../../rules/estates/item-before.ts'
import { isOpenRecord } from '../../rules/estates/list-room.ts'
import { isStoredAt } from '../../rules/estates/property-storage.ts'
import { writeNews } from '../write-news.ts'
import { assertMayRule, defineEstateCommand } from './define-estate-command.ts'

const requestChanged = 'This withdrawal request changed. Reload before reviewing it.'

/** The DM decides on goods that a player wants out of a storage, or whoever asked thinks better of it. */
export const estateWithdrawalReview = defineEstateCommand({
  kind: 'estate-withdrawal-review',
  answers: 'withdrawal',
  forPlayers: true,
  schema: z.object({
    requestId: id,
    /** The request as it was looked at, as canonical JSON. */
    before: z.string(),
    status: z.enum(['approved', 'denied', 'cancelled']),
    reason: trimmed(0, 1000),
  }),
  event: false,
  describe: () => 'Decide about goods in a property’s storage',
  // Pairs the request as it stands now with the JSON the reviewer saw, under the message for a
  // mismatch.
  terms: ({ journal }, { requestId, before }) => ({
    [requestChanged]: [findById(readPropertyOperations(journal.propertyOperations).withdrawals, requestId), before],
  }),
  run(work, { id: commandId, requestId, status, reason }) {
    const { context, table, stored, operations } = work
    const known = findById(stored.withdrawals, requestId)
    const request = operations.withdrawals.find((candidate) => candidate.id === requestId)
    must(request && known, requestChanged)
    must(isOpenRecord('withdrawals', known), 'This withdrawal request is already closed.')
    const { actor } = context
    if (status === 'cancelled')
      must(
        actor.role === 'dm' || known.requestedBy === actor.id,
        'Only the requester or DM can cancel this withdrawal.',
      )
    else assertMayRule(work)
    // Only approval needs the goods to be unchanged, in storage, unreserved and sufficient: a
    // request for 5 fails once 4 are left. Denying or cancelling skips this, so a request whose
    // goods are gone can still be closed.
    if (status === 'approved') {
      const lot = findById(table.holdings, known.holdingId)
      must(
        lot &&
          !lot.reservedFor &&
          lot.quantity >= known.quantity &&
          isStoredAt(lot, known.propertyId) &&
          sameItemBefore(table, lot, known.itemBefore),
        'The requested goods changed. Deny this request and submit a new one.',
      )
    }

    Object.assign(request, { status, reason })
    const { purseId, propertyId, quantity } = known
    // The trim removes the space left at the end when no reason is given.
    const summary = `Storage withdrawal ${status}: ${countOf(quantity, 'item')}. ${reason}`.trim()
    context.writeEvent({ id: commandId, purseId, propertyId, summary })
    // What somebody called off is no news to them.
    if (status !== 'cancelled' || actor.role !== 'dm') return
    // Only a cancellation by the DM gets this far. The property may be gone by now, hence the
    // fallback name.
    const name = findById(table.holdings, propertyId)?.name ?? 'your property'
    const text = `Your withdrawal at ${name} was cancelled`
    writeNews(context, purseId, { propertyId, text: reason ? `${text}: ${reason}` : text })
  },
})
