/*
 * Turns a listing into the strings of a form and back, and merges drafts that were changed apart
 * from each other. The text is read only on the way back, where anything unreadable is refused
 * before the schema checks the whole.
 */
import { mergeUnlessClashing } from '#model/base/merge-changes.ts'
import { readMoney } from '#model/base/money/read-money.ts'
import { must, parseOrRefuse } from '#model/base/refusal.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import { type Listing, listingSchema } from '#model/records/trade/listing.ts'
import { draftFromParticulars, particularsFromDraft } from '../particulars/particulars-draft.ts'

/** A listing as it is typed; a new one stands where the party is. */
export const draftOf = (listing: Listing | null, startingPlace: string | null = null) => ({
  name: listing?.name ?? '',
  price: listing ? `${listing.copper} cp` : '',
  quantity: listing ? String(listing.quantity ?? '') : '1',
  status: listing?.status ?? 'available',
  notes: listing?.notes ?? '',
  locationId: (listing ? listing.locationId : startingPlace) ?? '',
  estateTemplateKey: listing?.estateTemplateKey ?? '',
  particulars: draftFromParticulars(listing?.property),
})

export type ListingDraft = ReturnType<typeof draftOf>

/** Two who describe a property may each write about another part of it. */
export function mergedListing(
  base: ListingDraft,
  mine: ListingDraft,
  theirs: ListingDraft,
  prefer?: 'mine' | 'theirs',
): ListingDraft | undefined {
  // The particulars are merged by themselves first, so that edits to different parts of them don't
  // clash as one whole field. The second merge then sees the same particulars in all three drafts,
  // and only the other fields can still clash.
  const particulars = mergeUnlessClashing(base.particulars, mine.particulars, theirs.particulars, prefer)
  const withBoth = (draft: ListingDraft) => ({ ...draft, particulars: particulars ?? draft.particulars })
  return particulars && mergeUnlessClashing(withBoth(base), withBoth(mine), withBoth(theirs), prefer)
}

/** What the fields say; what is wrong with them is told. */
export function listingOf(draft: ListingDraft, id: string, before: Listing | null): Listing {
  const { status, locationId, estateTemplateKey } = draft
  const name = draft.name.trim()
  const { copper } = readMoney(draft.price, 'gp')
  // Null means unlimited and passes the check below; undefined is refused there.
  const quantity = draft.quantity.trim() === '' ? null : readNumber(draft.quantity).number
  must(
    name && copper !== undefined && quantity !== undefined,
    'Enter a name, a valid coin price and a whole quantity, or leave quantity blank for unlimited.',
  )
  // An empty place or template key is left out, not stored as ''. The draft has no attachments, so
  // they are carried over from the stored listing; otherwise saving would drop them.
  return parseOrRefuse(listingSchema, {
    id,
    kind: 'property',
    name,
    copper,
    quantity,
    status,
    notes: draft.notes.trim(),
    property: particularsFromDraft(draft.particulars),
    ...(locationId && { locationId }),
    ...(estateTemplateKey && { estateTemplateKey }),
    ...(before?.estateAttachments && { estateAttachments: before.estateAttachments }),
  })
}
