/*
 * Holds real spinning work against a limit of thread time. The work runs in `briefly`, and `timed`
 * around it tells what was counted and whether something was given up. Errors are turned into
 * results on the way, because `timed` gives no effort when its work throws. Patience belongs to
 * the whole module, so it is set before each test and removed afterwards.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { assertShort, briefly, opening, setPatience, sharedWork, timed, TookTooLong } from './thread-time.ts'

const patience = { atMost: 60, copies: 10 }

beforeEach(() => setPatience(patience))
afterEach(() => setPatience(undefined))

/**
 * Spins on the same clock that `briefly` counts with, so a pause of the thread doesn't shorten the
 * work. With `Infinity` it never ends by itself.
 */
function workFor(time: number): string {
  const used = () => {
    const { user, system } = process.threadCpuUsage()
    return (user + system) / 1000
  }
  const start = used()
  while (used() - start < time);
  return 'done'
}

const tried = (work: () => unknown) => {
  try {
    return work()
  } catch (error) {
    return error
  }
}

test('work ends when its time is over, however deep it is in other work, and nothing in it can go on', async () => {
  const afterwards: string[] = []
  const endless = () => {
    try {
      // Inside the outer call this one sets no limit of its own. The outer time limit ends the
      // script without running any `catch` in it, so `afterwards` stays empty.
      briefly(() => workFor(Infinity))
    } catch {
      afterwards.push('caught')
    }
  }
  const { result, time, isUnfinished } = await timed(async () => tried(() => briefly(endless)))
  expect([result, isUnfinished, afterwards]).toEqual([expect.any(TookTooLong), true, []])
  // More than anything else may: whoever asked counts as slow.
  expect(time).toBeGreaterThan(patience.atMost)
  // What nobody asked for ends as well.
  expect(tried(() => briefly(endless))).toBeInstanceOf(TookTooLong)
})

test('what is quick gives its result, or its own error', async () => {
  const fault = new RangeError('Its own.')
  const { result, isUnfinished } = await timed(async () => [
    briefly(() => workFor(1)),
    tried(() =>
      briefly(() => {
        throw fault
      }),
    ),
  ])
  expect([result, isUnfinished]).toEqual([['done', fault], false])
})

test('a campaign may take longer to open, and it counts no more for that', async () => {
  // Beyond half of its time, a busy machine could have it ended.
  const taken = 1.2 * patience.atMost
  // The limit is 3 × 60 = 180 ms, and 72 is below half of that, so a run that mostly waited begins
  // again. It counts as 72 / 3 = 24, or about 48 for two runs.
  const { result, time } = await timed(async () => briefly(() => workFor(taken), opening))
  expect(result).toBe('done')
  // There it may also have begun twice, and both count.
  expect(time).toBeLessThan(patience.atMost)
})

test('a long answer isn’t begun, and nobody is blamed for it', async () => {
  // Ten characters are just allowed. Eleven are given up before any work, so the time stays 0.
  const { result, ...effort } = await timed(async () => [10, 11].map((length) => tried(() => assertShort(length))))
  expect(result).toEqual([undefined, expect.any(TookTooLong)])
  expect(effort).toEqual({ isUnfinished: true, time: 0 })
  // Only a request has another worker to go to.
  expect(tried(() => assertShort(11))).toBeUndefined()
})

test('what was ended for one request is ended for all that wait for it', async () => {
  const begun = timed(async () => briefly(() => workFor(Infinity))).then(({ result }) => result)
  const { result, isUnfinished } = await timed(() => sharedWork(begun).catch((error: unknown) => error))
  expect([result, isUnfinished]).toEqual([expect.any(TookTooLong), true])
})
