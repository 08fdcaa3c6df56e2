/*
 * Shows the DM either the shelf of imported books or the entries that match a search. What is
 * typed in this pane goes before the words in the address, and its length decides between the two
 * views. The shelf follows the list of books, and the search runs over the texts of all of them.
 * Files come in by the button or by dropping them on the page, and both ways are shut while an
 * import runs.
 */
import { ChevronRight, Upload } from 'lucide-react'
import { useDeferredValue, useMemo } from 'react'
import { importFiles } from '#ledger/library/import-books.ts'
import { importJob } from '#ledger/library/import-job.ts'
import { useLibraryTexts } from '#ledger/library/library-texts.ts'
import { useLibrary } from '#ledger/library/use-library.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import { useStored } from '#platform/store.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { DmOnlyNotice } from '#shell/frame/dm-only-notice.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { typedQuery } from '#shell/library/typed-query.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { usePaneSide } from '#shell/panes/pane-side.ts'
import { type Book, findArticles, leastQuery } from '#storage/rules/book.ts'
import { FileButton } from '#ui/controls/file-button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { Waits } from '#ui/messages/waits.tsx'
import { useDroppedFiles } from '#ui/use-dropped-file.ts'
import '../hub/library.css'
import './books.css'
import { FavoritesList } from './favorites.tsx'
import { FoundList } from './found-list.tsx'

/** The DM's books, or what they have on the words that are looked for. */
export function BooksPage({ q }: { q: string }) {
  // Players get the notice before any part that reads the library is drawn.
  if (useSeat().role !== 'dm') return <DmOnlyNotice />
  return (
    <AppShell>
      <ShelfOrSearch address={q} />
    </AppShell>
  )
}

function ShelfOrSearch({ address }: { address: string }) {
  // Kept for each side of a split view, so two panes can search for different words. An emptied
  // field counts as typed: the empty text wins over the address, and the shelf returns even if the
  // address still holds a query.
  const typed = useStored(typedQuery(usePaneSide()))
  // Whoever types on doesn't wait for what the letters before would have found.
  const query = useDeferredValue((typed ?? address).trim())
  // Measured after trimming, so blanks alone never start a search.
  return query.length < leastQuery ? <LibraryShelf /> : <FoundEntries query={query} />
}

function LibraryShelf() {
  // Undefined until the library has been read, which shows as waiting; an empty list is a real
  // answer and says that there are no PDFs.
  const books = useLibrary()
  return (
    <>
      <FeatureHeader title="Books" primary={<ImportPdfButton />} />
      <div className="content">{books ? <Shelf books={books} /> : <Waits />}</div>
    </>
  )
}

function Shelf({ books }: { books: readonly Book[] }) {
  return (
    <div className="shelf">
      {books.length === 0 ? (
        <p>No PDFs yet.</p>
      ) : (
        <ul className="library-ruled" aria-label="Books">
          {books.map(({ id, title, pageCount, articleCount }) => (
            <li key={id}>
              <AppLink href={`/book/${id}`} className="library-entry library-entry--book">
                <FantasyIcon ui="Book" size={36} className="fantasy-icon--plain" />
                <strong>{title}</strong>
                <small>
                  {countOf(pageCount, 'page')} · {countOf(articleCount, 'entry', 'entries')}
                </small>
                <ChevronRight className="ico" aria-hidden />
              </AppLink>
            </li>
          ))}
        </ul>
      )}
      <p className="small hint">
        Import a PDF you already own. It stays in this browser on this device. Players cannot read the book. Mark one
        entry as a handout if they should. The item catalog is the list shops stock from.
      </p>
      <p>
        <TextLink href="/catalog">Open the item catalog</TextLink>
      </p>
      <FoldSection title="Favorites" hint="Entries you saved while reading." defaultOpen>
        <FavoritesList />
      </FoldSection>
    </div>
  )
}

function ImportPdfButton() {
  // The job is null while nothing is being imported. It lives in a store outside this button, so
  // an import begun earlier still disables it after the page was left and opened again.
  const isImporting = useStored(importJob) !== null
  // Dropped files take the same path as chosen ones and are held back by the same condition, or a
  // drop could start a second import beside the first.
  useDroppedFiles(!isImporting, (files) => void importFiles(files))
  return (
    <FileButton
      label="PDFs to import"
      accept="application/pdf,.pdf"
      multiple
      variant="primary"
      disabled={isImporting}
      onChoose={(_, files) => void importFiles(files)}
    >
      <Upload className="ico" aria-hidden />
      Import PDF
    </FileButton>
  )
}

function FoundEntries({ query }: { query: string }) {
  const books = useLibrary()
  // Missing until the texts of the books have been read.
  const texts = useLibraryTexts()
  // Stays undefined without texts, which keeps "Looking…" apart from an empty result and its
  // "Nothing matched." The search runs again only for new texts or another query, not when just
  // the list of books changes.
  const found = useMemo(() => texts && findArticles(texts, query), [texts, query])
  return (
    <>
      <FeatureHeader title="Search" />
      <div className="content">
        <div className="shelf">
          <p role="status" className="small hint">
            {!found ? 'Looking…' : found.length === 0 ? 'Nothing matched.' : countOf(found.length, 'entry', 'entries')}
          </p>
          {found && found.length > 0 && <FoundList found={found} query={query} books={books} />}
        </div>
      </div>
    </>
  )
}
