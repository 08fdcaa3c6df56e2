import type { ReadMarks } from '#contract/rooms/read-marks.ts'
import { getSnapshot, subscribeSnapshot } from '#ledger/snapshot.ts'
import type { Actor } from '#model/records/actor.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { type ChatNote, mergeMessages, normalizeMessages } from '#model/records/notes/chat-note.ts'
import { noteThreadId } from '#model/rules/journal/note-threads.ts'
import { keepValue, ownersKey, parseValue, readValue } from '#platform/device-values.ts'
import { createListeners } from '#platform/listeners.ts'
import { getRoomState } from '#rooms/room-state-store.ts'
import { isSameCampaign } from '#storage/device/message-notices.ts'
import { getSeat } from '#storage/device/seat.ts'
import { chatReadEvent, parseReadMarks, readMarksKey, readMarksText, unreadNotes } from './read-marks.ts'

/*
 * The end of a session takes its messages out of the campaign. Conversations that somebody hadn't read to their end stay
 * in sight here: in this window, and over a reload until they are read.
 */

type Room = { code: string; seatId: string }

const keyOf = ({ code, seatId }: Room) => ownersKey`coinreckon.chat.ended.${code}.${seatId}`

const { subscribe, notify } = createListeners()
export const subscribeEndedTalk = subscribe

const held = new Map<string, readonly ChatNote[]>()

/** What a seat still has to read of ended sessions, and what was said around it. */
export function endedTalk(room: Room): readonly ChatNote[] {
  const key = keyOf(room)
  const notes = held.get(key) ?? normalizeMessages(parseValue(readValue(key, 'sessionStorage')))
  held.set(key, notes)
  return notes
}

/** The conversations in which something is unread. */
function unreadTalk(notes: readonly ChatNote[], seat: Pick<Actor, 'role' | 'purseIds'>, marks: ReadMarks): ChatNote[] {
  const threads = new Set(unreadNotes(notes, seat, marks).map((note) => noteThreadId(note, seat)))
  return notes.filter((note) => threads.has(noteThreadId(note, seat)))
}

/** Whether a session has ended meanwhile: one that the DM named, or whatever was played in the room. */
function hasSessionEnded(before: CampaignTable, after: CampaignTable): boolean {
  const { lastTalk } = after.journal
  return (
    lastTalk !== undefined && lastTalk.reportId !== before.journal.lastTalk?.reportId && isSameCampaign(before, after)
  )
}

const marksOf = ({ code, seatId }: Room) => parseReadMarks(readMarksText(readMarksKey(code, seatId)))

let last = getSnapshot().table

subscribeSnapshot(() => {
  const before = last
  last = getSnapshot().table
  const room = getRoomState()
  if (!before || !last || before === last || !room.joined || !room.seatId || !hasSessionEnded(before, last)) return
  const left = unreadTalk(mergeMessages(endedTalk(room), before.notes), getSeat(), marksOf(room))
  held.set(keyOf(room), left)
  // Players are guests on their device: it keeps nothing of a campaign for longer than the window.
  keepValue(keyOf(room), left.length > 0 ? JSON.stringify(left) : null, 'sessionStorage')
  notify()
})

/** Whoever reads them goes on seeing them, but not after the next page load. */
globalThis.window?.addEventListener(chatReadEvent, () => {
  const room = getRoomState()
  const key = keyOf(room)
  if (readValue(key, 'sessionStorage') !== null && unreadNotes(endedTalk(room), getSeat(), marksOf(room)).length === 0)
    keepValue(key, null, 'sessionStorage')
})
