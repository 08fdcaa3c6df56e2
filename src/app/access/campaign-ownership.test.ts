/*
 * Tests the two pure functions that turn an answer of the account service into a decision on
 * ownership. The table runs through combinations of the check, the campaign's stored owner and the
 * owner remembered for offline use; the last test covers how errors become a check.
 */
import { expect, test } from 'vitest'
import { AccountError } from '#rooms/account-service/account-request.ts'
import { accountCheckFromError, decideCampaignOwnership } from './campaign-ownership.ts'

/**
 * The const assertions keep each result a literal, which the AccountCheck union needs to tell its
 * cases apart.
 */
const signedIn = { result: 'signed-in', userId: 'ann' } as const
const signedOut = { result: 'signed-out' } as const
const unknown = { result: 'unknown' } as const

// After the name come the check, the stored owner, the offline owner and the expected fields. The
// last row guards a trap: null equals null, yet a campaign without an owner must not count as
// owned.
test.each([
  ['the owner', signedIn, 'ann', null, { owned: true, unchecked: false, verifiedAccount: 'ann' }],
  ['another account', signedIn, 'ben', 'ben', { owned: false, verifiedAccount: 'ann', offlineOwner: 'ann' }],
  ['a campaign that nobody claimed', signedIn, null, null, { owned: false, offlineOwner: 'ann' }],
  ['nobody, on the last owner’s device', signedOut, 'ann', 'ann', { owned: false, offlineOwner: null }],
  ['offline, the last owner', unknown, 'ann', 'ann', { owned: true, unchecked: true, verifiedAccount: 'ann' }],
  ['offline, another last owner', unknown, 'ann', 'ben', { owned: false, unchecked: true, verifiedAccount: undefined }],
  ['offline, a campaign without an owner', unknown, null, null, { owned: false, unchecked: true }],
])('%s', (_, check, storedOwner, offlineOwner, decision) => {
  // Matches a subset, so each row lists only the fields that matter to it.
  expect(decideCampaignOwnership(check, storedOwner, offlineOwner)).toMatchObject(decision)
})

test('only a refusal of the account service means signed out', () => {
  const results = [
    new AccountError('Sign in.', 401),
    new AccountError('Broken.', 500),
    new TypeError('Failed to fetch'),
  ]
  expect(results.map((error) => accountCheckFromError(error).result)).toEqual(['signed-out', 'unknown', 'unknown'])
})
