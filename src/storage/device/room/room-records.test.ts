/*
 * Small checks that the room code relies on are tried with one good value and several near misses:
 * picture names and data, entries of an answer, and the comparisons of states and commands.
 */
import { expect, test } from 'vitest'
import { getDefaultRoomState, sameRoomState } from '../../state/room-state.ts'
import { isMemberEntry, isPlainRecord, isSeatEntry } from './answer-checks.ts'
import { isRoomImageData, isRoomImageRef, roomImageRefs } from '#contract/rooms/room-images.ts'
import { sameRoomCommand } from './same-room-command.ts'

test('only a whole fingerprint names a picture, and only pictures are shown', () => {
  // Thirty-two pairs make 64 hex digits. Replacing the first pair by a single digit leaves 63,
  // which is refused, as is the upper-case form.
  const ref = `/art/room-image-${'0f'.repeat(32)}.webp`
  expect([ref, ref.toUpperCase(), ref.replace('0f', '0'), '/art/town.webp', 7].map(isRoomImageRef)).toEqual([
    true,
    false,
    false,
    false,
    false,
  ])
  const data = ['data:image/png;base64,AA==', 'data:image/svg+xml;base64,AA==', 'data:image/png;base64,', ref]
  expect(data.map(isRoomImageData)).toEqual([true, false, false, false])
  // The same picture on two maps is listed once, and one without a fingerprint is left out.
  const maps = [ref, '/art/town.webp', ref].map((image) => ({ image }))
  expect(roomImageRefs({ journal: { world: { maps } } })).toEqual([ref])
})

test('an answer is checked before anything relies on it', () => {
  // An unknown extra field and an empty name are accepted; an empty id, a fractional count or an
  // unknown role is not.
  const seat = { id: 's', name: '', role: 'player', pending: 0, allowParty: false, more: 1 }
  const seats = [seat, { ...seat, id: '' }, { ...seat, pending: 0.5 }, { ...seat, role: 'owner' }, null]
  expect(seats.map(isSeatEntry)).toEqual([true, false, false, false, false])
  // `invitation` may be absent, but not null.
  const member = { id: 'm', name: 'Ana', status: 'left' }
  expect([member, { ...member, invitation: null }, []].map(isMemberEntry)).toEqual([true, false, false])
  expect([{}, [], null, new Response()].map(isPlainRecord)).toEqual([true, false, false, false])
})

test('a state that tells nothing new is the same', () => {
  const state = getDefaultRoomState()
  const { encounterActive = false } = state
  expect(sameRoomState(state, { ...state, seats: [] })).toBe(true)
  expect(sameRoomState(state, { ...state, pending: 1 })).toBe(false)
  // A missing `encounterActive` differs from false, so learning that no encounter is active counts
  // as news.
  expect(sameRoomState({ ...state, encounterActive }, state)).toBe(false)
})

test('commands are compared by what they ask for', () => {
  const message = { id: 'c', kind: 'message', to: 'party', purseId: '', text: 'Hello' } as const
  // Spaces around the text make no difference. The next line shows that a shared id isn't enough
  // when the text differs.
  expect(sameRoomCommand(message, { ...message, text: ' Hello ' })).toBe(true)
  expect(sameRoomCommand(message, { ...message, text: 'Bye' })).toBe(false)
})
