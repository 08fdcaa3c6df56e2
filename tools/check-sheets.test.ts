import { expect, test } from 'vitest'
import { namesItsOwn } from './check-sheets.ts'

// Each selector of a list needs a name of its own, and one inside `:not()` doesn't count.
test.each([
  ['.shop', true],
  ['.shop > .row', true],
  ['.row:has(> .shop)', true],
  ['#prices > .row', true],
  ['.row', false],
  ['.row:not(.shop)', false],
  ['.shop, .row', false],
  [':is(.shop, .shop > .row) > p', true],
  [':is(.shop, .row) > p', false],
  ['.row:nth-child(2n + 1)', false],
  ["[data-tone='paper'] > p", false],
  ["[data-shop='open'] > p", true],
])('a sheet with a shop of its own may say %s: %s', (selector, isAllowed) => {
  expect(namesItsOwn(selector, (name) => name.includes('shop'))).toBe(isAllowed)
})
