/*
 * Lists the campaign's records with a filter by kind, a search and pages, and shows the record
 * named by the address as a card above the list. Records, search text and wanted key come from the
 * parent; only the chosen kind and the turned page are kept here. Entries are links, so opening
 * one changes the address, and the new key comes back in through the wanted prop. Focus follows:
 * to the card when a record opens, and back to the section when it closes.
 */
import { ChevronRight } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { MapPicture } from '#maps/map-picture.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { hrefOfRecordKey } from '#shell/links/library-record-href.ts'
import { LookUpLink } from '#shell/open-rules/look-up-link.tsx'
import { type LibraryRecord, searchLibraryRecords } from '#shell/records/library-record.ts'
import { Select } from '#ui/controls/select.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'
import { Person } from '#ui/icons/person.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { FoundCount } from '#ui/lists/found-count.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { pageOf, Pager } from '../pager.tsx'

interface RecordsSectionProps {
  records: readonly LibraryRecord[]
  search: string
  /** The key of the record that the address names. */
  wanted: string | undefined
}

/**
 * The closing link of the card leads to /library#records, so the two must change together.
 */
const sectionId = 'records'

/** Every record of the campaign that this seat may see, and the one that is open. */
export function RecordsSection({ records, search, wanted }: RecordsSectionProps) {
  const isDm = useSeat().role === 'dm'
  // Empty stands for all kinds. If the chosen kind vanishes from the records, the filter falls
  // back to all of them, but the choice is kept and applies again should that kind return.
  const [chosen, setChosen] = useState('')
  useAddressed(sectionId)
  // By code units: "NPC" comes before "Name".
  const kinds = useMemo(() => [...new Set(records.map((record) => record.kind))].toSorted(), [records])
  // The last one of its kind may go meanwhile.
  const kind = kinds.includes(chosen) ? chosen : ''
  // The page is stored with the search and kind it was turned under, so no effect has to reset it.
  // Turn to page 2 under "inn", then type "inns": the stored search no longer fits and page 0 is
  // shown. Go back to "inn" without turning and page 2 counts again.
  const [turned, setTurned] = useState({ search, kind, page: 0 })
  const matches = useMemo(() => searchLibraryRecords(records, search, kind), [records, search, kind])
  // Another search begins at its first page.
  const isTurned = turned.search === search && turned.kind === kind
  const { shown, page, pages } = pageOf(matches, isTurned ? turned.page : 0)
  // Looked up in all records and not in the matches, so an open record stays open while the search
  // or the kind filter hides it from the list.
  const open = wanted === undefined ? undefined : records.find(({ key }) => key === wanted)
  const section = useRef<HTMLElement>(null)
  // A plain boolean for the effect below: going straight from one record to another leaves it
  // true, so the clean-up does not run and cannot compete with the card's own focus.
  const isOpen = open !== undefined
  // A record that closes takes the focus with it: whoever had it goes on at the list.
  useEffect(() => {
    if (!isOpen) return undefined
    // Held now because the ref may already be null by the time the clean-up runs.
    const { current } = section
    return () => {
      // When a focused element is removed, browsers let the focus fall back to the body. Only then
      // is it moved; somebody typing in a search field keeps their place.
      if (document.activeElement === document.body) current?.focus({ preventScroll: true })
    }
  }, [isOpen])
  return (
    <section
      ref={section}
      tabIndex={-1}
      id={sectionId}
      className="library-records parts scroll-mt-24"
      aria-label="Campaign library records"
    >
      <div className="library-records-head">
        <h2 className="heading">{isDm ? 'Campaign records & imported data' : 'Shared campaign records'}</h2>
        <p className="small hint">Search your saved entries and open a record to see its details.</p>
        {wanted !== undefined && !open && (
          <ErrorLine>This entry is unavailable in the current campaign or is not shared with you.</ErrorLine>
        )}
      </div>
      {open && <RecordCard record={open} />}
      <div className="library-found">
        <div className="library-found-by">
          <Select
            aria-label="Library record type"
            none="All records"
            options={kinds}
            value={kind}
            onChange={setChosen}
          />
          <p className="small hint">
            <FoundCount>
              <strong>{matches.length}</strong> matching {matches.length === 1 ? 'entry' : 'entries'}
            </FoundCount>
          </p>
        </div>
        {matches.length === 0 && (
          <p className="hint py-4">
            {records.length > 0 ? 'No entries match your search.' : 'No campaign entries are available yet.'}{' '}
            {search.trim() && <LookUpLink text={search} />}
          </p>
        )}
        <ul>
          {shown.map((record) => (
            <li key={record.key}>
              <AppLink
                href={hrefOfRecordKey(record.key)}
                className="library-entry"
                ignoreBlocker
                aria-current={record.key === wanted || undefined}
              >
                <RecordPicture record={record} />
                <strong>{record.name}</strong>
                <small>{record.kind}</small>
                <ChevronRight className="ico" aria-hidden />
              </AppLink>
            </li>
          ))}
        </ul>
        <Pager
          label="Pages of entries"
          previous="Previous entries"
          more="More entries"
          page={page}
          pages={pages}
          onChange={(next) => setTurned({ search, kind, page: next })}
        />
      </div>
    </section>
  )
}

