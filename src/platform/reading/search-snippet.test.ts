/*
 * Checks what `searchSnippet` cuts out around a match, and that case, accents, curly apostrophes
 * and line breaks don't hinder it.
 */
import { expect, test } from 'vitest'
import { searchSnippet } from './search-snippet.ts'

/**
 * The match starts at 150 and ends at 156 of 300 letters, so 72 on either side leave text out at
 * both ends.
 */
const text = `${'a '.repeat(75)}Dragon${'b'.repeat(144)}`

test.each([
  [text, ' dragon ', { before: `…${'a '.repeat(36)}`, match: 'Dragon', after: `${'b'.repeat(72)}…` }],
  ['The red\n\n dragon sleeps.', 'red dragon', { before: 'The ', match: 'red dragon', after: ' sleeps.' }],
  ['Olé! The dragon’s lair…', "ole! the dragon's", { before: '', match: 'Olé! The dragon’s', after: ' lair…' }],
  ['İce! A dragon sleeps.', 'dragon', { before: 'İce! A ', match: 'dragon', after: ' sleeps.' }],
  [
    'A price for each dragon on ice.',
    'ice dragons',
    { before: 'A price for each dragon on ', match: 'ice', after: '.' },
  ],
  [text, 'wyvern', undefined],
  [text, ' ', undefined],
])('in %s, %j is found with what stands around it', (searched, query, expected) => {
  expect(searchSnippet(searched, query)).toEqual(expected)
})
