/*
 * Shows one journal entry as a page: title, a line on who reads it, when and by whom, the text,
 * then any loot context and attached reports. The text is cut into lines, each given a class by
 * its own form and by the line after it. Purses, sessions and reports are looked up in the ledger
 * by the ids that the entry keeps, and each lookup has a fallback for an id that finds nothing.
 */
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { EncounterLootProvenance, JournalEntry } from '#model/records/journal/journal-entry.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { ReadReport } from '#shell/history/read-report.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { journalSessionHref } from '#shell/links/journal-anchors.ts'
import { EncounterReceiptLink } from './encounter-receipt-link.tsx'
import { onThisPage } from './on-this-page.ts'

/**
 * Needs a label for every visibility an entry can have, as the page looks it up without a
 * fallback.
 */
const readers = { dm: 'DM private', party: 'Party shared', player: 'Private player' } as const

interface EntryPageProps {
  entry: JournalEntry
  page: number
}

/** One page of the book, to read. */
export function EntryPage({ entry, page }: EntryPageProps) {
  const { title, text, visibility, at, purseId, provenance, reportIds } = entry
  // The purse's present name wins, so a renamed purse shows its new name on old entries. The name
  // stored in the entry serves when no purse is found.
  const writer = useLedgerValue(({ purses }) => findById(purses, purseId)?.name) ?? entry.writer
  return (
    <article className="leaf" data-tone="paper" aria-labelledby="leaf-title">
      <h3 id="leaf-title" className="leaf-title">
        {title}
      </h3>
      <p className="small hint">{[readers[visibility], formatMoment(at), writer].filter(Boolean).join(' · ')}</p>
      <div className="leaf-text">
        {linesOf(text).map(({ line, className }, index) => (
          // No paragraphs: who copies them gets an empty line after each.
          // oxlint-disable-next-line react/no-array-index-key -- a stored text never changes
          <div key={index} className={className}>
            {line || <br />}
          </div>
        ))}
      </div>
      {provenance && <LootContext provenance={provenance} />}
      {reportIds.length > 0 && (
        <ul className="leaf-context">
          {reportIds.map((id) => (
            <AttachedReport key={id} id={id} />
          ))}
        </ul>
      )}
      <footer className="leaf-foot">Page {page}</footer>
    </article>
  )
}

/**
 * Leading spaces are allowed and no space is needed after the mark, so "-5 gold" counts as listed
 * too. The default covers the last line, which has no next one.
 */
const isListed = (line = '') => /^\s*[-–•]/.test(line)

/** Lines as they were written. What stands above a list names it. */
function linesOf(text: string): { line: string; className?: string }[] {
  const lines = text.split('\n')
  // "Loot:", "- rope", "", "Home" become `leaf-over`, `leaf-listed`, `leaf-gap` and no class. The
  // order matters: a listed line returns before the last test, so one list item never counts as
  // the name of the next.
  return lines.map((line, index) => {
    if (line === '') return { line, className: 'leaf-gap' }
    if (isListed(line)) return { line, className: 'leaf-listed' }
    // A line of spaces alone gets this far, since only an empty one is a gap; trimming keeps it
    // from naming a list.
    const namesList = line.trim() !== '' && isListed(lines[index + 1])
    return { line, ...(namesList && { className: 'leaf-over' }) }
  })
}

function LootContext({ provenance }: { provenance: EncounterLootProvenance }) {
  const { sessionId } = provenance
  // Looked up even when there is no session id, because a hook must run on every render; the
  // result is used only if there is one.
  const isRecorded = useLedgerValue(({ journal }) => journal.sessions.some(({ id }) => id === sessionId))
  return (
    <section className="leaf-context" aria-label="Recorded loot context">
      {sessionId !== undefined &&
        (isRecorded ? (
          <TextLink href={onThisPage(journalSessionHref(sessionId))} resetScroll={false}>
            Open linked recorded session
          </TextLink>
        ) : (
          <p className="small">The linked recorded session is unavailable in your current campaign access.</p>
        ))}
      <EncounterReceiptLink provenance={provenance} />
    </section>
  )
}

function AttachedReport({ id }: { id: string }) {
  // The ledger may hold no list of reports at all, which counts as not found.
  const report = useLedgerValue(({ journal }) => findById(journal.reports ?? [], id))
  // An empty name falls back as well as a missing report, so the line and the button's spoken
  // label always have words.
  const name = report?.name || 'Archived session'
  return (
    <li>
      <p className="small">Attached: {name}</p>
      {report ? (
        <ReadReport
          report={report}
          label={
            <>
              Read attached report<span className="read-aloud"> · {name}</span>
            </>
          }
        />
      ) : (
        <p className="small hint">This report is unavailable in your current campaign access.</p>
      )}
    </li>
  )
}
