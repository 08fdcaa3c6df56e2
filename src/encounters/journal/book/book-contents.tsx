/*
 * Lists journal entries as buttons, under a search field and a choice of visibility. It holds no
 * state of its own: the filter, the open entry and the fold come in as props, and each change goes
 * out through a callback, so the list changes only once the parent passes new props. The rows come
 * from `found`, their page numbers from `entries`. After rendering, an effect brings the open
 * entry's row into view.
 */
import { useEffect, useRef } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import type { JournalEntry } from '#model/records/journal/journal-entry.ts'
import { formatDay } from '#platform/format-moment.ts'
import { FoldButton } from '#ui/controls/fold-button.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { FoundCount } from '#ui/lists/found-count.tsx'
import type { EntryFilter } from './filter-entries.ts'

interface BookContentsProps {
  /** All that this seat may read. */
  entries: readonly JournalEntry[]
  /**
   * The rows in the order they are shown. Each must also be in `entries`, where its page number is
   * looked up by id.
   */
  found: readonly JournalEntry[]
  filter: EntryFilter
  /**
   * Gets a whole filter each time: the control that changed replaces its own field and copies the
   * other.
   */
  onFilter: (filter: EntryFilter) => void
  /**
   * May name an entry that the filter has left out; then no row is marked as current.
   */
  openId: string | undefined
  onOpen: (id: string) => void
  isUnfolded: boolean
  onUnfold: (isUnfolded: boolean) => void
}

/** The book's pages by name. On a phone they fold away, so that the page in hand comes first. */
export function BookContents(props: BookContentsProps) {
  const { entries, found, filter, onFilter, openId, onOpen, isUnfolded, onUnfold } = props
  // Decides which private entries the third choice offers: a DM gets `dm`, anybody else gets
  // `player`.
  const dm = useSeat().role === 'dm'
  const list = useRef<HTMLOListElement>(null)
  // Runs on unfolding too, since a list that isn't displayed measures as zeros and could not be
  // scrolled before. A change of filter alone doesn't scroll.
  useEffect(() => {
    if (list.current) showChapter(list.current)
  }, [openId, isUnfolded])
  // Numbers count from 1 over all entries, so filtering never renumbers a page: the third entry
  // still reads 03 when it is the only one found.
  const pages = new Map(entries.map(({ id }, index) => [id, index + 1]))
  const count = `${found.length} of ${countOf(entries.length, 'entry', 'entries')}`
  return (
    <section className="book-contents" aria-label="Contents">
      <FoldButton className="book-unfold" isOpen={isUnfolded} onFold={onUnfold}>
        <span className="caps">Contents</span>
        <span className="small hint">{count}</span>
      </FoldButton>
      <div className="book-chapters">
        <SearchField
          label="Search journal entries"
          placeholder="Find a title, text or date"
          value={filter.query}
          onChange={(query) => onFilter({ ...filter, query })}
        />
        <Select
          aria-label="Filter journal visibility"
          options={[
            { value: 'all', label: 'All entries' },
            { value: 'party', label: 'Party shared' },
            dm ? { value: 'dm', label: 'DM private' } : { value: 'player', label: 'Private player' },
          ]}
          value={filter.visibility}
          onChange={(visibility) => onFilter({ ...filter, visibility })}
        />
        <p className="small hint">
          <FoundCount>{count}</FoundCount>
        </p>
        {found.length === 0 && (
          <p className="hint py-3">
            {entries.length === 0
              ? 'Your story begins here.'
              : 'No entries match. Clear the search or choose All entries.'}
          </p>
        )}
        <ol ref={list}>
          {found.map(({ id, title, at }) => (
            <li key={id}>
              <button
                type="button"
                className="chapter"
                aria-current={id === openId || undefined}
                onClick={() => onOpen(id)}
              >
                <span className="figure">{`${pages.get(id)}`.padStart(2, '0')}</span>
                <span className="name">{title}</span>
                <small>{formatDay(at)}</small>
              </button>
            </li>
          ))}
        </ol>
      </div>
    </section>
  )
}

/** Scrolls the list alone to the page that is open. */
function showChapter(list: HTMLOListElement): void {
  // Matches the attribute whatever its value. That is why the rows pass `undefined` rather than
  // `false`: React would write "false" out, and the first row would match.
  const chapter = list.querySelector<HTMLElement>('[aria-current]')
  if (!chapter) return
  const [{ top, height }, box] = [chapter.getBoundingClientRect(), list.getBoundingClientRect()]
  // A row in full view stays where it is; otherwise its top edge goes to the middle of the list.
  // With the list's top at 100 and height 400, a row at 700 adds 700 - 100 - 200 = 400 and lands
  // at 300. The browser stops at either end.
  if (top < box.top || top + height > box.bottom) list.scrollTop += top - box.top - box.height / 2
}
