/*
 * These tests cover who gets to see a kept copy, when it counts as stored, and what its removal
 * takes along. The copies are held in a list inside the module, so opening a window means
 * importing the module afresh, with an empty sessionStorage and an account name. localStorage is
 * replaced only between tests, so what it holds passes from one window to the next within a test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { anybodysKey } from '#platform/device-values.ts'
import { forgetModules } from '#platform/testing/forget-modules.ts'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'

const commands = [{ id: 'c', kind: 'message', to: 'party', purseId: '', text: 'Hello' }] as const
const copy = { id: 'r1', code: 'ABCD', seatId: 's', batchId: 'b', commands, exportedAt: 5 }
const flags = { separateSeat: true, revoked: true } as const
const legacyKey = anybodysKey('coinreckon.revoked-recovery:ABCD:old')

beforeEach(() => vi.stubGlobal('localStorage', new MemoryStorage()))

/** A window that has just been opened. */
async function openWindow(account = 'ann') {
  forgetModules()
  vi.stubGlobal('sessionStorage', new MemoryStorage())
  sessionStorage.setItem('coinreckon.verified-account', account)
  return import('./recovery-copies.ts')
}

const keep = (key: string, value: object) => localStorage.setItem(key, JSON.stringify(value))

test('a copy is there for its account alone, until it is removed', async () => {
  const key = 'velto.account-recovery.v1.account-ann-ABCD.s.b.r1'
  keep(key, { ...copy, ...flags, userId: 'ann' })
  // This record has the right prefix and owner but no `revoked: true`, so `readStoredEntry` skips
  // it and the list below holds r1 alone.
  keep('velto.account-recovery.v1.account-ann-ABCD.b.archived', { ...copy, userId: 'ann', separateSeat: true })
  const other = await openWindow('ben')
  expect(other.recoveryState().recoveries).toEqual([])
  expect(() => other.removeRecoveryCopy('r1')).toThrow('Sign in to the account that owns this recovery copy.')

  const own = await openWindow()
  const state = own.recoveryState()
  expect(state.recoveries).toEqual([{ id: 'r1', code: 'ABCD', pending: 1 }])
  // The summary is reused while user, account, number of stored keys and check mark stay the same.
  expect(own.recoveryState()).toBe(state)
  expect(own.readRecoveryCopy('r1')).toEqual({ ...copy, ...flags, userId: 'ann' })
  own.removeRecoveryCopy('r1')
  // Listing loads from the browser again, so the copy would come back here if only the entry in
  // memory had been dropped.
  expect(own.recoveryState().recoveries).toEqual([])
  expect(localStorage.getItem(key)).toBeNull()
})

test('a guest’s copy is visible in its window, and would be lost with it', async () => {
  const window = await openWindow('')
  // Without a `userId` the copy belongs to whoever `windowUser` names, so `guest` has to match
  // that; without a `key` it counts as unstored.
  window.registerRecovery({ guest: '', value: { ...copy, ...flags } })
  expect(window.recoveryState().recoveries).toHaveLength(1)
  expect(window.hasUnstoredRecoveries()).toBe(true)
})

test.each([
  ['goes with the copy made from it', copy, null],
  ['stays when it holds something else by now', { ...copy, commands: [] }, expect.any(String)],
])('an older copy %s', async (_, stored, left) => {
  keep(legacyKey, copy)
  const window = await openWindow()
  expect(window.recoveryState()).toMatchObject({ unverifiedRecoveries: 1, legacyRecoveryChecked: false })
  const value = { ...copy, ...flags, id: `legacy:${legacyKey}`, userId: 'ann' }
  window.registerRecovery({ key: anybodysKey('velto.account-recovery.v1.x'), legacyKey, value })
  // The mark holds the owner and the older keys of this moment, and counts only while both still
  // match.
  window.markLegacyRecoveryChecked('ann')
  expect(window.recoveryState()).toMatchObject({ unverifiedRecoveries: 0, legacyRecoveryChecked: true })
  // The second case now has no commands where the entry has one, so the comparison fails and
  // removal leaves the older copy.
  keep(legacyKey, stored)
  window.removeRecoveryCopy(value.id)
  expect(localStorage.getItem(legacyKey)).toEqual(left)
})
