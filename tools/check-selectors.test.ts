/*
 * Runs `endsBare` over selectors, each paired with whether it ends in an unnamed part inside
 * something with `:has()`.
 */
import { expect, test } from 'vitest'
import { endsBare } from './check-selectors.ts'

// One bare choice is enough: `:is(.name, small)` counts as bare, `:is(.name, .hint)` doesn't.
test.each([
  ['.menu:has(> .gap) > small', true],
  ['.menu:not(:has(.gap)) > *', true],
  ['.menu, .panel :has(+ .gap) > .points > span', true],
  ['.menu:has(.gap) :is(.name, small)', true],
  ['.menu:has(.gap) > .name:first-child', false],
  ['.menu:has(.gap) :is(.name, .hint)', false],
  ['.menu:has(> small)', false],
  ['.menu:has(.gap) + p', false],
  ['.menu > span:has(.gap)', false],
  ['.menu > span', false],
])('%s restyles more than it means: %s', (selector, isBare) => {
  expect(endsBare(selector)).toBe(isBare)
})
