import { useCallback, useMemo, useSyncExternalStore } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { type ChatNote, mergeMessages } from '#model/records/notes/chat-note.ts'
import { endedTalk, subscribeEndedTalk } from './ended-talk.ts'
import {
  chatReadEvent,
  markThreadRead,
  parseReadMarks,
  readMarksKey,
  readMarksText,
  unreadNotes,
} from './read-marks.ts'

const notesOf = ({ notes }: CampaignTable) => notes

interface ChatUnread {
  count: number
  unread: readonly ChatNote[]
  markRead: (threadId: string, notes: readonly ChatNote[]) => void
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
  const { joined, code, seatId } = useRoomState()
  const seat = useSeat()
  const notes = useChatNotes()
  const key = readMarksKey(code, seatId)
  const stored = useSyncExternalStore(subscribeMarks, () => readMarksText(key))
  // A DM who tries to be a player has no seat of that player, and has read nothing there.
  const isSeated = joined && seatId !== ''
  const unread = useMemo(
    () => (isSeated && notes ? unreadNotes(notes, seat, parseReadMarks(stored)) : []),
    [isSeated, notes, seat, stored],
  )
  const markRead = useCallback(
    (threadId: string, read: readonly ChatNote[]) => isSeated && markThreadRead(key, threadId, read),
    [isSeated, key],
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
