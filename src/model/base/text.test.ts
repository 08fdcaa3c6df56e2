/*
 * Checks how names and things are worded inside sentences. In the article cases, the expected text
 * is also the source of the input, with its "a" or "an" taken off.
 */
import { expect, test } from 'vitest'
import { aroundNames, firstName, piecesText, withArticle } from './text.ts'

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

// What stands before the first " of " decides: "Boots" ends in an "s" and takes no article, while
// "Rod" takes one despite its "Bells".
test.each(['a Rod of Bells', 'Boots of Elvenkind', 'Gauntlets', 'The Orb', 'an Orb of Stars'])(
  'somebody got %s',
  (text) => expect(piecesText(1, text.replace(/^an? /, ''))).toBe(text),
)

test('a first name stands for one person only', () => {
  const people = [
    'Ana the Brave',
    'Bo Moor',
    'Shadow',
    'Shadow 2',
    'Sir Bors',
    'Lady Ana',
    'The Hound',
    'O Corvo',
    'Der Graue',
    '🔥 Ember',
  ].map((name) => ({ name }))
  // First words alone are compared, so "Lady Ana" doesn't keep "Ana the Brave" from being "Ana".
  expect(people.map(({ name }) => firstName(name, people))).toEqual([
    'Ana',
    'Bo',
    ...people.slice(2).map(({ name }) => name),
  ])
})

test.each([
  ['Used عصا النار (أحمد): 4 of 7 uses left', 'Used [عصا النار] ([أحمد]): 4 of 7 uses left'],
  ['שרה בת־חן gave Ana 12 gp.', '[שרה בת־חן] gave Ana 12 gp.'],
  ['نور 50, سارة 100', '[نور] 50, [سارة] 100'],
  ['Paid: دفع 5 عملات، للحداد', 'Paid: [دفع 5 عملات، للحداد]'],
  ['Zoë → 3 × Épée', 'Zoë → 3 × Épée'],
  ['Took back Who did it?. Saved Ambush!.', 'Took back Who did it? Saved Ambush!'],
])('“%s” is told in order', (sentence, isolated) =>
  expect(aroundNames(aroundNames(sentence)).replaceAll('\u2067', '[').replaceAll('\u2069', ']')).toBe(isolated),
)
