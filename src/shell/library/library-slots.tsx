import { useLocation } from '@tanstack/react-router'
import { lazy, Suspense } from 'react'
import { importJob } from '#ledger/library/import-job.ts'
import { useStored } from '#platform/store.ts'
import './library-slots.css'

/* What the frame has for the library. Few evenings need it: it loads with the first book. */

const LibrarySearch = lazy(async () => ({ default: (await import('./library-search.tsx')).LibrarySearch }))
const ImportLine = lazy(async () => ({ default: (await import('./import-line.tsx')).ImportLine }))

/** Where books are, the frame ends in the line on which the search is written. */
export function LibrarySearchSlot() {
  const isShown = useLocation({ select: ({ pathname }) => /^\/(?:books$|(?:book|read)\/)/.test(pathname) })
  return isShown && <Suspense fallback={<div className="book-search" />}>{<LibrarySearch />}</Suspense>
}

/** The DM may go on playing while a PDF is read. */
export function ImportLineSlot() {
  const job = useStored(importJob)
  return <Suspense>{job && <ImportLine job={job} />}</Suspense>
}
