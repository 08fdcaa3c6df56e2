/*
 * Checks on plain data how a mark, a time with the ids read at that time, parts read notes from
 * unread ones, and how it moves on.
 */
import { expect, test } from 'vitest'
import { advanceReadMark } from '#contract/rooms/read-marks.ts'
import type { ChatNote } from '#model/records/notes/chat-note.ts'
import { parseReadMarks, unreadNotes } from './read-marks.ts'

const note = (id: string, at: number, fields: Partial<ChatNote> = {}): ChatNote => ({
  id,
  at,
  from: 'dm',
  to: 'party',
  purseId: '',
  text: id,
  ...fields,
})
const ana = { role: 'player', purseIds: ['ana'] } as const

test('unread is what others wrote to a seat since it last looked, one by one within a millisecond', () => {
  const notes = [
    note('old', 1),
    note('read', 2),
    note('same time', 2),
    note('own', 3, { from: 'player', purseId: 'ana' }),
    note('to ben', 3, { to: 'dm', purseId: 'ben' }),
    note('private', 1, { to: 'dm', purseId: 'ana' }),
  ]
  // Marks pass through JSON, so that the parser's check for malformed ones takes part.
  const unread = (marks: object) => unreadNotes(notes, ana, parseReadMarks(JSON.stringify(marks))).map(({ id }) => id)
  const mark = advanceReadMark(notes.slice(0, 2))
  // The mark is at 2 with the id `read`: `same time` shares the time but not the id, and `private`
  // belongs to another conversation.
  expect(unread({ party: mark })).toEqual(['same time', 'private'])
  expect(unread({ party: advanceReadMark(notes.slice(2, 3), mark) })).toEqual(['private'])
  // A time that is no number drops the whole mark, so the party's notes all count as unread again.
  expect(unread({ party: { at: 'never' }, dm: { at: 1, ids: ['private'] } })).toEqual(['old', 'read', 'same time'])
})

test('a mark never goes back, and stays as it is when nothing is new', () => {
  const mark = { at: 5, ids: ['a'] }
  expect(advanceReadMark([note('b', 4)], mark)).toBe(mark)
  expect(advanceReadMark([note('a', 5)], mark)).toBe(mark)
  // Once the time moves on to 6, the ids from 5 are no longer needed.
  expect(advanceReadMark([note('b', 5), note('c', 6)], mark)).toEqual({ at: 6, ids: ['c'] })
})
