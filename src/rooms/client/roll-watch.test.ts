/*
 * Drives the roll watcher with a scripted room and hand-set clock values, and reads what it
 * publishes back from the roll bus. The watcher keeps its state per seat token, so a test calls
 * sit() for a fresh one. Roll ids carry the seat's number, which lets an expectation tell whose
 * roll was shown.
 */
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import type { RollNews } from '#contract/rooms/room-answers.ts'
import { setTableScreen, subscribeRolls } from '#platform/roll-bus.ts'
import { setPrefs } from '#platform/preferences/preferences-store.ts'
import { pollWithRollWatch, watchTableRolls } from './roll-watch.ts'

/**
 * The subscription outlives single tests, so the list is emptied in place: a new array would leave
 * the subscriber writing to the old one.
 */
const shown: (string | undefined)[] = []
afterAll(subscribeRolls(({ id }, origin) => origin === 'table' && shown.push(id)))
beforeEach(() => {
  shown.length = 0
})

let seats = 0
const sit = () => ({ code: 'ABCD', token: `seat ${(seats += 1)}` })

/** What the room answers: its newest rolls, made at these times on the server's clock. */
function news(rolls: readonly [seq: number, at: number][], now: number): RollNews {
  const entries = rolls.map(([seq, at]) => ({ roll: { id: `${seats}/${seq}`, at } as never }))
  return { rollSeq: rolls.at(-1)?.[0] ?? 0, rolls: entries, now }
}

// Both rolls are fetched at 100000 by a window that came that instant, so the limit is 95000. Made
// at 94999, a roll is old; made at 95000, it still shows.
test.each([
  ['long before it came', 5001, []],
  ['just before it came', 5000, [25]],
])('a window shows the dice of its table, but none that were thrown %s', async (_, age, first) => {
  const seat = sit()
  const read = vi.fn(async () => news([[25, 100_000 - age]], 100_000))
  await watchTableRolls(seat, 25, 1000, read)
  // The first look goes ten rolls back: 25 - 10 = 15.
  expect(read).toHaveBeenCalledWith({ ...seat, tabletopProtocol: 32, after: 15 })
  await watchTableRolls(seat, 25, 3000, read)
  expect(read).toHaveBeenCalledTimes(1)
  // Of several at once the last one is shown, however long the page was asleep.
  const later = vi.fn(async () =>
    news(
      [
        [26, 1],
        [27, 1],
      ],
      900_000,
    ),
  )
  await watchTableRolls(seat, 27, 5000, later)
  expect(later).toHaveBeenCalledWith(expect.objectContaining({ after: 25 }))
  expect(shown).toEqual([...first, 27].map((seq) => `${seats}/${seq}`))
})

test('the first roll of a new room is news at any time', async () => {
  const seat = sit()
  const read = vi.fn(async () => news([[1, 0]], 900_000))
  await watchTableRolls(seat, 0, 1000, read)
  expect(read).not.toHaveBeenCalled()
  // The earlier call with newest 0 had already settled that nothing here can be old.
  await watchTableRolls(seat, 1, 60_000, read)
  expect(shown).toEqual([`${seats}/1`])
})

test('one fetch at a time, which may fail, take too long or come too late', async () => {
  vi.useFakeTimers()
  const seat = sit()
  const never = vi.fn(() => new Promise<RollNews>(() => {}))
  const first = watchTableRolls(seat, 1, 1000, never)
  await watchTableRolls(seat, 1, 3000, never)
  expect(never).toHaveBeenCalledTimes(1)
  // Running out the timeout also frees the seat for the next fetch.
  await vi.advanceTimersByTimeAsync(10_000)
  await first
  vi.useRealTimers()

  const answer = vi.fn(async () => news([[1, 0]], 0))
  await watchTableRolls(seat, 1, 12_000, answer)
  expect(answer).toHaveBeenCalledTimes(1)

  let tell = (_: RollNews) => {}
  const late = watchTableRolls(seat, 2, 14_000, () => new Promise((done) => (tell = done)))
  // Another seat replaces the watch, so the answer told afterwards is dropped.
  await watchTableRolls(sit(), 0, 15_000, answer)
  tell(news([[2, 15_000]], 15_000))
  await late
  expect(shown).toEqual([`${seats - 1}/1`])
})

test('who shows no dice doesn’t ask for them, unless a screen at the table does', async () => {
  setPrefs({ diceAnimation: false })
  const asked: boolean[] = []
  vi.stubGlobal('fetch', async (_: string, { body }: RequestInit) => {
    asked.push(JSON.stringify(body).includes('watchRolls'))
    return new Response('{}')
  })
  for (const isOpen of [false, true]) {
    setTableScreen(() => isOpen)
    await pollWithRollWatch({ ...sit(), knownRevision: 0, knownSeatId: '' }).catch(() => {})
  }
  expect(asked).toEqual([false, true])
})
