/*
 * Exercises the life of a recovery copy: created from a seat or adopted from a legacy key, listed
 * in the room state, then discarded. The storage stubs come first in each test, because the
 * functions under test share state through localStorage, sessionStorage and a registry in module
 * memory. That registry outlives a test, so the later ones look their copy up by id instead of
 * expecting a list of exactly one.
 */
import { expect, test, vi } from 'vitest'
import { campaign } from '#model/testing/campaign.ts'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'
import { recoveryState } from '#storage/device/room/recovery-copies.ts'
import type { RoomSeat } from '#storage/device/room/room-seat.ts'
import { getRoomState } from '../room-state-store.ts'
import { createRecoveryCopy, discardRecoveryCopy, verifyLegacyRecoveries } from './recoveries.ts'

const commands = [{ id: 'c', kind: 'message', to: 'party', purseId: '', text: 'Hello' }] as const
const ids = { code: 'ABCD', token: 't', seatId: 's', batchId: 'b' }
/**
 * Without a `userId` this is a guest's seat; the cases below add one where an account matters.
 */
const seat: RoomSeat = { ...ids, role: 'dm', purseIds: [], revision: 1, pending: commands }

test('copies from before accounts come to the account that ran their rooms', () => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  vi.stubGlobal('sessionStorage', new MemoryStorage())
  const legacy = (code: string) => `coinreckon.revoked-recovery:${code}:old`
  // With neither owner nor seat ids stored, the copy counts as the caller's, and the ids fall back
  // to empty strings.
  localStorage.setItem(legacy('ABCD'), JSON.stringify({ code: 'ABCD', commands }))
  localStorage.setItem(legacy('OTHER'), JSON.stringify({ code: 'OTHER', commands }))
  localStorage.setItem(legacy('WRONG'), '{')
  const members = ['ABCD', 'WRONG'].map((code) => ({ code, role: 'dm' }))
  expect(() => verifyLegacyRecoveries('ann', members)).toThrow('Sign in before verifying older recovery copies.')

  sessionStorage.setItem('coinreckon.verified-account', 'ann')
  const all = [...members, { code: 'OTHER', role: 'player' }]
  // ABCD is taken over. OTHER stays behind because ann only plays there, and WRONG because its
  // text doesn't parse, though she runs that room: 1 verified, 2 remaining.
  expect(verifyLegacyRecoveries('ann', all)).toEqual({ verified: 1, remaining: 2, durable: true })
  const [copy] = getRoomState().recoveries
  expect(getRoomState()).toMatchObject({ recoveries: [{ code: 'ABCD', pending: 1 }], unverifiedRecoveries: 2 })
  discardRecoveryCopy(copy?.id ?? '')
  expect(getRoomState().recoveries).toEqual([])
  // Discarding the adopted copy has to take its legacy source along, or the next verification
  // would bring it back.
  expect(localStorage.getItem(legacy('ABCD'))).toBeNull()
})

test.each<[string, RoomSeat, boolean, string[]]>([
  ['an account’s seat leaves it on the device', { ...seat, userId: 'ann' }, false, ['account-ann-ABCD.s.b.']],
  ['a guest leaves nothing there', { ...seat, role: 'player' }, true, []],
  ['a player leaves nothing there either', { ...seat, role: 'player', userId: 'ann' }, true, []],
])('%s, and outlives its page', async (_, left, isGuest, keys) => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  vi.stubGlobal('sessionStorage', new MemoryStorage())
  sessionStorage.setItem('coinreckon.verified-account', 'ann')
  const id = createRecoveryCopy(left, isGuest)
  expect(recoveryState().recoveries).toContainEqual({ id, code: 'ABCD', pending: 1 })
  // The id is random, so the table holds only the part of the key before it.
  expect(Object.keys(localStorage)).toEqual(keys.map((key) => `velto.account-recovery.v1.${key}${id}`))
  // As after a reload, or when a phone has dropped the page.
  vi.resetModules()
  // The import at the top still has the copy in memory; only a fresh module shows that it can be
  // read back from storage.
  const next = await import('#storage/device/room/recovery-copies.ts')
  expect(next.recoveryState().recoveries).toContainEqual(expect.objectContaining({ id, code: 'ABCD', pending: 1 }))
  discardRecoveryCopy(id)
  expect([...Object.keys(localStorage), ...Object.keys(sessionStorage)]).toEqual(['coinreckon.verified-account'])
})

test('a player reads in it what they wrote, word for word', () => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  vi.stubGlobal('sessionStorage', new MemoryStorage())
  const page = { title: 'The well', text: 'Rope,\ntwo torches', visibility: 'player', purseId: 'ana' } as const
  const note = { id: 'n', kind: 'journal-note' as const, ...page, reportIds: [] }
  // Lines are made only when a campaign is passed, and the written texts join them only for a
  // player.
  const id = createRecoveryCopy({ ...seat, role: 'player', pending: [note] }, true, campaign())
  const lines = recoveryState().recoveries.find((copy) => copy.id === id)?.lines
  expect(lines).toEqual(['Journal entry · player visibility · Ana\nThe well\nRope,\ntwo torches'])
})
