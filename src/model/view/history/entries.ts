import type { JournalEntry } from '../../records/journal/journal-entry.ts'
import { toldQuestIds } from '../quests/told-quests.ts'
import { ownPurses } from '../setting.ts'
import { viewPart } from '../viewing.ts'

/** What the DM reads of the journal: a character's private entries are its player's alone. */
export const dmEntries = viewPart(
  ({ table }) => [table.journal.entries],
  (entries) => entries?.filter(({ visibility }) => visibility !== 'player'),
)

/** The party's entries and the viewer's own; they don't tell of quests that the viewer doesn't know. */
export const shownEntries = viewPart(
  (viewing) => [viewing.table.journal.entries, ownPurses(viewing), toldQuestIds(viewing)],
  (entries, own, questIds) => {
    const isShown = ({ visibility, purseId }: JournalEntry) =>
      visibility === 'party' || (visibility === 'player' && own.has(purseId))
    return entries?.filter(isShown).map((shown): JournalEntry => {
      if (shown.questId === undefined || questIds.has(shown.questId)) return shown
      const { questId: _, ...entry } = shown
      return entry
    })
  },
)

export const shownEditReports = viewPart(
  (viewing) => [viewing.table.journal.editReports, ownPurses(viewing)],
  (reports, own) => reports?.filter(({ purseId }) => own.has(purseId)),
)
