/*
 * Drives the save locking and the seat lock from outside, with real derivation and encryption:
 * what one call locks or hashes, another has to open or recognise. Both halves rest on the same
 * password forms and iteration limits, so the cases cover damage, older hashes, other keyboards
 * and out-of-range settings for each.
 */
import { createHash } from 'node:crypto'
import { expect, test, vi } from 'vitest'
import { fromBase64, toBase64 } from '#contract/base64.ts'
import { isLockedSave, lockSave, unlockSave } from './locked-save.ts'
import { checkSeatPassword, createSeatLock, normalizeSeatLock } from './seat-lock.ts'

const password = 'Speak, friend'
const wrong = 'That password does not match this save.'

test('a save opens with its password only, and only undamaged', async () => {
  const value = { coins: '47 gp', names: ['Ægir', '🐉'] }
  const [save, again] = [await lockSave(value, password), await lockSave(value, password)]
  expect(isLockedSave(save)).toBe(true)
  expect(await unlockSave(save, password)).toEqual(value)
  // Salt and iv are drawn anew for each save. The arrays as a whole are compared, so this fails
  // only if all three texts coincide.
  expect([save.salt, save.iv, save.data]).not.toEqual([again.salt, again.iv, again.data])
  // Swapping one base64 letter for another keeps the text decodable, so it is decryption that has
  // to notice.
  const damaged = save.data.replace(/^./, (first) => (first === 'A' ? 'B' : 'A'))
  // 99_999 lies just below the lowest accepted count. That refusal is thrown inside the loop over
  // the forms, so it ends in the same message as a wrong password.
  for (const fault of [
    { ...save, data: damaged },
    { ...save, iterations: 99_999 },
  ])
    await expect(unlockSave(fault, password)).rejects.toThrow(wrong)
  await expect(unlockSave(save, 'friend')).rejects.toThrow(wrong)
})

test('a save locked on a page without a certificate opens on a secure one, and the other way round', async () => {
  const value = { coins: '47 gp', names: ['Ægir', '🐉'] }
  const secure = await lockSave(value, password)
  // Leaves no `crypto.subtle`, as on a page without a certificate. The bind is needed because
  // `getRandomValues` throws when called on another object.
  vi.stubGlobal('crypto', { getRandomValues: crypto.getRandomValues.bind(crypto) })
  expect(await unlockSave(secure, password)).toEqual(value)
  await expect(unlockSave(secure, 'friend')).rejects.toThrow(wrong)
  const plain = await lockSave(value, password)
  vi.unstubAllGlobals()
  expect(await unlockSave(plain, password)).toEqual(value)
})

test('a record recognises its password, also one of the oldest form', async () => {
  const lock = await createSeatLock(password)
  expect([await checkSeatPassword(password, lock), await checkSeatPassword('friend', lock)]).toEqual([true, false])
  // The wide letters normalise to plain ones, so their hash matches only through the second form,
  // the password as typed.
  for (const typed of [password, 'ｔａｎｕｋｉ']) {
    const hash = createHash('sha256').update(`${lock.salt}\n${typed}`).digest('hex')
    expect(await checkSeatPassword(typed, { salt: lock.salt, hash, protectSaves: false })).toBe(true)
  }
  expect(normalizeSeatLock({ id: 'seatLock', ...lock })).toEqual(lock)
  // One step outside either end of the iteration range, then a salt in capitals where only
  // lowercase hex passes, then a hash that is too short.
  for (const fault of [{ iterations: 99_999 }, { iterations: 1_000_001 }, { salt: 'A'.repeat(32) }, { hash: '0' }])
    expect(normalizeSeatLock({ ...lock, ...fault })).toBeNull()
})

test.each([
  ['mật khẩu', 'm\u00E2\u0323t kh\u00E2\u0309u'],
  ['tanuki 12', 'tanuki　１２'],
])('“%s” is the same password from another keyboard', async (typed, other) => {
  // Guards the test itself: were both spellings stored alike, the rest would prove nothing.
  expect(typed).not.toBe(other)
  expect(await unlockSave(await lockSave('47 gp', other), typed)).toBe('47 gp')
  expect(await checkSeatPassword(other, await createSeatLock(typed))).toBe(true)
})

test('long data survives the way through a text', async () => {
  // The length leaves a remainder of 2 when divided by 3, so the base64 ends in padding.
  const bytes = Uint8Array.from({ length: 2_000_003 }, (_, index) => (index * 7) % 251)
  expect(Buffer.from(await fromBase64(await toBase64(bytes))).equals(bytes)).toBe(true)
})
