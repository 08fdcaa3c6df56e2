import { useCallback, useEffect, useMemo, useSyncExternalStore } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { type ChatNote, mergeMessages, type NoteHead } from '#model/records/notes/chat-note.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { noteThreadId } from '#model/rules/journal/note-threads.ts'
import { createSharedPoller } from '#platform/poller.ts'
import { loadMapNews } from '#rooms/resume-room.ts'
import { getRoomState } from '#rooms/room-state-store.ts'
import { endedTalk, subscribeEndedTalk } from './ended-talk.ts'
import {
  addReadMarks,
  chatReadEvent,
  markThreadRead,
  parseReadMarks,
  readMarksKey,
  readMarksText,
  unreadNotes,
} from './read-marks.ts'

/** So soon, what is read on one device is read on the others of its seat that can be seen. */
const sharingPause = 10_000

let sharing: Promise<void> | undefined

/** Tells the seat's other devices what was read here, and hears what was read there. */
function shareReading(): Promise<void> {
  sharing ??= loadMapNews()
    .finally(() => (sharing = undefined))
    .then(async ({ shareReadMarks }) => {
      const { code, seatId } = getRoomState()
      const key = readMarksKey(code, seatId)
      addReadMarks(key, await shareReadMarks(parseReadMarks(readMarksText(key))))
    })
  return sharing
}

const otherDevices = createSharedPoller(shareReading)

const notesOf = ({ notes }: CampaignTable) => notes

interface ChatUnread<Note = ChatNote> {
  count: number
  unread: readonly Note[]
  markRead: (threadId: string, notes: readonly NoteHead[]) => void
}

/** What the chat shows: the campaign's messages, after what this seat hadn't read when the last session ended. */
export function useChatNotes(): readonly ChatNote[] | undefined {
  const room = useRoomState()
  const notes = useLedgerValue(notesOf)
  const ended = useSyncExternalStore(subscribeEndedTalk, () => endedTalk(room))
  const isSeated = room.joined && room.seatId !== ''
  return useMemo(
    () => (isSeated && notes && ended.length > 0 ? mergeMessages(notes, ended) : notes),
    [isSeated, notes, ended],
  )
}

/** The room's messages that this seat hasn't read. */
export function useChatUnread(): ChatUnread {
  return useUnread(useChatNotes())
}

interface UnreadReport {
  report: CampaignReport | undefined
  /** The chat has them, too: it does in the window that was open when the session ended. */
  isInChat: boolean
  markRead: () => void
}

/** The report of the last session, if this seat has yet to read messages there. */
export function useUnreadReport(): UnreadReport {
  const talk = useLedgerValue(({ journal }) => journal.lastTalk)
  const report = useLedgerValue(({ journal }) => talk && findById(journal.reports ?? [], talk.reportId))
  const seat = useSeat()
  const chat = useChatNotes()
  const { unread, markRead } = useUnread(talk?.notes)
  return {
    report: unread.length > 0 ? report : undefined,
    isInChat: unread.every(({ id }) => chat?.some((note) => note.id === id)),
    markRead: useCallback(() => {
      for (const note of unread) markRead(noteThreadId(note, seat), [note])
    }, [unread, seat, markRead]),
  }
}

function useUnread<Note extends NoteHead>(notes: readonly Note[] | undefined): ChatUnread<Note> {
  const { joined, code, seatId } = useRoomState()
  const seat = useSeat()
  const key = readMarksKey(code, seatId)
  const stored = useSyncExternalStore(subscribeMarks, () => readMarksText(key))
  // A DM who tries to be a player has no seat of that player, and has read nothing there.
  const isSeated = joined && seatId !== ''
  const unread = useMemo(
    () => (isSeated && notes ? unreadNotes(notes, seat, parseReadMarks(stored)) : []),
    [isSeated, notes, seat, stored],
  )
  const isAnyUnread = unread.length > 0
  useEffect(() => {
    if (!isAnyUnread) return undefined
    return otherDevices.subscribe(key, { intervalMs: sharingPause, onResult() {}, onError() {} })
  }, [isAnyUnread, key])
  const markRead = useCallback(
    (threadId: string, read: readonly NoteHead[]) => {
      if (!isSeated) return
      markThreadRead(key, threadId, read)
      if (isAnyUnread) void shareReading().catch(() => undefined)
    },
    [isSeated, key, isAnyUnread],
  )
  return { count: unread.length, unread, markRead }
}

function subscribeMarks(listener: () => void): () => void {
  window.addEventListener(chatReadEvent, listener)
  window.addEventListener('storage', listener)
  return () => {
    window.removeEventListener(chatReadEvent, listener)
    window.removeEventListener('storage', listener)
  }
}
