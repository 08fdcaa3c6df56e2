import { expect, test } from 'vitest'
import { firstName, piecesText, withArticle } from './text.ts'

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

test.each(['a Rod of Bells', 'Boots of Elvenkind', 'Gauntlets', 'The Orb', 'an Orb of Stars'])(
  'somebody got %s',
  (text) => expect(piecesText(1, text.replace(/^an? /, ''))).toBe(text),
)

test('a first name stands for one person only', () => {
  const people = ['Ana the Brave', 'Shadow', 'Shadow 2', 'Sir Bors', 'Sir Galen', 'The Hound'].map((name) => ({ name }))
  expect(people.map(({ name }) => firstName(name, people))).toEqual([
    'Ana',
    'Shadow',
    'Shadow 2',
    'Sir Bors',
    'Sir Galen',
    'The Hound',
  ])
})
