/*
 * Hands followMessages one state of a campaign after another and compares the notices that a fake
 * Notification class collects. Who is listening depends on the seat in local storage or, for a
 * guest, on the one set in the session. The follower keeps its last state between calls and tests,
 * so each test begins by clearing it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { purse } from '#model/testing/campaign.ts'
import type { ChatNote } from '#model/records/notes/chat-note.ts'
import { randomId } from '#contract/cryptography.ts'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'
import { setGuestSession } from '../state/guest-session.ts'
import { followMessages } from './message-notices.ts'
import { defaultSeat, resetSeat, setSeat } from './seat.ts'

const shown: string[] = []

/** A device whose window is hidden, and whose user wants notices. */
beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  localStorage.setItem('velto.notices.v1', 'on')
  vi.stubGlobal('document', { visibilityState: 'hidden' })
  vi.stubGlobal('navigator', {})
  vi.stubGlobal(
    'Notification',
    class {
      static permission = 'granted'
      constructor(title: string, { body }: { body: string }) {
        shown.push(`${title}: ${body}`)
      }
    },
  )
  followMessages(undefined)
})
afterEach(() => vi.unstubAllGlobals())

const from = {
  dm: { from: 'dm' },
  ana: { from: 'player', purseId: 'ana' },
  ben: { from: 'player', purseId: 'ben' },
} as const
/**
 * Each call draws a new id, so two notes with the same text still count as different messages.
 */
const note = (fields: Partial<ChatNote>): ChatNote => ({
  id: randomId(),
  at: 1,
  from: 'player',
  to: 'party',
  purseId: 'ana',
  text: 'Hello',
  ...fields,
})

const purses = [purse()]

/** What this device tells when these come in. */
async function noticesOf(...news: ChatNote[]): Promise<string[]> {
  // The first state is a beginning and tells of nothing, not even the old note. The third repeats
  // the second in new arrays, so a message that was told twice would show up in the result.
  const old = note({})
  followMessages({ purses, notes: [old] })
  followMessages({ purses, notes: [old, ...news] })
  followMessages({ purses: [...purses], notes: [old, ...news] })
  return told()
}

async function told(): Promise<string[]> {
  // Waits for a timer, so that promise work queued by then is done, and empties the list for the
  // next test.
  await new Promise((done) => setTimeout(done))
  return shown.splice(0)
}

const isPrivate = 'You have a new private message.'
const incoming = [
  note({ ...from.dm, purseId: '', text: 'To all' }),
  note({ ...from.dm, to: 'dm', purseId: 'ana' }),
  note({ ...from.dm, to: 'dm', purseId: 'ben' }),
  note({ ...from.ana, text: 'By Ana' }),
  note({ ...from.ben, text: `By Ben${'.'.repeat(200)}` }),
  note({ ...from.ben, to: 'player', recipientId: 'ana' }),
  note({ ...from.ana, to: 'player', recipientId: 'ben' }),
  note({ ...from.ben, to: 'dm' }),
]
/**
 * “By Ben” has 6 characters, and 134 dots fill it up to the 140 that a notice may show.
 */
const byBen = `Party: By Ben${'.'.repeat(134)}`

test('the DM hears of what players write to the party and to the DM', async () => {
  // No seat is stored here, which counts as the DM's. What the DM wrote is left out, and so are
  // the two messages between players.
  expect(await noticesOf(...incoming)).toEqual(['Party: By Ana', byBen, `New message: ${isPrivate}`])
})

test('a player hears of what others write to the party or to the player', async () => {
  localStorage.setItem('velto.seat.v1', JSON.stringify({ role: 'player', purseIds: ['ana'] }))
  // Ana's own messages are left out, as are the DM's to Ben and Ben's to the DM. The private ones
  // show no text, only that they came.
  const expected = ['Party: To all', `Dungeon master: ${isPrivate}`, byBen, `New message: ${isPrivate}`]
  expect(await noticesOf(...incoming)).toEqual(expected)
})

test('a guest is told as the player that the guest is, not as the owner of the device', async () => {
  setGuestSession(true)
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  // The two notes tell the seats apart: the owner's, unset and so the DM's, would hear of Ana's
  // message and not of the other.
  const told = await noticesOf(note(from.ana), note({ ...from.dm, text: 'To all' }))
  // The guest's state is undone before the check, so that a failure here doesn't carry it into the
  // next test.
  setGuestSession(false)
  resetSeat()
  expect(told).toEqual(['Party: To all'])
})

test('what another campaign or a backup begins with is no news', async () => {
  followMessages({ purses, notes: [note({})] })
  followMessages(undefined)
  followMessages({ purses, notes: [note({})] })
  // No purse has an id from the state before, so this counts as another campaign even without a
  // call in between that closes the first.
  followMessages({ purses: [purse({ id: 'restored' })], notes: [note({})] })
  expect(await told()).toEqual([])
})
