import type { Actor } from '../../records/actor.ts'
import type { JournalEntry } from '../../records/journal/journal-entry.ts'

type Reader = Pick<Actor, 'role' | 'purseIds'>

/** The entries that somebody may read, in the order in which they were written. */
export function visibleJournalEntries(entries: readonly JournalEntry[], reader: Reader): JournalEntry[] {
  return entries.filter(
    ({ visibility, purseId }) =>
      visibility === 'party' ||
      (reader.role === 'dm' ? visibility === 'dm' : visibility === 'player' && reader.purseIds.includes(purseId)),
  )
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
