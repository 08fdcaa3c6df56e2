/*
 * Offers, changes or withdraws one market listing, with a null `after` standing for withdrawal.
 * The id and kind are checked against the stored listing first, then the old record leaves the
 * draft and the new one, if there is one, joins it.
 */
import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { listingSchema } from '../../records/trade/listing.ts'
import { defineCommand } from '../define-command.ts'

/** The DM offers something on the market, changes the offer or takes it back. */
export const listingEdit = defineCommand({
  kind: 'listing-edit',
  schema: z.object({ listingId: id, before: listingSchema.nullable(), after: listingSchema.nullable() }),
  describe: () => 'Change a listing',
  terms: 'This listing changed elsewhere. Reload before saving; your draft is retained.',
  saves: 'after',
  run(context, { listingId, after }) {
    const current = findById(context.before.listings, listingId)
    must(
      !after || (after.id === listingId && (!current || after.kind === current.kind)),
      'Listing identity and kind cannot change.',
    )
    // Removing first keeps the id unique: a changed listing would otherwise stand there twice. It
    // also moves to the end of the list.
    context.remove('listings', listingId)
    if (after) context.draft.listings.push(after)
    const summary = after ? `Listing saved: ${after.name}` : `Listing removed: ${current?.name || listingId}`
    context.writeEvent({ summary, listingId })
    return current
  },
})
