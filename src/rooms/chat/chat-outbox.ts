import { isRecord } from '#model/base/is-record.ts'
import { must } from '#model/base/refusal.ts'
import type { Command } from '#model/engine/vocabulary.ts'
import { keepValue, type KeptKey, ownersKey, parseValue, readValue, valueKeys } from '#platform/device-values.ts'
import { createListeners } from '#platform/listeners.ts'
import { draftKey, forgetDrafts } from '#storage/device/kept-drafts.ts'
import { forgetDone } from '#storage/device/room/done-at.ts'
import { allLastSeats } from '#storage/device/room/last-seats.ts'
import { windowUser } from '#storage/device/whose.ts'

/*
 * What is being written in the party's chat, and what the room doesn't have yet. It stays while other screens are open,
 * and on the device, since phones end a page in the background without a question.
 */

/** Where somebody writes. Account and session are empty where there are none. */
export interface ChatScope {
  readonly accountId: string
  readonly code: string
  readonly seatId: string
  readonly sessionId: string
}

export type MessageCommand = Extract<Command, { kind: 'message' }>

/** A message until the room has it. */
export interface OutboxEntry {
  readonly command: MessageCommand
  /** The conversation that it was written in. */
  readonly thread: string
  readonly at: number
  /**
   * `waiting`: it had no connection, or play has paused, and it goes out by itself as soon as it can. `refused`: the room
   * doesn't take it.
   * Without a status, nobody knows whether it has arrived.
   */
  readonly status?: 'sending' | 'waiting' | 'refused' | undefined
  /** What went wrong last. */
  readonly error?: string | undefined
}

interface ChatScopeState {
  readonly scope: ChatScope
  /** Guests are one account to the scope, and several people at one device. */
  readonly user: string
  /** By conversation. */
  readonly drafts: Readonly<Record<string, string>>
  /** As they were written. */
  readonly outbox: readonly OutboxEntry[]
  /** Whether the device keeps the outbox. */
  readonly isKept: boolean
  /** Why it doesn't, though it should. */
  readonly warning: string
}

const prefix = 'coinreckon.chat.outbox.v2.'
const unconfirmed = 'Not confirmed. Retry to check delivery.'
const notStored =
  'Could not save message recovery on this device. It stays in this tab; export before closing or reloading.'

const { subscribe, notify } = createListeners()
const states = new Map<string, ChatScopeState>()
/** All messages that this window ever had in an outbox: of what else is kept, other windows know better. */
const ownIds = new Set<string>()

export const subscribeChatOutbox = subscribe

const keyOf = ({ accountId, code, seatId, sessionId }: ChatScope) =>
  JSON.stringify([accountId, code, seatId, sessionId])

export function chatScopeState(scope: ChatScope): ChatScopeState {
  const key = keyOf(scope)
  const state = states.get(key) ?? { scope, user: windowUser(), drafts: {}, outbox: [], isKept: false, warning: '' }
  states.set(key, state)
  return state
}

function change(scope: ChatScope, changes: Partial<ChatScopeState>): void {
  states.set(keyOf(scope), { ...chatScopeState(scope), ...changes })
  announce()
}

function announce(): void {
  const isInDanger = Array.from(states.values()).some(
    (state) => hasDraft(state) || (state.outbox.length > 0 && (!state.isKept || state.warning !== '')),
  )
  if (isInDanger) globalThis.window?.addEventListener('beforeunload', askToStay)
  else globalThis.window?.removeEventListener('beforeunload', askToStay)
  notify()
}

const askToStay = (event: BeforeUnloadEvent) => event.preventDefault()

/** The drafts of a DM who tries to be a player lead nowhere. */
const draftsOf = ({ scope, drafts }: ChatScopeState) =>
  scope.seatId === '' ? [] : Object.values(drafts).filter((text) => text !== '')
const hasDraft = (state: ChatScopeState) => draftsOf(state).length > 0

export function setChatDraft(scope: ChatScope, thread: string, text: string): void {
  change(scope, { drafts: { ...chatScopeState(scope).drafts, [thread]: text } })
}

/** Puts a text back to where messages are written, below what stands there. */
export function addToDraft(scope: ChatScope, thread: string, text: string): void {
  const draft = chatScopeState(scope).drafts[thread]
  setChatDraft(scope, thread, draft ? `${draft}\n${text}` : text)
}

export function saveOutbox(scope: ChatScope, outbox: readonly OutboxEntry[]): void {
  for (const { command } of outbox) ownIds.add(command.id)
  const isStored = !chatScopeState(scope).isKept || writeCopy(scope, outbox)
  change(scope, { outbox, warning: isStored ? '' : notStored })
}

