/*
 * Checks the ping store under a fake clock, and the sentences that announce pings and map changes.
 * The store tests follow a map, let answers or sent pings come in, move the clock on and read
 * `shown`; calling the function that `follow` returned ends them. The announcement tests compare
 * plain text and need no clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MapPing, MapSignals } from '#contract/maps/map-ping.ts'
import { describePing, mapChangeAnnouncements, type MapMoment } from './announcements.ts'
import { createMapPings } from './map-pings.ts'

beforeEach(() => void vi.useFakeTimers({ now: 1_000_000 }))
afterEach(() => void vi.useRealTimers())

/** As a room tells it, whose clock is an hour ahead. */
const hour = 3_600_000
/**
 * `left` counts from the room's clock. Held against the device's clock, a ping with 1,500 ms left
 * would stay for an hour longer.
 */
const told = (id: string, left: number, fields: object = {}) =>
  ({
    id,
    mapId: 'field',
    x: 0.5,
    y: 0.5,
    color: 'red',
    seatId: 'kim',
    createdAt: Date.now() + hour,
    expiresAt: Date.now() + hour + left,
    ...fields,
  }) as MapPing
/**
 * `serverNow` runs ahead by the same hour, so `expiresAt` minus `serverNow` gives `left` again.
 */
const signals = (...pings: MapPing[]): MapSignals => ({ pings, serverNow: Date.now() + hour })

test('pings of a room are shown for as long as they have left, never for more than five seconds', async () => {
  vi.stubGlobal('document', Object.assign(new EventTarget(), { visibilityState: 'visible' }))
  // Two of the five survive: `late` is already over, `odd` has a field that pings don't have, and
  // `elsewhere` is on another map.
  const ask = vi.fn(async () =>
    signals(told('long', 9000), told('short', 1500), told('late', -1), told('odd', 5000, { note: 1 }), {
      ...told('elsewhere', 5000),
      mapId: 'den',
    }),
  )
  const pings = createMapPings(ask)
  const ids = () => pings.shown.read().map(({ id }) => id)
  const stop = pings.follow('field', true)
  // Advancing by nothing lets the first answer's promise settle.
  await vi.advanceTimersByTimeAsync(0)
  expect(ids()).toEqual(['long', 'short'])
  // From here on asking fails, yet what is shown must still run out by itself.
  ask.mockRejectedValue(new Error('offline'))
  await vi.advanceTimersByTimeAsync(1600)
  expect(ids()).toEqual(['long'])
  // Whoever has just heard of one asks again soon.
  expect(ask).toHaveBeenCalledTimes(2)
  // 1,600 and 3,400 make 5,000 ms: the cap ends `long`, which claimed 9,000. The failed ask leaves
  // no fault.
  await vi.advanceTimersByTimeAsync(3400)
  expect([ids(), pings.fault.read()]).toEqual([[], ''])
  stop()
})

test('an answer that was on its way before a ping doesn’t take it away again', async () => {
  vi.stubGlobal('document', Object.assign(new EventTarget(), { visibilityState: 'visible' }))
  // Keeps each ask open, so the test picks the order: 0 was asked on following, 1 on sending.
  const answers: ((answer: MapSignals) => void)[] = []
  const pings = createMapPings(() => new Promise((answer) => void answers.push(answer)))
  const stop = pings.follow('field', true)
  pings.send({ x: 0.1, y: 0.1 })
  answers[1]?.(signals(told('own', 5000)))
  await vi.advanceTimersByTimeAsync(0)
  // The older answer knows of no pings; applied last, it would wipe out the newer one.
  answers[0]?.(signals())
  await vi.advanceTimersByTimeAsync(0)
  expect(pings.shown.read()).toHaveLength(1)
  stop()
  expect(pings.shown.read()).toHaveLength(0)
})

test('alone, the last twenty are shown', async () => {
  const pings = createMapPings()
  const stop = pings.follow('field', false)
  // Counting from 0 to 20 sends 21, so the first, at x 0, has to go.
  for (let count = 0; count <= 20; count += 1) pings.send({ x: count / 20, y: 0 })
  expect(pings.shown.read().map(({ x }) => x * 20)).toEqual(Array.from({ length: 20 }, (_, index) => index + 1))
  await vi.advanceTimersByTimeAsync(5000)
  expect(pings.shown.read()).toEqual([])
  stop()
})

test.each([
  [{ x: 0.5, y: 0.2 }, 'Blue diamond ping north of Well.'],
  [{ x: 0.6, y: 0.6 }, 'Blue diamond ping south-east of Well.'],
  [{ x: 0.2, y: 0.5 }, 'Blue diamond ping west of Well.'],
  [{ x: 0.52, y: 0.5 }, 'Blue diamond ping at Well.'],
  [{ x: 0.53, y: 0.5 }, 'Blue diamond ping east of Well.'],
])('a ping at %j is told as "%s"', (at, text) => {
  const well = { x: 0.5, y: 0.5, label: 'Well' }
  // `Far` stands first in the list, so taking the first label instead of the nearest would fail.
  expect(describePing({ ...at, color: 'blue' }, [{ x: 5, y: 5, label: 'Far' }, well])).toBe(text)
  expect(describePing({ ...at, color: 'blue' }, [])).toBe('Blue diamond ping on the map.')
})

test('whoever listens hears what moved, and where the table goes', () => {
  const at = (column: number, ...ids: string[]) => ids.map((id) => ({ id, label: id, column, row: 0 }))
  const before: MapMoment = { mapId: 'field', tokens: at(0, 'a', 'b', 'c', 'd'), scene: undefined, isAwaiting: false }
  const scene = { id: 'den', name: 'Den' }
  // `new` had no earlier spot and isn't told as moved. Of the four that moved, three are named and
  // `d` is only counted.
  const after = { ...before, tokens: at(1, 'a', 'b', 'c', 'd', 'new'), scene, isAwaiting: true }
  const waits = "Waiting for the DM's device to update the map…"
  expect(mapChangeAnnouncements(undefined, after)).toEqual([])
  expect(mapChangeAnnouncements(before, after)).toEqual([
    'The DM activated Den for players.',
    ...['a', 'b', 'c'].map((id) => `${id} moved to column 2, row 1.`),
    '1 more token moved.',
    waits,
  ])
  expect(mapChangeAnnouncements(after, { ...after, isAwaiting: false })).toEqual(['The map view updated.'])
  // On another map the tokens' old spots mean nothing, so no moves are told.
  expect(mapChangeAnnouncements(before, { ...after, mapId: 'den', scene: undefined })).toEqual([waits])
})
