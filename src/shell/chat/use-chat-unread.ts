import { useCallback, useMemo, useSyncExternalStore } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ChatNote } from '#model/records/notes/chat-note.ts'
import {
  chatReadEvent,
  markThreadRead,
  parseReadMarks,
  readMarksKey,
  readMarksText,
  unreadNotes,
} from './read-marks.ts'

const notesOf = ({ notes }: CampaignTable) => notes

export interface ChatUnread {
  count: number
  unread: readonly ChatNote[]
  markRead: (threadId: string, notes: readonly ChatNote[]) => void
}

/** The room's messages that this seat hasn't read. */
export function useChatUnread(): ChatUnread {
  const { joined, code, seatId } = useRoomState()
  const seat = useSeat()
  const notes = useLedgerValue(notesOf)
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
