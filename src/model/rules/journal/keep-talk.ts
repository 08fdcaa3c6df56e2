import { deepFreeze } from '../../base/frozen.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { NoteHead } from '../../records/notes/chat-note.ts'

/**
 * The campaign when somebody has given up a character: what was written privately until then stays theirs, whoever plays
 * the character next.
 */
export function withTalkOf(table: CampaignTable, { id, purseId }: { id: string; purseId: string }): CampaignTable {
  const keep = <Note extends NoteHead>(notes: readonly Note[]) => {
    const kept = notes.map((note): Note => {
      if (note.to === 'party') return note
      if (note.purseId === purseId) return note.seatId ? note : { ...note, seatId: id }
      return note.recipientId === purseId && !note.recipientSeatId ? { ...note, recipientSeatId: id } : note
    })
    return kept.some((note, index) => note !== notes[index]) ? kept : notes
  }
  const { notes, journal } = table
  const { lastTalk } = journal
  const [ownNotes, ownTalk] = [keep(notes), lastTalk && keep(lastTalk.notes)]
  if (ownNotes === notes && ownTalk === lastTalk?.notes) return table
  const talk = lastTalk && ownTalk && { lastTalk: { ...lastTalk, notes: [...ownTalk] } }
  return deepFreeze({ ...table, notes: [...ownNotes], journal: { ...journal, ...talk } })
}
