/*
 * Draws one pack entry as a fold: sources, creature stats, warnings, the text, and the related
 * entries as folds of their own. The pack comes along with the entry because related entries are
 * known by id and have to be looked up in it.
 */
import { useState } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import type { ResourcePack, ResourcePackEntry } from '#model/records/library/resource-pack.ts'
import { creatureEntryWarnings } from '#model/rules/resource-packs/preview-resource-pack.ts'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'

interface EntryProps {
  entry: ResourcePackEntry
  pack: ResourcePack
}

/** One entry of a pack. Its texts may be long: they come with the first look at them. */
export function ResourceEntryCard({ entry, pack }: EntryProps) {
  // Goes to true and never back, so closing the fold keeps its body mounted, and the folds inside
  // it with their state.
  const [wasOpen, setWasOpen] = useState(false)
  return (
    <Disclosure
      variant="inline"
      summary={`${entry.name} · ${entry.kind}`}
      onToggle={({ currentTarget }) => currentTarget.open && setWasOpen(true)}
    >
      {wasOpen && <EntryText entry={entry} pack={pack} />}
    </Disclosure>
  )
}

function EntryText({ entry, pack }: EntryProps) {
  const { sources, relatedIds = [], text } = entry
  // The print page is added only where there is one: “Book, PDF p. 12 (print 10)”, or else “Book,
  // PDF p. 12”.
  const told = sources.map(
    ({ book, pdfPage, printedPage }) => `${book}, PDF p. ${pdfPage}${printedPage ? ` (print ${printedPage})` : ''}`,
  )
  return (
    <>
      <p className="small hint">{told.join('; ')}</p>
      {entry.kind === 'creature' && <p className="small">{statsOf(entry)}</p>}
      {[...entry.warnings, ...creatureEntryWarnings(entry)].map((warning) => (
        <ErrorLine key={warning} role="status">
          {warning}
        </ErrorLine>
      ))}
      <p className="say library-text">{text}</p>
      {relatedIds.map((id) => {
        // An id that finds no entry in this pack draws nothing.
        const related = findById(pack.entries, id)
        return (
          related && (
            <Disclosure key={id} variant="inline" summary={related.name}>
              <p className="say library-text">{related.text}</p>
            </Disclosure>
          )
        )
      })}
    </>
  )
}

function statsOf({ stats: { ac, hp, cr, xp } }: Extract<ResourcePackEntry, { kind: 'creature' }>): string {
  // `??` keeps a real 0: “CR 0” stays, while a missing value reads “CR unknown”.
  return Object.entries({ AC: ac, HP: hp, CR: cr, XP: xp })
    .map(([label, value]) => `${label} ${value ?? 'unknown'}`)
    .join(' · ')
}
