/*
 * Checks the readers that turn stored or received lists into gifts, loan requests, listings,
 * roster names and sales. Each test spreads a few odd fields over one good record, so whatever
 * changes in the result comes from those fields alone. Mended values are expected in the output,
 * and hopeless entries are expected to vanish without costing the others. Listings differ: a
 * contradiction in one of them throws.
 */
import { expect, test } from 'vitest'
import { giftSentence, readGiftRecords } from './gift-record.ts'
import { type LoanRecord, mergeRequestRecords, readLoanRecords } from './loan-record.ts'
import { readListingRecords } from './read-listings.ts'
import { readRoster } from './roster-entry.ts'
import { readSaleRecords } from './sale-record.ts'

const gift = { id: 'g', at: 1, fromId: 'a', toId: 'b', fromName: 'Ana', toName: 'Ben', copper: 150, holding: null }
const torch = { name: 'Torch', kind: 'item', quantity: 2, unitCopper: 1 }

test('gifts are read as far as they can be, and told in a sentence', () => {
  const read = (fields: object) => readGiftRecords({ id: 'gifts', gifts: [{ ...gift, ...fields }] })
  // A price given as text is still read and rounded, 12.6 to 13, but a time must be a real number,
  // so '5' becomes 0.
  expect(read({ copper: '12.6', at: '5' })).toEqual([{ ...gift, copper: 13, at: 0 }])
  expect(read({ copper: -1 })).toEqual([])
  // Less than one whole piece is no holding: the gift stays and its holding becomes null.
  expect(read({ holding: { ...torch, quantity: 0.9 } })).toEqual([gift])
  expect(read({ holding: { ...torch, id: 'x', purseId: 'a' } })).toEqual([{ ...gift, holding: torch }])
  expect(read({ holding: torch }).map(giftSentence)).toEqual(['Ana gave Ben 1 gp, 5 sp and 2 Torch.'])
})

const loan: LoanRecord = {
  id: 'l',
  at: 2,
  purseId: 'a',
  purseName: 'Ana',
  copper: 500,
  note: 'A boat',
  status: 'pending',
}

test('loan requests come oldest first, without those that make no sense', () => {
  // Unknown status, blank note and zero copper each drop an entry. Of the two with id 'a' the
  // first wins, although the second is older, because duplicates go before sorting. 'a' and 'b'
  // share time 2, so their ids decide.
  const others = [{ status: 'paid' }, { note: ' ' }, { copper: 0 }, { id: 'b' }, { id: 'a' }, { id: 'a', at: 0 }]
  const read = readLoanRecords([{ ...loan, at: 9 }, ...others.map((fields) => ({ ...loan, ...fields }))])
  expect(read.map(({ id, at }) => [id, at])).toEqual([
    ['a', 2],
    ['b', 2],
    ['l', 9],
  ])
})

test('a decision is kept when an older request comes in', () => {
  const approved: LoanRecord = { ...loan, status: 'approved' }
  // With the third argument true, a held request that is no longer pending stays; without it the
  // incoming one replaces it.
  expect(mergeRequestRecords([approved], [loan], true)).toEqual([approved])
  expect(mergeRequestRecords([approved], [loan])).toEqual([loan])
})

const listing = { id: 'h', name: 'House', kind: 'property', copper: 900, quantity: null, notes: '' }

test('listings are mended field by field', () => {
  const read = (fields: object) => readListingRecords([{ ...listing, ...fields }])
  expect(read({ quantity: -3, name: ' House ', notes: 7 })).toEqual([{ ...listing, quantity: 0 }])
  expect(read({ quantity: 'many' })).toEqual([])
  // The schema refuses this template key, so the listing is read again without its estate fields
  // and keeps its status.
  expect(read({ estateTemplateKey: 'Big House', status: 'reserved' })).toEqual([{ ...listing, status: 'reserved' }])
  expect(() => read({ kind: 'item', locationId: 'city' })).toThrow('Property details belong to a property listing.')
})

test('names and sales that lack something are left out', () => {
  const [ana, blank] = [
    { id: 'a', name: ' Ana ', kind: 'character' },
    { id: 'b', name: ' ', kind: 'party' },
  ]
  expect(readRoster({ people: [ana, blank, { ...ana, name: 'Other' }, null] })).toEqual([{ ...ana, name: 'Ana' }])
  const sale = { id: 's', at: 1, listingId: 'h', purseId: 'a', quantity: 1.9 }
  expect(readSaleRecords({ sales: [sale, { ...sale, id: 't', quantity: 0 }] })).toEqual([{ ...sale, quantity: 1 }])
})
