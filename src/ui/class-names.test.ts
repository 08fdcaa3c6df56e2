/*
 * Checks which utilities survive classNames, and reads the real theme.css, so that a colour or
 * radius missing from the merger's lists fails here.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { classNames } from './class-names.ts'

test('of contradicting utilities the later one holds, and classes of our own stay', () => {
  expect(classNames('text-button text-sm text-alarm', ['p-4', false], { 'p-2 text-hint': true })).toBe(
    'text-button text-sm p-2 text-hint',
  )
})

test('every colour and corner of the theme is known', () => {
  const theme = readFileSync(new URL('./styles/theme.css', import.meta.url), 'utf8')
  const utilities = { color: ['bg', 'transparent'], radius: ['rounded', 'none'] }
  for (const [, kind = '', name] of theme.matchAll(/--(color|radius)-(\w+):/g)) {
    // A --radius-cut in the stylesheet is tested as "rounded-cut rounded-none", of which only
    // rounded-none may be left.
    const [prefix, other] = utilities[kind as keyof typeof utilities]
    expect(classNames(`${prefix}-${name} ${prefix}-${other}`)).toBe(`${prefix}-${other}`)
  }
})
