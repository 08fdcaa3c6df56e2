import { expect, test } from 'vitest'
import { searchSnippet } from './search-snippet.ts'

const text = `${'a'.repeat(150)}Dragon${'b'.repeat(144)}`

test.each([
  [text, ' dragon ', { before: `…${'a'.repeat(72)}`, match: 'Dragon', after: `${'b'.repeat(72)}…` }],
  ['The red\n\n dragon sleeps.', 'red dragon', { before: 'The ', match: 'red dragon', after: ' sleeps.' }],
  ['Olé! The dragon’s lair…', "ole! the dragon's", { before: '', match: 'Olé! The dragon’s', after: ' lair…' }],
  [text, 'wyvern', undefined],
  [text, ' ', undefined],
])('in %s, %j is found with what stands around it', (searched, query, expected) => {
  expect(searchSnippet(searched, query)).toEqual(expected)
})
