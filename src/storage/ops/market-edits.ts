/*
 * Builds the edits that put a listing on the market and take it off again. Nothing is checked or
 * written until the returned edit runs, and both edits refuse any actor but the DM first.
 */
import { must } from '#model/base/refusal.ts'
import type { CommandContext } from '#model/commands/command-context.ts'
import type { Listing } from '#model/records/trade/listing.ts'
import { randomId } from '#contract/cryptography.ts'
import type { CampaignEdit } from '../rules/apply-edit.ts'

function assertDm({ actor }: CommandContext): void {
  must(actor.role === 'dm', 'Only the DM can edit the market.')
}

/** Offers something on the market; a quantity of null never sells out. */
export function postListing({
  name,
  kind,
  copper,
  quantity,
  notes,
}: Pick<Listing, 'name' | 'kind' | 'copper' | 'quantity' | 'notes'>): CampaignEdit {
  return (context) => {
    assertDm(context)
    must(name.trim(), 'Name the listing.')
    // Rounding comes before the check, so 0.4 becomes 0 and passes as a free listing, while NaN is
    // refused.
    const price = Math.round(copper)
    must(Number.isSafeInteger(price) && price >= 0, 'Enter a price.')
    // The id is made as the edit runs, so running it twice makes two listings. A quantity of 2.9
    // is kept as 2, and -1 as 0.
    context.draft.listings.push({
      id: randomId(),
      name: name.trim(),
      kind,
      copper: price,
      quantity: quantity === null ? null : Math.max(0, Math.floor(quantity)),
      notes: notes.trim(),
    })
  }
}

export function withdrawListing(listingId: string): CampaignEdit {
  return (context) => {
    assertDm(context)
    context.remove('listings', listingId)
  }
}
