/*
 * Compares `settled` results by content and by identity: a list must equal the new result, yet
 * reuse the objects of `before` wherever a record is still there.
 */
import { expect, test } from 'vitest'
import { deepFreeze } from './frozen.ts'
import { settled } from './settled.ts'

const record = (id: number) => ({ id, notes: [`${id}`] })
const before = deepFreeze([1, 2, 3, 4].map(record))

test.each([
  ['nothing', [1, 2, 3, 4]],
  ['a new record', [1, 2, 5, 3, 4]],
  ['one more at the end', [1, 2, 3, 4, 5]],
  ['one that is gone', [1, 3, 4]],
  ['one in the place of another', [1, 5, 3, 4]],
  ['the last ones gone', [1, 2]],
  ['all gone', []],
  ['a record that is there twice', [1, 1, 2, 3, 4]],
])('a list that differs by %s keeps every other record', (_, ids) => {
  // Frozen or not, the new list must give the same outcome.
  for (const result of [ids.map(record), deepFreeze(ids.map(record))]) {
    const list = settled(result, before)
    expect(list).toEqual(result)
    expect(list === before).toBe(ids.join() === '1,2,3,4')
    const kept = list.filter((one) => before.includes(one))
    // With 1 there twice, four objects are kept and not five: the second 1 has no counterpart left
    // and stays a new object.
    expect(kept).toHaveLength(before.filter(({ id }) => ids.includes(id)).length)
  }
})
