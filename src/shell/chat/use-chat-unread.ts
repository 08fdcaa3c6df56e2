import { useCallback, useEffect, useMemo, useSyncExternalStore } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import type { TalkHead } from '#model/records/journal/last-talk.ts'
import { type ChatNote, mergeMessages } from '#model/records/notes/chat-note.ts'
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
const endedTalkOf = ({ journal }: CampaignTable) => journal.lastTalk

interface ChatUnread<Note = ChatNote> {
  count: number
  unread: readonly Note[]
  markRead: (threadId: string, notes: readonly TalkHead[]) => void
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

/** The latest report in which this seat has yet to read messages. Once it is read, the one before it follows. */
export function useUnreadReport(): UnreadReport {
  const talk = useLedgerValue(endedTalkOf)
  const reports = useLedgerValue(({ journal }) => journal.reports)
  const seat = useSeat()
  const chat = useChatNotes()
  const { unread: everywhere, markRead } = useUnread(talk?.notes)
  const [report, unread] = useMemo(() => {
    const isIn = (id: string | undefined) => (note: TalkHead) => (note.reportId ?? talk?.reportId) === id
    const latest = reports?.findLast(({ id }) => everywhere.some(isIn(id)))
    return [latest, everywhere.filter(isIn(latest?.id))]
  }, [talk, reports, everywhere])
  return {
    report,
    isInChat: unread.every(({ id }) => chat?.some((note) => note.id === id)),
    markRead: useCallback(() => {
      for (const note of unread) markRead(noteThreadId(note, seat), [note])
    }, [unread, seat, markRead]),
  }
}

function useUnread<Note extends TalkHead>(notes: readonly Note[] | undefined): ChatUnread<Note> {
  const { joined, code, seatId } = useRoomState()
  const seat = useSeat()
  const talk = useLedgerValue(endedTalkOf)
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
    (threadId: string, read: readonly TalkHead[]) => {
      if (!isSeated) return
      const left = unreadNotes(talk?.notes ?? [], seat, parseReadMarks(readMarksText(key))).filter(
        (note) => noteThreadId(note, seat) === threadId && !read.some(({ id }) => id === note.id),
      )
      markThreadRead(key, threadId, read, left)
      if (isAnyUnread) void shareReading().catch(() => undefined)
    },
    [isSeated, key, isAnyUnread, talk, seat],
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
