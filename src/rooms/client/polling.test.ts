/*
 * Runs the poll loop, the room requests and the write lock on a fake clock, so that pauses and
 * time limits of minutes pass at once. The loop tests hand in a poll that counts or fails, move
 * the clock, and compare the number of calls and the error in the room state with what the pauses
 * allow. The later tests put a stalling `fetch` or a foreign lock in the way and expect an error
 * in words instead of endless waiting.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { roomSeatKey } from '#storage/device/room/room-seat.ts'
import { getRoomState, publishNoRoom } from '../room-state-store.ts'
import { sectionedRoomRead, sendSession, unreachable } from './ask-room.ts'
import { noteArrival, startPollLoop, stopRoomPolling } from './poll-loop.ts'
import { withRoomWriteLock } from './write-lock.ts'

beforeEach(() => void vi.useFakeTimers())
// The loop belongs to the module, and one that runs ignores a new poll, so a loop left over would
// break the next test. It stops while the clock is still fake, since its timer was set there.
afterEach(() => {
  stopRoomPolling()
  publishNoRoom()
  vi.useRealTimers()
})

test('a room that can’t be reached is asked less and less often, and a hidden page asks nothing', async () => {
  const start = Date.now()
  const asked: number[] = []
  let isReached = false
  startPollLoop(async () => {
    asked.push((Date.now() - start) / 1000)
    if (!isReached) throw new Error('Offline.')
    return false
  })
  await vi.advanceTimersByTimeAsync(60_000)
  // The pauses are 2, 4, 8 and 16 s, then 30 s, as 32 s is over the limit.
  expect(asked).toEqual([2, 6, 14, 30, 60])
  expect(getRoomState()).toMatchObject({ status: 'attention', error: 'Offline.' })
  isReached = true
  vi.stubGlobal('document', { visibilityState: 'hidden' })
  await vi.advanceTimersByTimeAsync(600_000)
  vi.stubGlobal('document', { visibilityState: 'visible' })
  await vi.advanceTimersByTimeAsync(34_000)
  // While hidden, the loop only sets its timer anew every 30 s, last at 660 s. So it asks at 690
  // s, and the answer brings the pause back to 2 s.
  expect(asked.slice(5)).toEqual([690, 692, 694])
  stopRoomPolling()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(asked).toHaveLength(8)
})

test.each([
  ['visibilitychange', 'document', { visibilityState: 'hidden' }],
  ['online', 'navigator', { onLine: false }],
] as const)('whoever is back (%s) sees at once what happened meanwhile', async (back, what, away) => {
  const device = new EventTarget()
  // Has to be there before the loop starts, which adds its listeners then.
  vi.stubGlobal('window', device)
  let asked = 0
  startPollLoop(async () => {
    asked += 1
    return false
  })
  await vi.advanceTimersByTimeAsync(2000)
  vi.stubGlobal(what, away)
  await vi.advanceTimersByTimeAsync(61_000)
  expect(asked).toBe(1)
  vi.stubGlobal(what, {})
  device.dispatchEvent(new Event(back))
  await vi.advanceTimersByTimeAsync(1)
  // Time away doesn't count as asking: the last question was at 2 s, so its pause is long over.
  expect(asked).toBe(2)
})

test('one lost question troubles nobody', async () => {
  const faults = [unreachable, '', unreachable, unreachable]
  startPollLoop(async () => {
    const fault = faults.shift()
    if (fault) throw new Error(fault)
    return false
  })
  const told = []
  for (const pause of [2000, 4000, 2000, 4000]) {
    await vi.advanceTimersByTimeAsync(pause)
    told.push(getRoomState().error)
  }
  // The answer in between sets the level back to 0, so the third fault counts as a first one
  // again. Only the fourth follows another fault.
  expect(told).toEqual(['', '', '', unreachable])
})

test('a device whose line is back asks soon, and once, and doesn’t say any longer that it can’t', async () => {
  const device = new EventTarget()
  vi.stubGlobal('window', device)
  let asked = 0
  startPollLoop(async () => {
    asked += 1
    throw new Error(unreachable)
  })
  await vi.advanceTimersByTimeAsync(31_000)
  expect(asked).toBe(4)
  expect(getRoomState().error).toBe(unreachable)
  device.dispatchEvent(new Event('online'))
  expect(getRoomState().error).toBe('')
  device.dispatchEvent(new Event('online'))
  await vi.advanceTimersByTimeAsync(2500)
  // The last question was at 30 s, so both events set the same timer, for 32 s.
  expect(asked).toBe(5)
  await vi.advanceTimersByTimeAsync(30_000)
  expect(asked).toBe(8)
  noteArrival()
  await vi.advanceTimersByTimeAsync(2500)
  expect(asked).toBe(9)
  // Not every line tells that it is back. Whoever presses again and again asks no more often than ever.
  await vi.advanceTimersByTimeAsync(60_000)
  const before = asked
  for (let presses = 0; presses < 50; presses += 1) {
    device.dispatchEvent(new Event('pointerdown'))
    await vi.advanceTimersByTimeAsync(100)
  }
  // A press shortens the pause to 2 s after the last question but keeps the level: about 126, 128
  // and 130 s.
  expect(asked - before).toBe(3)
  expect(getRoomState().error).toBe(unreachable)
  stopRoomPolling()
})

test('a read whose answer doesn’t begin gives the room free after a while', async () => {
  const forever = (_: string, { signal }: RequestInit) =>
    new Promise<Response>((_done, fail) => signal?.addEventListener('abort', () => fail(signal.reason)))
  vi.stubGlobal('fetch', forever)
  // Caught here already, because it fails while the clock is moved, before anything awaits it.
  const read = withRoomWriteLock(() => sectionedRoomRead({ code: 'ABCD', token: 's' })).catch(String)
  const next = withRoomWriteLock(async () => 'next')
  await vi.advanceTimersByTimeAsync(15_100)
  expect(await read).toContain('The server has not answered in time.')
  expect(await next).toBe('next')
})

test('an answer that stops halfway ends in words, and a large upload has its time', async () => {
  // The stream never closes, so the time limit has to cover the body, too.
  const halfway = new ReadableStream({ start: (stream) => stream.enqueue(new TextEncoder().encode('{')) })
  vi.stubGlobal('fetch', async () => new Response(halfway))
  const read = sectionedRoomRead({ code: 'ABCD', token: 's' }).catch(String)
  await vi.advanceTimersByTimeAsync(15_100)
  expect(await read).toContain('The server has not answered in time.')

  vi.stubGlobal('fetch', () => new Promise((done) => setTimeout(done, 90_000, new Response('{"kept":true}'))))
  const sent = sendSession({ code: 'ABCD', token: 's', report: 'r', packed: 'A'.repeat(1_000_000) })
  await vi.advanceTimersByTimeAsync(90_000)
  expect(await sent).toEqual({ kept: true })
})

test('an action that another window holds up for too long ends in words', async () => {
  let release = () => {}
  const held = globalThis.navigator.locks.request(
    `${roomSeatKey()}.write`,
    () => new Promise<void>((done) => (release = done)),
  )
  const action = withRoomWriteLock(async () => 'done').catch(String)
  await vi.advanceTimersByTimeAsync(15_000)
  expect(await action).toContain('Another window is still busy with this campaign.')
  release()
  // Only then is the lock free for the next action.
  await held
  expect(await withRoomWriteLock(async () => 'done')).toBe('done')
})
