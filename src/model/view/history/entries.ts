import type { JournalEntry } from '../../records/journal/journal-entry.ts'
import { ownPurses } from '../setting.ts'
import { viewPart } from '../viewing.ts'

/** A character's private entries are its player's alone: the DM doesn't read them either. */
export const shownEntries = viewPart(
  (viewing) => [viewing.table.journal.entries, viewing.actor.role, ownPurses(viewing)],
  (entries, role, own) =>
    entries
      ?.filter(
        ({ visibility, purseId }) =>
          visibility === 'party' || (role === 'dm' ? visibility === 'dm' : visibility === 'player' && own.has(purseId)),
      )
      .map((entry) => (role === 'dm' ? entry : withoutQuest(entry))),
)

/** Players have no quests yet that an entry could belong to. */
function withoutQuest(entry: JournalEntry): JournalEntry {
  if (!entry.questId) return entry
  const { questId: _, ...rest } = entry
  return rest
}

export const shownEditReports = viewPart(
  (viewing) => [viewing.table.journal.editReports, viewing.actor.role, ownPurses(viewing)],
  (reports, role, own) => (role === 'dm' ? reports : reports?.filter(({ purseId }) => own.has(purseId))),
)
