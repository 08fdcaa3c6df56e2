/*
 * Checks the edits for messages and handouts, the first on a table in memory, the second through
 * the device's library and campaign. Both must add a thing once: messages are told apart by id,
 * handouts by id or by title and text together.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { normalizeMessages } from '#model/records/notes/chat-note.ts'
import { campaign, dm } from '#model/testing/campaign.ts'
import { listBookArticles, removeBook, saveBook } from '../db/library.ts'
import { applyEdit } from '../rules/apply-edit.ts'
import { setRoomLink } from '../state/room-link.ts'
import { emptyDevice } from '../testing/empty-device.ts'
import { editCampaign } from './edit-campaign.ts'
import { shareHandout, withdrawHandout } from './handout-edits.ts'
import { appendMessages, sendLocalMessages } from './message-edits.ts'

beforeEach(emptyDevice)
// The first test ends with a room link that refuses local messages; left in place, it would reach
// into the next test.
afterEach(() => setRoomLink(undefined))

test('messages that say something are sent, and none arrives twice', () => {
  const draft = { from: 'player', to: 'dm', purseId: 'ana', text: ' The key? ' } as const
  // Two drafts go in and one note comes out: the draft of a single space is dropped, and the other
  // is trimmed.
  const { table } = applyEdit(campaign(), dm, sendLocalMessages([draft, { ...draft, text: ' ' }]))
  expect(table.notes).toMatchObject([{ to: 'dm', purseId: 'ana', text: 'The key?' }])
  const [held] = normalizeMessages(table.notes)
  // The first has the id of the held note, so its changed text is ignored. The second has the held
  // words under a new id, and is added.
  const incoming = [
    { ...held, text: 'Changed' },
    { ...held, id: 'new' },
  ]
  const merged = applyEdit(table, dm, appendMessages(normalizeMessages(incoming))).table
  expect(merged.notes.map(({ text }) => text)).toEqual(['The key?', 'The key?'])
  // No edit is applied here: the refusal comes from the call itself, before there is an edit to
  // give back.
  expect(() => sendLocalMessages([{ ...draft, text: '' }])).toThrow('Write a message first.')
  setRoomLink({ joined: true, mine: false, live: false, who: 'Ben' })
  expect(() => sendLocalMessages([draft])).toThrow('It is not your turn.')
})

test('an article is handed out, and taken back', async () => {
  const book = { id: 'book', title: 'Letters', fileName: 'letters.pdf', pageCount: 1, importedAt: 1 }
  const letter = { title: 'The letter', text: 'Burn this.', pageStart: 1, pageEnd: 1 }
  await saveBook(book, [letter])
  const [{ id } = { id: '' }] = await listBookArticles('book')
  // Two taps before the first one was answered share it once.
  for (const share of [await shareHandout(id), await shareHandout(id)])
    expect((await editCampaign(share)).table.handouts).toMatchObject([{ id, title: 'The letter', text: 'Burn this.' }])
  // The handout stays in the campaign when its book goes, but an article that is gone can't be
  // shared again.
  await removeBook('book')
  await expect(shareHandout(id)).rejects.toThrow('That entry is gone.')
  // Added anew, it is the same letter.
  await saveBook(book, [letter])
  // The new copy is shared under its own id, and the handout keeps the first one, since title and
  // text match.
  const [again] = await listBookArticles('book')
  const { table } = await editCampaign(await shareHandout(again?.id ?? ''))
  expect(table.handouts.map((shared) => shared.id)).toEqual([id])
  // Withdrawn by the first id, whose article left the library with the removed book.
  expect(await editCampaign(withdrawHandout(id))).toMatchObject({ table: { handouts: [] } })
})
