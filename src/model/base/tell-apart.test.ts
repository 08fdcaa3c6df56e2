/*
 * Checks the names that `tellApart` gives to lists whose newest entry stands first.
 */
import { expect, test } from 'vitest'
import { tellApart } from './tell-apart.ts'

test('namesakes differ by where they play, then by a number that stays when another one comes', () => {
  const names = (...list: [string, string?][]) =>
    tellApart(list.map(([name, place = 'my account']) => ({ name, place }))).map(({ name }) => name)
  const known = names(['Mira', 'Saltmarsh'], ['Mira'], ['Ben'], ['Mira'])
  expect(known).toEqual(['Mira · Saltmarsh', 'Mira · my account (2)', 'Ben', 'Mira · my account'])
  expect(names(['Mira'], ['Mira'])).toEqual(['Mira (2)', 'Mira'])
  // The newest Mira becomes "Mira · my account (3)" and is cut off; the four behind her keep their
  // names.
  expect(names(['Mira'], ['Mira', 'Saltmarsh'], ['Mira'], ['Ben'], ['Mira']).slice(1)).toEqual(known)
})
