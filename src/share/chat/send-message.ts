import { toast } from '#platform/toasts.ts'
import { viewOnlyText } from '#contract/rooms/room-answers.ts'
import { getSnapshot, showNewest, subscribeSnapshot } from '#ledger/snapshot.ts'
import { Refusal } from '#model/base/refusal.ts'
import { getOnlineStatus } from '#platform/online-status.ts'
import {
  changeOutboxEntry,
  type ChatScope,
  confirmDelivered,
  type MessageCommand,
  type OutboxEntry,
  waitingMessages,
} from '#rooms/chat/chat-outbox.ts'
import { loadRoomClient } from '#rooms/resume-room.ts'
import { getRoomState } from '#rooms/room-state-store.ts'
import { isPaused } from '#rooms/status/room-status.ts'
import { isReadingAlong } from '#storage/device/message-notices.ts'
import { noteDone } from '#storage/device/room/done-at.ts'
import { readRoomSeat } from '#storage/device/room/room-seat.ts'

/*
 * The way of a message to the room. It goes on while the user looks at other screens, and takes as many attempts as it
 * needs: the room knows a message by its id and takes it once.
 */

type ChatSeat = Pick<ChatScope, 'code' | 'seatId'>

/** Attempts that are under way, by message. */
const attempts = new Map<string, Promise<boolean>>()
/** The one that was begun last: messages arrive in the order in which they were written. */
let last: Promise<unknown> = Promise.resolve()

/** Sends a message, or sends it again. */
export function sendOutboxEntry(seat: ChatSeat, entry: OutboxEntry): Promise<boolean> {
  noteDone(entry.command.id)
  changeOutboxEntry(entry.command.id, { status: 'sending' })
  return attempt(seat, entry)
}

/** Gives whether the room could be reached. */
function attempt(seat: ChatSeat, { command }: OutboxEntry): Promise<boolean> {
  const known = attempts.get(command.id)
  if (known) return known
  const running = last.then(() => deliver(seat, command)).finally(() => attempts.delete(command.id))
  last = running
  attempts.set(command.id, running)
  return running
}

async function deliver(seat: ChatSeat, command: MessageCommand): Promise<boolean> {
  try {
    const room = await loadRoomClient()
    await room.sendCommandNow(command, seat)
    // From here on it stands among the campaign's messages, and in no outbox any more.
    await showNewest()
    confirmShown()
    return true
  } catch (error) {
    const isRefused = error instanceof Refusal
    if (isRefused && error.message === viewOnlyText) {
      changeOutboxEntry(command.id, { status: 'waiting', error: betweenSessions })
      resendLater()
    } else if (isRefused) {
      changeOutboxEntry(command.id, { status: 'refused', error: error.message })
      if (!isReadingAlong()) toast.error(`Your message was not sent. ${error.message}`)
    } else {
      changeOutboxEntry(command.id, { status: 'waiting', error: noConnection })
      resendLater()
    }
    return isRefused
  }
}

const noConnection = 'No connection. It is sent again by itself.'
const betweenSessions = 'The session has ended. It is sent by itself when the DM resumes play.'

const shortestPause = 5000
const longestPause = 30_000
let nextRound: ReturnType<typeof setTimeout> | undefined

function resendLater(pause = shortestPause, delay = pause): void {
  nextRound ??= setTimeout(() => void resend(pause), delay)
}

/** Goes on with what waited when the page was left. */
export function resumeSending(): void {
  const seat = readRoomSeat()
  if (seat && waitingMessages(seat).length > 0) resendLater(shortestPause, 0)
}

/** Sends again what had no connection or came between sessions, in the order in which it was written. */
async function resend(pause: number): Promise<void> {
  const seat = readRoomSeat()
  const waiting = seat ? waitingMessages(seat) : []
  const isAway = isPaused(getRoomState()) || !getOnlineStatus() || document.visibilityState === 'hidden'
  if (seat && !isAway) for (const entry of waiting) if (!(await attempt(seat, entry))) break
  nextRound = undefined
  if (waiting.length > 0) resendLater(isAway ? shortestPause : Math.min(longestPause, pause * 2))
}

subscribeSnapshot(confirmShown)

/** Clears away what the campaign shows by now. */
export function confirmShown(): void {
  const { table } = getSnapshot()
  if (table) confirmDelivered(table.notes)
}
