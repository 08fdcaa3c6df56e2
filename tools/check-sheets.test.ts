import { expect, test } from 'vitest'
import { mixedRepeats, namesItsOwn } from './check-sheets.ts'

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

test.each([
  ['repeating-linear-gradient(transparent 0 calc(2rem - 1px), var(--line) 0 2rem)', false],
  ['repeating-linear-gradient(45deg, color-mix(in srgb, var(--text) 9%, red) 0 1px, red 0 2px)', false],
  ['repeating-linear-gradient(transparent 0 calc(2rem - 1px), var(--rule) 0 2rem), var(--line)', true],
  ['linear-gradient(transparent 50%, var(--line) 0) 0 0 / 100% 2rem', true],
])('a background may be %s: %s', (background, isAllowed) => {
  expect(mixedRepeats(`.shop { background: ${background} }`, ['--line)']).length === 0).toBe(isAllowed)
})
