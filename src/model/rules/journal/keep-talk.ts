import { deepFreeze } from '../../base/frozen.ts'
import { settledWhole } from '../../base/settled.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { JournalEntry } from '../../records/journal/journal-entry.ts'
import type { NoteHead } from '../../records/notes/chat-note.ts'

/**
 * The campaign when somebody has given up a character: what was written until then stays theirs, whoever plays the
 * character next.
 */
export function withTalkOf(table: CampaignTable, { id, purseId }: { id: string; purseId: string }): CampaignTable {
  const keep = <Note extends NoteHead>(notes: readonly Note[]) => {
    const kept = notes.map((note): Note => {
      if (note.purseId === purseId) return note.seatId ? note : { ...note, seatId: id }
      return note.recipientId === purseId && !note.recipientSeatId ? { ...note, recipientSeatId: id } : note
    })
    return settledWhole(kept, notes)
  }
  const { notes, journal } = table
  const { lastTalk, entries } = journal
  const [ownNotes, ownTalk] = [keep(notes), lastTalk && keep(lastTalk.notes)]
  const isOpen = (entry: JournalEntry) => entry.visibility === 'player' && entry.purseId === purseId && !entry.seatId
  const hasEntries = entries?.some(isOpen)
  if (ownNotes === notes && ownTalk === lastTalk?.notes && !hasEntries) return table
  const kept = {
    ...(lastTalk && ownTalk && { lastTalk: { ...lastTalk, notes: [...ownTalk] } }),
    ...(hasEntries && { entries: entries?.map((entry) => (isOpen(entry) ? { ...entry, seatId: id } : entry)) }),
  }
  return deepFreeze({ ...table, notes: [...ownNotes], journal: { ...journal, ...kept } })
}

/** The campaign when somebody has the private talk of their earlier seats in the one that they have now. */
export function withTalkFrom(table: CampaignTable, earlier: ReadonlySet<string>, seatId: string): CampaignTable {
  const isTheirs = (id: string | undefined) => id !== undefined && earlier.has(id)
  const isRead = (note: NoteHead) => isTheirs(note.seatId) || isTheirs(note.recipientSeatId)
  const bring = <Note extends NoteHead>(note: Note): Note => {
    if (!isRead(note)) return note
    const own = isTheirs(note.seatId) && { seatId }
    return { ...note, ...own, ...(isTheirs(note.recipientSeatId) && { recipientSeatId: seatId }) }
  }
  const { notes, journal } = table
  const { lastTalk } = journal
  if (!notes.some(isRead) && !lastTalk?.notes.some(isRead)) return table
  const talk = lastTalk && { lastTalk: { ...lastTalk, notes: lastTalk.notes.map(bring) } }
  return deepFreeze({ ...table, notes: notes.map(bring), journal: { ...journal, ...talk } })
}

/**
 * A message in a new room. Whoever plays its characters there may be somebody else than in the room that it comes from,
 * and only its DM reads on.
 */
export function withoutReaders<Note extends NoteHead>(note: Note, dmSeatId: string): Note {
  if (note.to === 'party') return note
  return { seatId: dmSeatId, ...(note.recipientId && { recipientSeatId: dmSeatId }), ...note }
}
