import type { Actor, Rights } from '../../records/actor.ts'
import type { JournalEntry } from '../../records/journal/journal-entry.ts'

type Reader = Rights & Partial<Pick<Actor, 'id'>>

/** Whether somebody may read an entry: a private one only whoever played its character when it was written. */
export function canSeeEntry(
  { visibility, purseId, seatId }: Pick<JournalEntry, 'visibility' | 'purseId' | 'seatId'>,
  { id, role, purseIds }: Reader,
): boolean {
  if (visibility === 'party') return true
  if (role === 'dm') return visibility === 'dm'
  return visibility === 'player' && purseIds.includes(purseId) && (!seatId || seatId === id)
}

/** The entries that somebody may read, in the order in which they were written. */
export function visibleJournalEntries(entries: readonly JournalEntry[], reader: Reader): JournalEntry[] {
  return entries.filter((entry) => canSeeEntry(entry, reader))
}

/** What was written down of the loot that an evening's encounters gave. */
export function sessionEncounterLootEntries(
  entries: readonly JournalEntry[],
  reader: Reader,
  sessionId: string,
): JournalEntry[] {
  return visibleJournalEntries(entries, reader).filter(
    ({ provenance }) => provenance?.kind === 'encounter-loot' && provenance.sessionId === sessionId,
  )
}
