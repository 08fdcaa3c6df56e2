import { ChevronRight } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { hrefOfRecordKey } from '#shell/links/library-record-href.ts'
import { LookUpLink } from '#shell/open-rules/look-up-link.tsx'
import { type LibraryRecord, searchLibraryRecords } from '#shell/records/library-record.ts'
import { Select } from '#ui/controls/select.tsx'
import { FoundCount } from '#ui/lists/found-count.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { pageOf, Pager } from '../pager.tsx'
import { RecordCard } from './record-card.tsx'
import { RecordPicture } from './record-picture.tsx'

interface RecordsSectionProps {
  records: readonly LibraryRecord[]
  search: string
  /** The key of the record that the address names. */
  wanted: string | undefined
}

const sectionId = 'records'

/** Every record of the campaign that this seat may see, and the one that is open. */
export function RecordsSection({ records, search, wanted }: RecordsSectionProps) {
  const isDm = useSeat().role === 'dm'
  const [chosen, setChosen] = useState('')
  useAddressed(sectionId)
  // By code units: "NPC" comes before "Name".
  const kinds = useMemo(() => [...new Set(records.map((record) => record.kind))].toSorted(), [records])
  // The last one of its kind may go meanwhile.
  const kind = kinds.includes(chosen) ? chosen : ''
  const [turned, setTurned] = useState({ search, kind, page: 0 })
  const matches = useMemo(() => searchLibraryRecords(records, search, kind), [records, search, kind])
  // Another search begins at its first page.
  const isTurned = turned.search === search && turned.kind === kind
  const { shown, page, pages } = pageOf(matches, isTurned ? turned.page : 0)
  const open = wanted === undefined ? undefined : records.find(({ key }) => key === wanted)
  const section = useRef<HTMLElement>(null)
  const isOpen = open !== undefined
  // A record that closes takes the focus with it: whoever had it goes on at the list.
  useEffect(() => {
    if (!isOpen) return undefined
    const { current } = section
    return () => {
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
