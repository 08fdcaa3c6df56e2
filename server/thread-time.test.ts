import { afterEach, beforeEach, expect, test } from 'vitest'
import { askedBy, assertShort, briefly, setPatience, sharedWork, TookTooLong } from './thread-time.ts'

beforeEach(() => setPatience({ atMost: 60, atLeast: 60, share: 150, copies: 10 }))
afterEach(() => setPatience(undefined))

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
      briefly(() => workFor(Infinity))
    } catch {
      afterwards.push('caught')
    }
  }
  const { result, ...how } = await askedBy('slow', async () => tried(() => briefly(endless)))
  expect(result).toBeInstanceOf(TookTooLong)
  expect(how).toMatchObject({ wasEnded: true, tookTooLong: true })
  expect(afterwards).toEqual([])
})

test('what is quick gives its result, or its own error', async () => {
  const fault = new RangeError('Its own.')
  const { result, ...how } = await askedBy('quick', async () => [
    briefly(() => workFor(1)),
    tried(() =>
      briefly(() => {
        throw fault
      }),
    ),
  ])
  expect(result).toEqual(['done', fault])
  expect(how).toMatchObject({ wasEnded: false, tookTooLong: false })
})

test('a long answer isn’t begun, and nobody is blamed for it', async () => {
  const { result, ...how } = await askedBy('reader', async () =>
    [10, 11].map((length) => tried(() => assertShort(length))),
  )
  expect(result).toEqual([undefined, expect.any(TookTooLong)])
  expect(how).toMatchObject({ isLong: true, tookTooLong: false })
  // Only a request has another worker to go to.
  expect(tried(() => assertShort(11))).toBeUndefined()
})

test('whoever took much in little pieces gets nothing more done, and others do', async () => {
  const work = async () => tried(() => briefly(() => workFor(20)))
  let rounds = 0
  while ((await askedBy('greedy', work)).result === 'done') rounds += 1
  expect(rounds).toBeGreaterThan(3)
  expect((await askedBy('greedy', work)).tookTooLong).toBe(true)
  expect((await askedBy('modest', work)).result).toBe('done')
})

test('what was ended for one request is ended for all that wait for it', async () => {
  const begun = askedBy('first', async () => briefly(() => workFor(Infinity))).then(({ result }) => result)
  const { result, ...how } = await askedBy('second', () => sharedWork(begun).catch((error: unknown) => error))
  expect(result).toBeInstanceOf(TookTooLong)
  expect(how).toMatchObject({ wasEnded: false, tookTooLong: true })
})
