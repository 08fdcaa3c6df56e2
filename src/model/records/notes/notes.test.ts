/*
 * Checks how chat messages and handouts are read from stored data, put in order and merged. The
 * message table overrides fields of one good note and expects either a mended note or null. The
 * later tests cover whole lists, where order and duplicates matter.
 */
import { expect, test } from 'vitest'
import { mergeMessages, normalizeMessage, normalizeMessages } from './chat-note.ts'
import { normalizeHandouts, readHandouts } from './handout.ts'

const note = { id: 'n', at: 5, from: 'player', to: 'dm', purseId: 'ana', text: 'Hello' } as const

// The second column is laid over the good note and the third holds what then differs in the
// result; null means the message is rejected. An address that isn't known falls back to the DM,
// but still needs a purseId.
test.each([
  ['a text is trimmed, then cut', { text: `  ${'x'.repeat(600)}` }, { text: 'x'.repeat(500) }],
  ['blanks say nothing', { text: '   ' }, null],
  ['the DM writes to the party as nobody', { from: 'dm', to: 'party', purseId: '' }, { purseId: '' }],
  ['a player writes to the party as somebody', { to: 'party', purseId: '' }, null],
  ['what is addressed to nobody known goes to the DM', { to: 'all' }, { to: 'dm' }],
  ['a private message needs its thread', { to: 'all', purseId: undefined }, null],
  ['players write to each other', { to: 'player', recipientId: 'ben' }, { recipientId: 'ben' }],
  ['the DM answers in a player’s own thread', { from: 'dm', to: 'player', recipientId: 'ben' }, null],
  ['only a note to a player names one', { recipientId: 'ben' }, { recipientId: undefined }],
  ['a time that is none', { at: Number.NaN }, { at: 0 }],
  ['an unknown sender', { from: 'DM' }, null],
])('%s', (_, fields, expected) => {
  const read = normalizeMessage({ ...note, ...fields })
  // toEqual treats an undefined property like a missing one, so `recipientId: undefined` demands
  // that the reader left it out.
  expect(read).toEqual(expected && { ...note, ...fields, ...expected })
})

test('a conversation is in order, and what is held wins over what comes in', () => {
  const stored = { id: 'chat', notes: [{ ...note, id: 'b' }, { ...note, id: 'a' }, null, { ...note, id: 'c', at: 1 }] }
  const held = normalizeMessages(stored)
  expect(held.map(({ id }) => id)).toEqual(['c', 'a', 'b'])
  // Held notes are read first, so 'a' keeps its old text. 'd' at time 2 lands between 'c' at 1 and
  // the two at 5.
  const merged = mergeMessages(held, [
    { ...note, id: 'a', text: 'Changed' },
    { ...note, id: 'd', at: 2 },
  ])
  expect(merged.map(({ id, text }) => `${id} ${text}`)).toEqual(['c Hello', 'd Hello', 'a Hello', 'b Hello'])
})

test('handouts keep what players read of them', () => {
  const whole = { id: 'a', title: 'The letter', text: 'Burn this.' }
  expect(
    normalizeHandouts({
      handouts: [
        { ...whole, bookId: 'b' },
        { id: 'c', title: 'No text' },
      ],
    }),
  ).toEqual([whole])
})

test('the pages of a diary are in the order in which they were found', () => {
  const page = (id: string, at?: number) => ({ id, title: id, text: id, ...(at && { at }) })
  // A page without a time counts as 0 and comes first: c 0, b 1, d 2, a 3.
  const read = readHandouts([page('a', 3), page('b', 1), page('c'), page('d', 2)])
  expect(read.map(({ id }) => id).join('')).toBe('cbda')
})

test('a corrected letter has another name than the one with the mistake', () => {
  // The older letter 'b' keeps the plain title and the later 'a' gets the number, whatever their
  // order in the list.
  const letter = { title: 'The letter', text: 'Burn this.' }
  const read = readHandouts([
    { ...letter, id: 'a', at: 2 },
    { ...letter, id: 'b', at: 1 },
  ])
  expect(read.map(({ id, title }) => `${id} ${title}`)).toEqual(['b The letter', 'a The letter (2)'])
})