/** Notes how a message fares, wherever it stands by now. */
export function changeOutboxEntry(id: string, changes: Partial<OutboxEntry>): void {
  for (const { scope, outbox } of Array.from(states.values()))
    if (outbox.some(({ command }) => command.id === id))
      saveOutbox(
        scope,
        outbox.map((entry) => (entry.command.id === id ? { ...entry, ...changes } : entry)),
      )
}

/** Forgets messages: they have arrived, or nobody wants them any more. */
export function dropFromOutboxes(isGone: (id: string) => boolean): void {
  for (const { scope, outbox } of Array.from(states.values())) {
    const rest = outbox.filter(({ command }) => !isGone(command.id))
    if (rest.length === outbox.length) continue
    forgetDone(outbox.flatMap(({ command }) => (isGone(command.id) ? command.id : [])))
    saveOutbox(scope, rest)
  }
}

/** What a seat's connection has kept from the room, as it was written. */
export function waitingMessages({ code, seatId }: Pick<ChatScope, 'code' | 'seatId'>): OutboxEntry[] {
  return Array.from(states.values())
    .filter(({ scope }) => scope.code === code && scope.seatId === seatId)
    .flatMap(({ outbox }) => outbox.filter(({ status }) => status === 'waiting'))
}

/** The room's own word for what it has of a seat: the end of a session takes messages out of the campaign. */
let acknowledged: ReadonlySet<string> = new Set()

export function acknowledgeMessages(ids: readonly string[]): void {
  acknowledged = new Set(ids)
}

/** Forgets what has arrived, whatever became of the answer. `notes` are the campaign's messages as they are shown. */
export function confirmDelivered(notes: readonly { id: string }[]): void {
  if (Array.from(states.values()).every(({ outbox }) => outbox.length === 0)) return
  const shown = new Set(notes.map(({ id }) => id))
  dropFromOutboxes((id) => shown.has(id) || acknowledged.has(id))
}

/*
 * The copy on the device
 */

/** A guest's messages are part of what was written with the seat: nobody else finds them on the device. */
function copyKey(scope: ChatScope): KeptKey {
  const { accountId, code, seatId } = scope
  return accountId ? ownersKey`${prefix}${encodeURIComponent(keyOf(scope))}` : draftKey(`${code}/${seatId}`, 'outbox')
}

/** The same message as a field of a draft, which is handed back where the seat ends. */
const asDraft = (entry: OutboxEntry) => ({ ...entry, name: entry.command.id, is: entry.command.text, isNew: true })

function writeCopy(scope: ChatScope, outbox: readonly OutboxEntry[]): boolean {
  try {
    const key = copyKey(scope)
    const others = readCopy(key).filter(({ command }) => !ownIds.has(command.id))
    const all = [...others, ...outbox]
    return keepValue(key, JSON.stringify(scope.accountId ? all : all.map(asDraft)))
  } catch {
    // What can't be read may still be mended by somebody: it is left as it is.
    return false
  }
}

function readCopy(key: KeptKey): OutboxEntry[] {
  const text = readValue(key)
  return text === null ? [] : parseStoredOutbox(parseValue(text))
}

/** The messages of a kept list. Whether the room has them by now, the list can't tell; what waited goes on waiting. */
function parseStoredOutbox(value: unknown): OutboxEntry[] {
  must(Array.isArray(value) && value.every(isEntry), 'This saved message copy could not be read.')
  return value.map(({ command, thread, at, status, error }) =>
    status === 'waiting' ? { command, thread, at, status, error } : { command, thread, at, error: unconfirmed },
  )
}

function isEntry(value: unknown): value is OutboxEntry {
  const { command, thread, at, error = '' } = isRecord(value) ? value : {}
  return (
    isRecord(command) &&
    command['kind'] === 'message' &&
    typeof command['id'] === 'string' &&
    typeof command['text'] === 'string' &&
    typeof thread === 'string' &&
    typeof error === 'string' &&
    Number.isFinite(at)
  )
}

/** Takes up what the device keeps of an outbox, and keeps it there from now on. */
export function loadStoredOutbox(scope: ChatScope): void {
  const stored = readCopy(copyKey(scope)).filter(({ command }) => !ownIds.has(command.id))
  const { outbox, isKept } = chatScopeState(scope)
  if (isKept && stored.length === 0) return
  change(scope, { isKept: true })
  if (outbox.length + stored.length > 0) saveOutbox(scope, inOrder([...outbox, ...stored]))
}

const inOrder = (outbox: readonly OutboxEntry[]) => outbox.toSorted((a, b) => a.at - b.at)

