import type { JournalEntry } from '../../records/journal/journal-entry.ts'
import { visibleJournalEntries } from '../../rules/journal/journal-entries.ts'
import { toldQuestIds } from '../quests/told-quests.ts'
import { ownPurses } from '../setting.ts'
import { viewPart } from '../viewing.ts'

/** What the DM reads of the journal: a character's private entries are its player's alone. */
export const dmEntries = viewPart(
  ({ table }) => [table.journal.entries],
  (entries) => entries?.filter(({ visibility }) => visibility !== 'player'),
)

/**
 * The party's entries and the viewer's own, also of a character that the DM has hidden or removed. They don't tell of
 * quests that the viewer doesn't know.
 */
export const shownEntries = viewPart(
  (viewing) => [viewing.table.journal.entries, viewing.actor, toldQuestIds(viewing)],
  (entries, reader, questIds) =>
    entries &&
    visibleJournalEntries(entries, reader).map((shown): JournalEntry => {
      const isTold = shown.questId === undefined || questIds.has(shown.questId)
      if (isTold && !shown.seatId) return shown
      const { seatId: _, questId, ...entry } = shown
      return isTold && questId ? { ...entry, questId } : entry
    }),
)

export const shownEditReports = viewPart(
  (viewing) => [viewing.table.journal.editReports, ownPurses(viewing)],
  (reports, own) => reports?.filter(({ purseId }) => own.has(purseId)),
)
