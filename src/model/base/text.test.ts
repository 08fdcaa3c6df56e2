import { expect, test } from 'vitest'
import { withArticle } from './text.ts'

test.each([
  'a Unicorn',
  'an innkeeper',
  'an hour',
  'a hireling',
  'an unidentified ring',
  'a one-eyed orc',
  'a uniform',
  'an urn',
])('it is %s', (text) => expect(withArticle(text.replace(/^an? /, ''))).toBe(text))
