import { cutText } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ChatNote } from '#model/records/notes/chat-note.ts'
import { showNotice } from '#platform/notices.ts'
import { isGuestSession } from '../state/guest-session.ts'
import { readNoticeSeat, readStoredSeat } from './seat.ts'
import type { Rights } from '#model/records/actor.ts'

type Followed = Pick<CampaignTable, 'purses' | 'notes'>

/** What the open campaign last held, and which messages are no news any more. */
let last: { table: Followed; seen: Set<string> } | undefined

/** What somebody reads as it arrives, since its conversation is open before them. */
let isRead: ((note: ChatNote) => boolean) | undefined

/** Tells of no message that is read anyway, until the given way back is taken. */
export function readAlong(isReadNow: (note: ChatNote) => boolean): () => void {
  isRead = isReadNow
  return () => {
    if (isRead === isReadNow) isRead = undefined
  }
}

/** Whether a conversation is open before the user. */
export function isReadingAlong(): boolean {
  return isRead !== undefined
}

/**
 * Follows the open campaign and tells of new messages. What a campaign begins with is no news: else every switch, and
 * every backup that is brought back, would tell of years of messages.
 */
export function followMessages(table: Followed | undefined): void {
  if (!table || !last || !isSameCampaign(last.table, table)) {
    last = table && { table, seen: new Set(table.notes.map(({ id }) => id)) }
    return
  }
  const { seen } = last
  const news = last.table.notes === table.notes ? [] : table.notes.filter(({ id }) => !seen.has(id))
  last = { table, seen }
  if (news.length === 0) return
  // A guest's seat is kept nowhere: what the device keeps is its owner's.
  const seat = isGuestSession() ? readStoredSeat() : readNoticeSeat()
  for (const note of news) {
    seen.add(note.id)
    if (concerns(note, seat) && !isRead?.(note)) showNotice(...noticeOf(note))
  }
}

/**
 * A backup of another campaign leaves none of the purses that were there. Nor is a room's campaign the same as the empty one
 * that stands in its place until it has come.
 */
export function isSameCampaign(before: Pick<CampaignTable, 'purses'>, after: Pick<CampaignTable, 'purses'>): boolean {
  return before.purses.some(({ id }) => after.purses.some((purse) => purse.id === id))
}

function noticeOf({ id, to, from, text }: ChatNote): [title: string, body: string, tag: string] {
  const tag = `note-${id}`
  if (to === 'party') return ['Party', cutText(text.trim(), 140), tag]
  return [from === 'dm' ? 'Dungeon master' : 'New message', 'You have a new private message.', tag]
}

/** Whether somebody else wrote it, and to this seat. */
function concerns({ to, from, purseId, recipientId = '' }: ChatNote, seat: Rights): boolean {
  const isOwnThread = seat.purseIds.includes(purseId)
  if (to === 'player') return seat.role === 'player' && seat.purseIds.includes(recipientId) && !isOwnThread
  if (seat.role === 'dm') return from === 'player'
  return from === 'dm' ? to === 'party' || isOwnThread : to === 'party' && !isOwnThread
}
