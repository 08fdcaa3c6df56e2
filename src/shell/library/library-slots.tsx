import { useLocation } from '@tanstack/react-router'
import { importJob } from '#ledger/library/import-job.ts'
import { useStored } from '#platform/store.ts'
import { lazyPart, Nothing } from '#ui/lazy-part.tsx'
import './library-slots.css'

/* What the frame has for the library. Few evenings need it: it loads with the first book. */

const SearchPlace = () => <div className="book-search" />
const LibrarySearch = lazyPart(async () => (await import('./library-search.tsx')).LibrarySearch, SearchPlace)
const ImportLine = lazyPart(async () => (await import('./import-line.tsx')).ImportLine, Nothing)

/** Where books are, the frame ends in the line on which the search is written. */
export function LibrarySearchSlot() {
  const isShown = useLocation({ select: ({ pathname }) => /^\/(?:books$|(?:book|read)\/)/.test(pathname) })
  return isShown && <LibrarySearch />
}

/** The DM may go on playing while a PDF is read. */
export function ImportLineSlot() {
  const job = useStored(importJob)
  return job && <ImportLine job={job} />
}
