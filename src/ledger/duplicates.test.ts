/*
 * Pins down how copies are named and that a derived command id depends on its two parts and their
 * order.
 */
import { expect, test } from 'vitest'
import { isFreshId } from '#model/base/derived-id.ts'
import { copyName } from './duplicates.ts'
import { subCommandId } from './sub-command-id.ts'

// The limit is 120 and " (copy)" takes 7 characters, so 113 of the 118 letters stay.
test.each([
  ['', 'Untitled (copy)'],
  [' The Late Lamp ', 'The Late Lamp (copy)'],
  ['a'.repeat(118), `${'a'.repeat(113)} (copy)`],
])('a copy of “%s” is called “%s”', (name, copy) => expect(copyName(name)).toBe(copy))

test('no two copies share their name', () => {
  const taken = ['Lamp', 'Lamp (copy)', 'Lamp (copy 2)']
  for (const name of taken) expect(copyName(name, 120, taken)).toBe('Lamp (copy 3)')
})

test('a command’s offspring has the same id on every device, and rooms take it from players', () => {
  expect(subCommandId('a', 'b')).toBe('sub-294c7dd669ec72d3152b08647a07cb75')
  expect(isFreshId(subCommandId('a', 'b'))).toBe(true)
  expect(subCommandId('b', 'a')).not.toBe(subCommandId('a', 'b'))
})
