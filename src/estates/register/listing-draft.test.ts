/*
 * Checks that a stored listing survives the way into typed text and back, and that bad entries
 * throw instead of giving a listing.
 */
import { expect, test } from 'vitest'
import type { Listing } from '#model/records/trade/listing.ts'
import { draftOf, type ListingDraft, listingOf } from './listing-draft.ts'

const blank = draftOf(null, 'vale')
const mill: Listing = {
  id: 'mill',
  name: 'Mill',
  kind: 'property',
  copper: 75_000,
  quantity: null,
  notes: 'It turns.',
  status: 'reserved',
  estateTemplateKey: 'mill',
  estateAttachments: ['barn'],
  property: { type: 'workshop', features: ['Pond'], images: [] },
}

test('a new listing stands where the party is; a stored one comes back as it was', () => {
  // The blank draft already has a quantity of '1'. The typed 750 gp must come out as 75,000
  // copper.
  const typed = { ...blank, name: ' Mill ', price: '750 gp' }
  expect(listingOf(typed, 'new', null)).toMatchObject({ name: 'Mill', copper: 75_000, quantity: 1, locationId: 'vale' })
  expect(draftOf(mill)).toMatchObject({ price: '75000 cp', quantity: '' })
  expect(listingOf(draftOf(mill), 'mill', mill)).toEqual(mill)
})

// Each row spoils one field of an otherwise valid draft, so that field alone causes the refusal.
test.each<Partial<ListingDraft>>([
  { name: ' ' },
  { price: 'much' },
  { price: '' },
  { quantity: '1.5' },
  { quantity: '-1' },
])('a listing with %j isn’t sent', (typed) => {
  expect(() => listingOf({ ...draftOf(mill), ...typed }, 'mill', mill)).toThrow(
    'Enter a name, a valid coin price and a whole quantity, or leave quantity blank for unlimited.',
  )
})
