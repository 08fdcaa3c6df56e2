import { cutText } from '#model/base/text.ts'
import type { ChatNote } from '#model/records/notes/chat-note.ts'
import { isGuestSession } from '../state/guest-session.ts'
import { showNotice } from './notices.ts'
import { readNoticeSeat, readStoredSeat, type Seat } from './seat.ts'

/** The messages that are no news; undefined until a campaign has been read. */
let seen: Set<string> | undefined

/** From now on these are no news: what a campaign held when it was opened, or what a backup brought back. */
export function markMessagesSeen(ids: Iterable<string>): void {
  seen = new Set([...(seen ?? []), ...ids])
}

/**
 * Follows the messages of the open campaign and tells of new ones. Without messages, another campaign is being opened:
 * those it begins with are no news, or every switch would tell of years of them.
 */
export function followMessages(notes: readonly ChatNote[] | undefined): void {
  if (!notes || !seen) {
    seen = notes && new Set(notes.map(({ id }) => id))
    return
  }
  const news = notes.filter(({ id }) => !seen?.has(id))
  if (news.length === 0) return
  markMessagesSeen(news.map(({ id }) => id))
  // A guest's seat is kept nowhere: what the device keeps is its owner's.
  const seat = isGuestSession() ? readStoredSeat() : readNoticeSeat()
  for (const note of news) if (concerns(note, seat)) showNotice(...noticeOf(note))
}

function noticeOf({ id, to, from, text }: ChatNote): [title: string, body: string, tag: string] {
  const tag = `note-${id}`
  if (to === 'party') return ['Party', cutText(text.trim(), 140), tag]
  return [from === 'dm' ? 'Dungeon master' : 'New message', 'You have a new private message.', tag]
}

/** Whether somebody else wrote it, and to this seat. */
function concerns({ to, from, purseId, recipientId = '' }: ChatNote, seat: Pick<Seat, 'role' | 'purseIds'>): boolean {
  const isOwnThread = seat.purseIds.includes(purseId)
  if (to === 'player') return seat.role === 'player' && seat.purseIds.includes(recipientId) && !isOwnThread
  if (seat.role === 'dm') return from === 'player'
  return from === 'dm' ? to === 'party' || isOwnThread : to === 'party' && !isOwnThread
}
