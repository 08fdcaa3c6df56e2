/*
 * Fills a device with seats of several kinds, signs out, and checks what is left: the seat without
 * an account stays, the others go, and their unsent commands turn into recovery copies. Each
 * account then has to be verified before its copies can be found.
 */
import { expect, test, vi } from 'vitest'
import { anybodysKey } from '#platform/device-values.ts'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'
import { keepVerifiedAccount } from '../whose.ts'
import { deviceCopyKeys, forgetAccountSeats, readDeviceCopy } from './device-copies.ts'

test('whoever signs out takes the seats off the device, and finds their unsent work there again', () => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  vi.stubGlobal('sessionStorage', new MemoryStorage())
  const pending = [{ id: 'c', kind: 'restock', shopId: 's', quantity: 1 }]
  const seat = { code: 'AAAA', token: 'secret', seatId: 's', batchId: 'b', role: 'dm', purseIds: [], revision: 1 }
  const keep = (id: string, value: object) => localStorage.setItem(`velto.cloud.v2.${id}`, JSON.stringify(value))
  keep('main', { ...seat, pending })
  keep('account-ann-AAAA', { ...seat, pending, userId: 'ann' })
  // Nothing waits in this one, so it goes without leaving a copy.
  keep('account-ben-AAAA', { ...seat, pending: [] })
  // This seat names no user, so the owner is cut out of the key: “account-cat-b-AAAA” without its
  // start and “-AAAA” gives “cat-b”, dash included.
  keep('account-cat-b-AAAA', { ...seat, pending })
  const asPlayer = { ...seat, code: 'BBBB', character: 'Dee', userId: 'dee', waiting: pending }
  localStorage.setItem('coinreckon.player.last-seat.v1.BBBB', JSON.stringify(asPlayer))
  forgetAccountSeats()
  expect(Object.keys(localStorage).filter((key) => key.startsWith('velto.cloud'))).toEqual(['velto.cloud.v2.main'])
  // The one token left is that of the main seat; recovery copies are written without any.
  expect(JSON.stringify(localStorage).match(/secret/g)).toHaveLength(1)

  // The work is there already, but its keys are given out only for the account that this window
  // has verified.
  expect(deviceCopyKeys('ann')).toEqual([])
  keepVerifiedAccount('ann')
  const [key = anybodysKey(''), ...others] = deviceCopyKeys('ann')
  expect(others).toEqual([])
  expect(readDeviceCopy(key, 'ann')).toMatchObject({ code: 'AAAA', seatId: 's', commands: pending })
  keepVerifiedAccount('cat-b')
  expect(deviceCopyKeys('cat-b')).toHaveLength(1)
  keepVerifiedAccount('dee')
  // A player's seat keeps its unsent commands as `waiting`, and they come back as `commands` like
  // a DM's.
  expect(deviceCopyKeys('dee').map((key) => readDeviceCopy(key, 'dee').commands)).toEqual([pending])
})
