/*
 * Checks the rules that decide which conversations a seat sees, whom a message goes to and which
 * character a player writes as. These are pure functions, so plain purses, seats and notes
 * suffice, without a room or a rendered panel.
 */
import { expect, test } from 'vitest'
import type { ChatNote } from '#model/records/notes/chat-note.ts'
import { purse } from '#model/testing/campaign.ts'
import { addressIn, hasPlayer, listConversations, pickWritingCharacter } from './conversations.ts'

/**
 * The fund and the wolf aren't played by anybody, so neither is offered as a partner. The purse
 * without arguments is Ana.
 */
const purses = [
  purse({ id: 'fund', name: 'Party fund', kind: 'party' }),
  purse(),
  purse({ id: 'ben', name: 'Ben' }),
  purse({ id: 'wolf', name: 'Wolf', control: 'npc' }),
]
const dm = { role: 'dm', purseIds: [] } as const
const ana = { role: 'player', purseIds: ['ana', 'fund'] } as const

test('the DM writes to every player’s character, a player to the DM and the others', () => {
  const names = (seat: typeof dm | typeof ana) => listConversations({ purses, notes: [] }, seat).map(({ name }) => name)
  expect(names(dm)).toEqual(['Party chat', 'Ana', 'Ben'])
  expect(names(ana)).toEqual(['Party chat', 'Dungeon master', 'Ben'])
})

test('a conversation whose other side has left stays, with what is written there', () => {
  // The DM's thread with the wolf, which no player controls: the note alone keeps that
  // conversation in the list, marked as over.
  const note: ChatNote = { id: 'n', at: 1, from: 'dm', to: 'dm', purseId: 'wolf', text: 'Sit.' }
  const former = [{ id: 'finn', name: 'Finn' }]
  const left = (written: string[]) =>
    listConversations({ purses, notes: [note] }, dm, written, former).filter(({ isOver }) => isOver)
  expect(left([])).toMatchObject([{ id: 'wolf', name: 'Wolf' }])
  // Ben is still played and already listed, so he isn't added again. Finn's name comes from the
  // former characters; `gone` is found nowhere and gets the general name.
  expect(left(['finn', 'gone', 'ben'])).toMatchObject([{ id: 'wolf' }, { name: 'Finn' }, { name: 'Former character' }])
  // Before the room has answered, what is open may have its other side still.
  expect(listConversations({ purses: [], notes: [] }, ana, ['ben'])).toContainEqual({
    id: 'ben',
    name: 'Somebody',
    isOver: false,
  })
})

test.each([
  ['party', 'dm', { to: 'party', purseId: '' }],
  ['ben', 'dm', { to: 'dm', purseId: 'ben' }],
  ['party', 'player', { to: 'party', purseId: 'ana' }],
  ['dm', 'player', { to: 'dm', purseId: 'ana' }],
  ['ben', 'player', { to: 'player', purseId: 'ana', recipientId: 'ben' }],
] as const)('what is written in %s by the %s has its address', (thread, role, address) =>
  expect(addressIn(thread, role, 'ana')).toEqual(address),
)

// The order of the purses decides, not that of the ids: Ben is named before Ana, but her purse
// comes first. An unknown id is taken only when no known one is played.
test.each([
  ['the first that is a player’s', ['wolf', 'ben', 'ana'], 'ana'],
  ['one that this device doesn’t know yet', ['fund', 'new'], 'new'],
  ['nobody', ['fund', 'wolf'], ''],
])('a player writes as %s', (_, purseIds, id) => expect(pickWritingCharacter(purseIds, purses)).toBe(id))

test('a character has a player while one sits there for it', () => {
  // The first seat has no character. Ana is missing among these two, but with no seats at all she
  // counts as played.
  const seats = [{}, { purseId: 'ben' }]
  expect([hasPlayer('ben', seats), hasPlayer('ana', seats), hasPlayer('ana', [])]).toEqual([true, false, true])
})
