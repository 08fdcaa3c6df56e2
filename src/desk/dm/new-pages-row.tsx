import { newPages, notePagesSeen } from '#encounters/journal/book/new-pages.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { JournalEntry } from '#model/records/journal/journal-entry.ts'
import { countOf } from '#model/base/text.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { journalEntryHref } from '#shell/links/journal-anchors.ts'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { useOnceInSight } from '#ui/use-once-in-sight.ts'

const noEntries: readonly JournalEntry[] = []

/** What players wrote in the journal: a party that plays by post never ends the evening after which the DM would read of it. */
export function NewPagesRow() {
  const entries = useLedgerValue(({ journal }) => journal.entries ?? noEntries)
  const pages = entries && newPages(entries)
  // On a new device, what comes from now on is new.
  useOnceInSight(entries, (known) => known && !pages && notePagesSeen(known))
  const [first] = pages ?? []
  if (!pages || !first) return null
  return (
    <AppLink href={journalEntryHref(first.id)} className="waiting-row">
      <NavigationEmblem icon="scroll" size={32} />
      <span>New in the journal</span>
      <strong>{pages.length > 1 ? countOf(pages.length, 'page') : first.title}</strong>
      <span className="link">
        Open journal <span className="arrow">→</span>
      </span>
    </AppLink>
  )
}
