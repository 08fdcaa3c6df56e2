/*
 * Checks that a transferred deed keeps its purchase details while its holder changes, and that
 * deeds with impossible values are refused.
 */
import { expect, test } from 'vitest'
import { parseOrRefuse } from '../../base/refusal.ts'
import { type Deed, deedSchema, transferDeed } from './deed.ts'

const deed: Deed = {
  id: 'c1-deed',
  transactionId: 'c1',
  listingId: 'house',
  propertyName: 'Mill',
  location: 'Campaignwide',
  buyerId: 'ana',
  buyerName: 'Ana',
  ownerId: 'ana',
  ownerName: 'Ana',
  purchasedAt: 1000,
  campaignDay: 3,
  unitCopper: 500,
  totalCopper: 1000,
  purchasedQuantity: 2,
}

test('a deed that passes on names its new owner and the old deed, and still its first buyer', () => {
  const passed = transferDeed(deed, { id: 'ben', name: 'Ben' }, 'c2', 2000)
  expect(parseOrRefuse(deedSchema, passed)).toEqual({
    ...deed,
    id: 'c2-deed',
    previousDeedId: 'c1-deed',
    ownerId: 'ben',
    ownerName: 'Ben',
    transferredAt: 2000,
    transferId: 'c2',
  })
})

// The moment 9e15 lies beyond 8.64e15, the last that a date can hold.
test.each([{ purchasedQuantity: 0 }, { purchasedAt: 9e15 }, { ownerId: '' }, { totalCopper: 0.5 }])(
  'a deed with %j is refused',
  (fields) => {
    // Each row has a single field, so the first key is the one that the refusal must quote.
    expect(() => parseOrRefuse(deedSchema, { ...deed, ...fields })).toThrow(`"${Object.keys(fields)[0]}"`)
  },
)
