import { advanceReadMark, joinReadMarks, type ReadMarks } from '#contract/rooms/read-marks.ts'
import { isRecord } from '#model/base/is-record.ts'
import { sameParts } from '#model/base/same-parts.ts'
import type { Actor } from '#model/records/actor.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { TalkHead } from '#model/records/journal/last-talk.ts'
import { canSeeNote } from '#model/rules/journal/can-see-note.ts'
import { isOwnNote, noteThreadId } from '#model/rules/journal/note-threads.ts'
import { keepValue, type KeptKey, ownersKey, parseValue, readValue } from '#platform/device-values.ts'

export const chatReadEvent = 'coinreckon-chat-read'

export function readMarksKey(code: string, seatId: string): KeptKey {
  return ownersKey`coinreckon.chat.read.${code}.${seatId}`
}

/** What a browser that keeps nothing more has to remember until the page closes. */
const unkept = new Map<string, string>()

export function readMarksText(key: KeptKey): string | null {
  return unkept.get(key) ?? readValue(key)
}

export function parseReadMarks(text: string | null): ReadMarks {
  const stored = parseValue(text)
  const isMark = ([, mark]: [string, unknown]) =>
    isRecord(mark) && Number.isFinite(mark['at']) && Array.isArray(mark['ids'])
  return isRecord(stored) ? (Object.fromEntries(Object.entries(stored).filter(isMark)) as ReadMarks) : {}
}

/** How far a conversation is read in the report of a session. Its own mark tells that until somebody reads on elsewhere. */
const markInReport = (threadId: string, { reportId }: TalkHead) => (reportId ? `${threadId}@${reportId}` : threadId)

/** What others wrote to somebody, beyond the marks. */
export function unreadNotes<Note extends TalkHead>(
  notes: readonly Note[],
  seat: Pick<Actor, 'role' | 'purseIds'>,
  marks: ReadMarks,
): Note[] {
  return notes.filter((note) => {
    if (isOwnNote(note, seat) || !canSeeNote(note, seat)) return false
    const thread = noteThreadId(note, seat)
    const mark = marks[markInReport(thread, note)] ?? marks[thread]
    return !mark || note.at > mark.at || (note.at === mark.at && !mark.ids.includes(note.id))
  })
}

/** What a table had said before somebody sat down there is no news to them; what was written to them alone is. */
export function passOverEarlierTalk({ notes, journal }: CampaignTable, room: { code: string; seatId: string }): void {
  const key = readMarksKey(room.code, room.seatId)
  const earlier = [...notes, ...(journal.lastTalk?.notes ?? [])].filter(({ to }) => to === 'party')
  if (readMarksText(key) === null) markThreadRead(key, 'party', earlier)
}

/**
 * Remembers what has been read, and nothing of what only stood on a page that nobody saw. What is `left` to read in reports of
 * ended sessions stays unread, though it was written before.
 */
export function markThreadRead(
  key: KeptKey,
  threadId: string,
  notes: readonly TalkHead[],
  left: readonly TalkHead[] = [],
): void {
  if (notes.length === 0 || document.visibilityState !== 'visible') return
  const marks = parseReadMarks(readMarksText(key))
  const unread = left.map((note) => [markInReport(threadId, note), marks[threadId] ?? advanceReadMark([])] as const)
  const isIn = (place: string) => (note: TalkHead) => markInReport(threadId, note) === place
  const places = new Set(notes.map((note) => markInReport(threadId, note)))
  const read = Array.from(places, (place) => [place, advanceReadMark(notes.filter(isIn(place)))] as const)
  addReadMarks(key, {
    ...Object.fromEntries([...unread.filter(([place]) => !marks[place]), ...read]),
    [threadId]: advanceReadMark(notes),
  })
}

/** Adds what has been read here, or on another device. */
export function addReadMarks(key: KeptKey, read: ReadMarks): void {
  // As they are now: another window may have read another conversation.
  const marks = parseReadMarks(readMarksText(key))
  const joined = joinReadMarks(marks, read)
  if (sameParts(joined, marks)) return
  const text = JSON.stringify(joined)
  if (keepValue(key, text)) unkept.delete(key)
  else unkept.set(key, text)
  window.dispatchEvent(new Event(chatReadEvent))
}
