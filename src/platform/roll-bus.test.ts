/*
 * Checks that a repeated roll is dropped only while its id is remembered.
 */
import { expect, test, vi } from 'vitest'
import { publishRoll, subscribeRolls } from './roll-bus.ts'

test('a roll that comes back from the table is told once', () => {
  const heard = vi.fn()
  const stop = subscribeRolls(heard)
  const publish = (id: string) =>
    publishRoll({ id, formula: '1d6', dice: [1], mode: 'normal', modifier: 0, total: 1, source: 'virtual' }, 'table')
  publish('first')
  publish('first')
  expect(heard).toHaveBeenCalledTimes(1)
  // The last of these 200 pushes `first` out of the remembered ids, so it is told again: 1 + 200 +
  // 1 = 202.
  for (let index = 0; index < 200; index += 1) publish(`other-${index}`)
  publish('first')
  expect(heard).toHaveBeenCalledTimes(202)
  stop()
})
