/*
 * Plays through the life of chat messages that the room hasn't confirmed: kept in a window, copied
 * to the device, taken up by another window, moved to the next session and dropped. Windows are
 * separate loads of the outbox module over one shared `localStorage`, so what passes between them
 * passes through the stored copy. Besides the outboxes, the tests watch whether the page would ask
 * before closing, which stands for text that the device doesn't hold.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { valueKeys } from '#platform/device-values.ts'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'
import { keptDrafts } from '#storage/device/kept-drafts.ts'
import type * as outboxes from './chat-outbox.ts'
import type { ChatScope, OutboxEntry } from './chat-outbox.ts'

const scope: ChatScope = { accountId: 'ann', code: 'K7MQ2P', seatId: 'seat', sessionId: 'monday' }
/**
 * Without an account the copy lies among the seat's drafts, under a key without the session, so
 * `keyOf` below doesn't fit guests.
 */
const guest = { ...scope, accountId: '' }
/**
 * Written out here rather than taken from the module, so a change that would orphan copies already
 * on devices fails these tests. The order of the parts counts: a restore reads the account from
 * the first one.
 */
const keyOf = ({ accountId, code, seatId, sessionId }: ChatScope) =>
  `coinreckon.chat.outbox.v2.${encodeURIComponent(JSON.stringify([accountId, code, seatId, sessionId]))}`
const entry = (id: string, at = 1): OutboxEntry => ({
  command: { kind: 'message', id, to: 'party', purseId: 'ana', text: `Text of ${id}` },
  thread: 'party',
  at,
})

/**
 * Switched within a test, to let writing fail at a chosen moment and work again later.
 */
let isFull = false
class SmallStorage extends MemoryStorage {
  override setItem(key: string, value: string): void {
    if (isFull) throw new DOMException('Full', 'QuotaExceededError')
    super.setItem(key, value)
  }
}
let asksToStay = false

beforeEach(() => {
  isFull = false
  asksToStay = false
  vi.stubGlobal('localStorage', new SmallStorage())
  vi.stubGlobal('window', {
    // Every change of an outbox or a draft adds or removes the listener anew, so the flag shows
    // the state after the last change.
    addEventListener: () => (asksToStay = true),
    removeEventListener: () => (asksToStay = false),
  })
})

/** Another window of the device, or the same one after it was loaded anew. */
async function openWindow(): Promise<typeof outboxes> {
  // A fresh module has no states and no ids of its own, while the stubbed storage stays as it was.
  vi.resetModules()
  return import('./chat-outbox.ts')
}

const idsOf = (list: readonly OutboxEntry[]) => list.map(({ command }) => command.id)
const storedIds = (of: ChatScope) => idsOf(JSON.parse(localStorage.getItem(keyOf(of)) ?? '[]'))

test('what a guest wrote waits for whoever goes on in the seat, and is handed back where that ends', async () => {
  const before = await openWindow()
  before.saveOutbox(guest, [entry('a')])
  // An outbox is written only once its scope was loaded: until then the message is in memory
  // alone, and the page asks.
  expect([asksToStay, valueKeys('coinreckon')]).toEqual([true, []])
  before.loadStoredOutbox(guest)
  expect([asksToStay, keptDrafts('K7MQ2P/seat').map(({ fields }) => fields.is)]).toEqual([false, [{ a: 'Text of a' }]])

  const { chatScopeState, loadStoredOutbox, migrateChatScopes, saveOutbox } = await openWindow()
  const [unknown, next, other] = [
    { ...guest, sessionId: '' },
    { ...guest, sessionId: 'friday' },
    { ...guest, seatId: 'ben' },
  ]
  // The copy's key has no session, so a scope with an empty one finds what was written on
  // `monday`. The seat `ben` has a key of its own and finds nothing.
  for (const one of [unknown, other]) loadStoredOutbox(one)
  migrateChatScopes(next)
  expect([next, other].map((one) => idsOf(chatScopeState(one).outbox))).toEqual([['a'], []])
  // Both sessions share one key here, so migrating must not clear the previous copy: that would
  // delete the message just moved.
  expect(keptDrafts('K7MQ2P/seat')).toHaveLength(1)
  saveOutbox(next, [])
  expect(keptDrafts('K7MQ2P/seat')).toEqual([])
})