/** Copies that can't be read. They are left as they are, and told of once. */
const unreadable = new Set<string>()

/** Takes up all that the device keeps for an account, and gives how many more copies can't be read. */
export function restoreAccountOutboxes(accountId: string): number {
  const before = unreadable.size
  for (const key of accountId ? valueKeys(prefix) : []) {
    try {
      const parts: unknown = JSON.parse(decodeURIComponent(key.slice(prefix.length)))
      if (!Array.isArray(parts) || parts.length !== 4 || !parts.every((part) => typeof part === 'string')) continue
      const [owner = '', code = '', seatId = '', sessionId = ''] = parts
      if (owner === accountId) loadStoredOutbox({ accountId, code, seatId, sessionId })
    } catch {
      unreadable.add(key)
    }
  }
  return unreadable.size - before
}

/** Another window changed a copy: what it has sent in a room that this one isn't in needs no recovery here. */
export function followKeptOutbox(key: string | null, current: ChatScope): void {
  for (const { scope, outbox } of Array.from(states.values())) {
    if (outbox.length === 0 || copyKey(scope) !== key || isSameSeat(scope, current)) continue
    const kept = new Set(readCopy(copyKey(scope)).map(({ command }) => command.id))
    change(scope, { outbox: outbox.filter(({ command }) => kept.has(command.id)) })
  }
}

/*
 * From one session to the next
 */

const isSameSeat = (a: ChatScope, b: ChatScope) =>
  a.accountId === b.accountId && a.code === b.code && a.seatId === b.seatId

/** Brings along what a seat wrote in other sessions: its sender goes on where it stands. */
export function migrateChatScopes(next: ChatScope): void {
  for (const { scope } of Array.from(states.values()))
    if (isSameSeat(scope, next) && scope.sessionId !== next.sessionId) migrateChatScope(scope, next)
}

function migrateChatScope(previous: ChatScope, next: ChatScope): void {
  const [before, after] = [chatScopeState(previous), chatScopeState(next)]
  const written = Object.entries(after.drafts).filter(([, text]) => text !== '')
  const known = new Set(after.outbox.map(({ command }) => command.id))
  const added = before.outbox.filter(({ command }) => !known.has(command.id))
  states.delete(keyOf(previous))
  change(next, {
    drafts: { ...before.drafts, ...Object.fromEntries(written) },
    isKept: before.isKept || after.isKept,
  })
  if (added.length > 0) saveOutbox(next, inOrder([...after.outbox, ...added]))
  // Left there, it would come back with every page, long after the messages have arrived.
  const isElsewhere = copyKey(previous) !== copyKey(next)
  if (before.isKept && isElsewhere && chatScopeState(next).warning === '') keepValue(copyKey(previous), null)
}

/*
 * What is left of other rooms
 */

export interface ChatRecovery {
  scope: ChatScope
  messages: string[]
  drafts: string[]
}

export function listChatRecoveries(accountId: string, current?: ChatScope): ChatRecovery[] {
  // Two players of one phone: what the other one wrote waits in that one's own chat.
  const others = accountId ? [] : allLastSeats().filter(({ code }) => code === current?.code)
  return Array.from(states.values())
    .filter(({ user }) => accountId || user === windowUser())
    .filter(({ scope }) => others.every(({ seatId }) => seatId !== scope.seatId))
    .filter(({ scope }) => scope.accountId === accountId && !(current && keyOf(current) === keyOf(scope)))
    .map((state) => {
      const messages = state.outbox.map(({ command }) => command.text)
      return { scope: state.scope, messages, drafts: draftsOf(state) }
    })
    .filter(({ messages, drafts }) => messages.length + drafts.length > 0)
}

export function buildChatRecoveryFile(scope: ChatScope) {
  const { drafts, outbox } = chatScopeState(scope)
  const { code, seatId, sessionId } = scope
  const commands = outbox.map(({ command }) => command)
  return { version: 1, code, seatId, sessionId, drafts, commands, exportedAt: Date.now() }
}

export function discardChatScope(scope: ChatScope): void {
  must(keepValue(copyKey(scope), null), 'Could not remove this device’s recovery copy. It is still available.')
  forgetDrafts(`${scope.code}/${scope.seatId}/message/`)
  states.delete(keyOf(scope))
  announce()
}

/** Messages from before outboxes belonged to an account. Nothing sends them by itself. */
export function readLegacyOutbox({ accountId, code, seatId }: ChatScope): OutboxEntry[] {
  return accountId ? readCopy(ownersKey`coinreckon.chat.outbox.${code}.${seatId}`) : []
}