/** One record, with all that is known of it and the ways on. */
function RecordCard({ record }: { record: LibraryRecord }) {
  // Records may come without warnings, hence the default; fields and links are mapped as they are
  // and must be arrays.
  const { key, name, kind, image, description, fields, warnings = [], links } = record
  // The section's tabIndex of -1 lets a script focus it without making it a tab stop. The effect
  // hangs on the key alone, so fresh data for the same record does not pull the focus back to the
  // card.
  const card = useRef<HTMLElement>(null)
  // It lies beside the list, or above it: whoever opened it there goes on here.
  useEffect(() => card.current?.focus({ preventScroll: true }), [key])
  return (
    <section ref={card} tabIndex={-1} className="sheet library-card" data-tone="paper" aria-label="Library entry">
      <header>
        <h3 className="heading">{name}</h3>
        <TextLink href="/library#records" ignoreBlocker>
          Close entry
        </TextLink>
      </header>
      <p className="small hint">{kind}</p>
      {image && <MapPicture src={image} alt={name} />}
      {description && <p className="say library-text">{description}</p>}
      {fields.length > 0 && (
        <dl className="library-facts">
          {fields.map(([label, value]) => (
            <FactRow key={label} label={label}>
              {value || 'Not recorded'}
            </FactRow>
          ))}
        </dl>
      )}
      {warnings.map((warning) => (
        <ErrorLine key={warning} role="status">
          {warning}
        </ErrorLine>
      ))}
      {links.map((link) => (
        <ArrowLink key={link.href} href={link.href}>
          {link.name}
        </ArrowLink>
      ))}
    </section>
  )
}

/**
 * Keys must match a record's kind letter for letter, capitals included. A kind that is not listed,
 * such as Monster, yields undefined and is drawn from its name instead.
 */
const emblems: Partial<Record<string, NavigationIcon>> = {
  Location: 'Place',
  Shop: 'store',
  'Black market': 'Black market',
  Property: 'House',
  Map: 'Maps',
  'Map marker': 'Marker',
  Name: 'Names',
  'Property template': 'Deed',
  'Source reference': 'book',
  'Source location': 'Place',
  'Source shop': 'store',
  'Source npc': 'Character',
}

/** What a record looks like in a list: somebody's face, a thing's own emblem, or its kind's. */
function RecordPicture({ record }: { record: LibraryRecord }) {
  const { name, kind, image, fields } = record
  // People come first, because only they use the record's image in the list; the other branches
  // ignore it.
  if (kind === 'NPC' || kind === 'Character') return <Person name={name} portrait={image} small />
  const emblem = emblems[kind]
  if (emblem) return <FantasyIcon ui={emblem} size={28} />
  // Fields are pairs of label and value. Without a "Category" pair this is undefined, and the icon
  // is chosen with the name and kind alone.
  const category = fields.find(([label]) => label === 'Category')?.[1]
  // Every kind but Monster that gets this far is looked up among the items.
  return <FantasyIcon entry={{ name, category, kind: kind === 'Monster' ? 'creatures' : 'items' }} size={28} />
}