test('what somebody with an account wrote is there after a reload', async () => {
  const before = await openWindow()
  before.loadStoredOutbox(scope)
  before.saveOutbox(scope, [entry('a'), entry('b', 2)])
  before.changeOutboxEntry('b', { status: 'waiting', error: 'No connection.' })
  expect(asksToStay).toBe(false)
  // Only messages are copied to the device. A draft is lost with the page, so it makes the page
  // ask, and it is missing after the reload below.
  before.setChatDraft(scope, 'dm', 'Not sent')
  expect(asksToStay).toBe(true)

  const after = await openWindow()
  // Copies of other accounts are passed over and don't count as unreadable.
  expect(after.restoreAccountOutboxes('ben')).toBe(0)
  expect(after.chatScopeState(scope).outbox).toEqual([])
  after.restoreAccountOutboxes('ann')
  const error = 'Not confirmed. Retry to check delivery.'
  // A message without a status may have arrived before the reload, so it comes back as
  // unconfirmed. One that waited was never in doubt and keeps its status and error.
  expect(after.chatScopeState(scope)).toMatchObject({
    drafts: {},
    outbox: [
      { ...entry('a'), error },
      { ...entry('b', 2), status: 'waiting', error: 'No connection.' },
    ],
  })
})

test('two windows keep each other’s messages, until they have arrived', async () => {
  const [one, other] = [await openWindow(), await openWindow()]
  for (const window of [one, other]) window.loadStoredOutbox(scope)
  one.saveOutbox(scope, [entry('a')])
  other.saveOutbox(scope, [entry('b')])
  // A window replaces only ids that it has had itself: `b` is foreign to this one and is kept,
  // which gives `b`, `a`, `c`.
  one.saveOutbox(scope, [entry('a'), entry('c')])
  expect(storedIds(scope).toSorted()).toEqual(['a', 'b', 'c'])
  // Drops `a` alone. `b` stays although the filter would match it, since it isn't in this window's
  // outbox.
  one.dropFromOutboxes((id) => id !== 'c')
  expect(storedIds(scope).toSorted()).toEqual(['b', 'c'])
  other.dropFromOutboxes(() => true)
  expect(storedIds(scope)).toEqual(['c'])

  // A third one is in another room.
  const elsewhere = { ...scope, code: 'AAAA' }
  const third = await openWindow()
  third.restoreAccountOutboxes('ann')
  expect(third.listChatRecoveries('ann', elsewhere)).toEqual([{ scope, messages: ['Text of c'], drafts: [] }])
  one.dropFromOutboxes(() => true)
  // The third window still has `c` in memory. Told of the changed key, it keeps only what the copy
  // still lists, here nothing.
  third.followKeptOutbox(keyOf(scope), elsewhere)
  expect(third.listChatRecoveries('ann', elsewhere)).toEqual([])
})

