/*
 * Pins the length limit of derived ids and that shortened ones stay repeatable, distinct and well
 * formed.
 */
import { expect, test } from 'vitest'
import { derivedId } from './derived-id.ts'

test('an id is the command’s with a suffix for as long as it can be read again', () => {
  expect(derivedId('c1', '-item')).toBe('c1-item')
  // 145 and 5 make exactly 150, the longest that stays whole.
  expect(derivedId('c'.repeat(145), '-item')).toHaveLength(150)
})

test('longer ones are shortened, always the same way and each to its own', () => {
  const command = 'c'.repeat(150)
  const ids = Array.from({ length: 20_000 }, (_, index) => derivedId(command, `-event-${index}`))
  expect(new Set(ids).size).toBe(ids.length)
  expect(ids.every((id) => id.length === 150)).toBe(true)
  expect(derivedId(command, '-event-7')).toBe(ids[7])
})

test('an emoji is never halved', () => {
  // A hyphen and 16 digits leave 133 units, which would end between the emoji's two halves.
  expect(derivedId(`${'c'.repeat(132)}🎲${'c'.repeat(16)}`, '-item').isWellFormed()).toBe(true)
})
