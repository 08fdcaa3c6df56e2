/*
 * Checks which menu entry is marked as open for a role, an address and a view.
 */
import { expect, test } from 'vitest'
import { navItems } from './nav-items.ts'

// The last row expects undefined: on the settings page no entry is active.
test.each([
  [true, '/characters', undefined, 'Party'],
  [true, '/read/a1', undefined, 'Library'],
  [true, '/', 'overview', 'Desk'],
  [false, '/', 'overview', 'Campaign'],
  [false, '/', 'home', 'Home'],
  [false, '/characters', undefined, 'Home'],
  [false, '/shop/s1', undefined, 'Market'],
  [true, '/settings', undefined, undefined],
])('for the DM %s, %s (%s) lies in %s', (dm, pathname, view, label) =>
  expect(navItems(dm, { pathname, view }).find((item) => item.active)?.label).toBe(label),
)
