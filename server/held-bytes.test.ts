import { expect, test } from 'vitest'
import { HeldBytes } from './held-bytes.ts'

/** Holds so many bytes, and notes what had to go. */
function holder(most: number) {
  const held = new HeldBytes(most)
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
  hold('greedy', 40, 'old')
  hold('honest', 30)
  hold('greedy', 40, 'new')
  expect(gone).toEqual(['old'])
  hold('greedy', 20, 'newest')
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
