/*
 * Pins the kind that each sample address gets; /shop and /party/funds belong to no page and give
 * not-found.
 */
import { expect, test } from 'vitest'
import { pageKindAt } from './page-kind.ts'

test.each([
  ['/welcome/', 'public'],
  ['/community/ann', 'public'],
  ['/features/', 'public'],
  ['/features/bank', 'campaign'],
  ['/account/', 'account'],
  ['/player-display', 'player-display'],
  ['/', 'campaign'],
  ['/shop', 'not-found'],
  ['/party/funds', 'not-found'],
])('%s is a page of the kind %s', (path, kind) => expect(pageKindAt(path)).toBe(kind))