test('from one session to the next, all that a seat wrote comes along, on the device too', async () => {
  const { chatScopeState, listChatRecoveries, loadStoredOutbox, migrateChatScopes, saveOutbox, setChatDraft } =
    await openWindow()
  const next = { ...scope, sessionId: 'friday' }
  const elsewhere = { ...scope, code: 'AAAA' }
  for (const one of [scope, elsewhere]) loadStoredOutbox(one)
  saveOutbox(scope, [entry('a', 2)])
  saveOutbox(elsewhere, [entry('x')])
  setChatDraft(scope, 'party', 'Old')
  setChatDraft(scope, 'dm', 'Only there')
  // Where both sessions have a draft for a conversation, the later session's text wins unless it
  // is empty. `dm` is written only in the old one and comes along.
  setChatDraft(next, 'party', 'New')
  // This scope was never loaded, so `b` is in memory only. Migrating takes over that the old scope
  // was kept, and so stores both messages.
  saveOutbox(next, [entry('b')])
  migrateChatScopes(next)
  expect(chatScopeState(next)).toMatchObject({ drafts: { party: 'New', dm: 'Only there' }, isKept: true })
  // Sorted by time: `b` was written at 1, `a` at 2, although `a` was saved first.
  expect([idsOf(chatScopeState(next).outbox), storedIds(next)]).toEqual([
    ['b', 'a'],
    ['b', 'a'],
  ])
  // With an account the session is part of the key, so the old copy has to be removed, or a later
  // restore would bring `a` back.
  expect(localStorage.getItem(keyOf(scope))).toBeNull()
  expect(listChatRecoveries('ann', next)).toEqual([{ scope: elsewhere, messages: ['Text of x'], drafts: [] }])
  expect(listChatRecoveries('')).toEqual([])
})

test.each([
  ['finds nothing of the other’s there', true],
  ['finds what was written in a seat that is gone', false],
])('whoever goes on as another guest in one window %s', async (_, hasOther) => {
  const { listChatRecoveries, saveOutbox } = await openWindow()
  const [bea, cal] = [
    { ...scope, accountId: '', seatId: 'bea' },
    { ...scope, accountId: '', seatId: 'cal' },
  ]
  const last = { code: scope.code, seatId: 'bea', token: 't', character: 'Hemi' }
  // A last seat kept for this room means that its player still uses the device, so messages from
  // that seat are left to that player's own chat. Without it nobody would come back for them, and
  // they are listed.
  if (hasOther) localStorage.setItem(`coinreckon.player.last-seat.v1.${scope.code}.bea`, JSON.stringify(last))
  saveOutbox(bea, [entry('secret')])
  expect(listChatRecoveries('', cal)).toHaveLength(hasOther ? 0 : 1)
})

test.each([
  ['no list', '{}'],
  ['no JSON', '[{'],
  [
    'one message without a text',
    JSON.stringify([entry('a'), { ...entry('b'), command: { kind: 'message', id: 'b' } }]),
  ],
])('a copy that can’t be read (%s) stays as it is, and what follows stays in the window', async (_, text) => {
  localStorage.setItem(keyOf(scope), text)
  const { chatScopeState, loadStoredOutbox, restoreAccountOutboxes, saveOutbox } = await openWindow()
  // One entry without a text spoils the whole list: nothing of it is taken up, and the copy counts
  // once.
  expect(restoreAccountOutboxes('ann')).toBe(1)
  expect(() => loadStoredOutbox(scope)).toThrow('This saved message copy could not be read.')
  // Loading threw before the scope was marked as kept, so this save doesn't touch the stored text,
  // and the page asks instead.
  saveOutbox(scope, [entry('c')])
  expect([idsOf(chatScopeState(scope).outbox), localStorage.getItem(keyOf(scope)), asksToStay]).toEqual([
    ['c'],
    text,
    true,
  ])
})

test('a full device is told of, and the page asks before it closes over the message', async () => {
  const { chatScopeState, loadStoredOutbox, saveOutbox } = await openWindow()
  loadStoredOutbox(scope)
  isFull = true
  saveOutbox(scope, [entry('a')])
  expect([chatScopeState(scope).warning, asksToStay]).toEqual([expect.stringContaining('Could not save'), true])
  isFull = false
  // Each save writes the whole outbox, so `a`, which failed before, is stored along with `b` and
  // the warning goes.
  saveOutbox(scope, [entry('a'), entry('b')])
  expect([chatScopeState(scope).warning, asksToStay, storedIds(scope)]).toEqual(['', false, ['a', 'b']])
})
