/*
 * Fills a small `HeldBytes` and notes in `gone` who had to make room, and in which order. The
 * first two tests count bare bytes, with nothing added for a request. The last one adds 5 to each
 * and moves a fake clock, as there it matters how long something has stood still.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { HeldBytes } from './held-bytes.ts'

/** Holds so many bytes, and notes what had to go. */
function holder(most: number) {
  const held = new HeldBytes(most, 0)
  const gone: string[] = []
  const hold = (network: string, bytes: number, name = network) => {
    const holding = held.hold(network, () => gone.push(name))
    holding.resize(bytes)
    return holding
  }
  return { gone, hold }
}

test('whoever has most makes room, with what has been there for longest', () => {
  const { gone, hold } = holder(100)
  hold('greedy', 1, 'waiting for the next turn')
  hold('greedy', 40, 'old')
  hold('honest', 29)
  hold('greedy', 40, 'new')
  expect(gone).toEqual(['old'])
  hold('greedy', 20, 'newest')
  // The sum would be 110. Greedy has most, 61 in three things, about 20 each: the waiting 1 is
  // below that and stays, so "new" with its 40 goes.
  hold('other', 20)
  expect(gone).toEqual(['old', 'new'])
})

test('what is larger than all the room that others leave is refused, and what ends leaves its room', () => {
  const { gone, hold } = holder(100)
  const [first, second] = [hold('a', 30), hold('b', 30)]
  expect(() => hold('c', 50)).toThrow('The campaign is busy.')
  first.end()
  second.end()
  hold('d', 40)
  expect(gone).toEqual([])
})

test('what has stopped arriving makes room before anybody who has more', () => {
  onTestFinished(() => void vi.useRealTimers())
  vi.useFakeTimers()
  const gone: string[] = []
  const held = new HeldBytes(100, 5)
  const begin = (name: string) => held.hold(name, () => gone.push(name))
  const [still, crumbs, waits, alive] = [begin('still'), begin('crumbs'), begin('waits'), begin('alive')]
  still.resize(5, true)
  crumbs.resize(10, true)
  // All of it is here: it waits for its turn.
  waits.resize(20)
  for (let second = 1; second <= 4; second += 1) {
    vi.advanceTimersByTime(1000)
    crumbs.resize(10 + second, true)
    alive.resize(10 * second, true)
  }
  expect(gone).toEqual([])
  // Until now it was 10 + 19 + 25 + 45 = 99 of 100. Crumbs grew by 4 in four seconds, less than
  // the 5 that count as progress, so it stands still as long as "still" does, which comes first.
  alive.resize(45, true)
  expect(gone).toEqual(['still'])
  alive.resize(60, true)
  expect(gone).toEqual(['still', 'crumbs'])
  expect(() => alive.resize(80, true)).toThrow('The campaign is busy.')
})
