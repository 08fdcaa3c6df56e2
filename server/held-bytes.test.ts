import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { HeldBytes } from './held-bytes.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Holds so many megabytes for a network, and notes when they had to go. */
function holder(held: HeldBytes) {
  const gone: string[] = []
  const hold = (network: string, megabytes: number, name = network) => {
    const holding = held.hold(network, () => gone.push(name))
    holding.resize(megabytes * 1_000_000)
    return holding
  }
  return { gone, hold }
}

test('the network that has most makes room, with what lies there for longest', () => {
  const { gone, hold } = holder(new HeldBytes(100_000_000))
  hold('greedy', 40, 'old')
  vi.advanceTimersByTime(500)
  hold('greedy', 40, 'new')
  vi.advanceTimersByTime(100)
  hold('honest', 30)
  expect(gone).toEqual(['old'])
})

test('who has most is refused unless they left something lying; who has little is let in', () => {
  const { gone, hold } = holder(new HeldBytes(100_000_000))
  hold('greedy', 60, 'first').become('works')
  const second = hold('greedy', 40, 'second')
  expect(() => hold('greedy', 10)).toThrow('The campaign is busy.')
  vi.advanceTimersByTime(1500)
  hold('greedy', 10)
  expect(gone).toEqual(['second'])
  second.end()
  expect(() => hold('other', 40)).toThrow('The campaign is busy.')
  hold('honest', 10)
})

test('what moves has a pace, unless it waits for us', () => {
  const { gone, hold } = holder(new HeldBytes())
  const phone = hold('phone', 1)
  hold('waiting', 1).become('waits')
  hold('drip', 1)
  for (let second = 0; second < 60; second += 1) {
    phone.move(3000)
    vi.advanceTimersByTime(1000)
  }
  expect(gone).toEqual(['drip'])
})
