/*
 * Searches the texts of the books on the shelf and shows the first few passages. The outer
 * component decides whether a search is worthwhile, and the inner one, mounted only then, fetches
 * the texts and runs it.
 */
import { useDeferredValue, useMemo } from 'react'
import { useLibraryTexts } from '#ledger/library/library-texts.ts'
import { useLibrary } from '#ledger/library/use-library.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { findArticles, leastQuery } from '#storage/rules/book.ts'
import { FoundList } from '../books/found-list.tsx'

const mostShown = 6

/** What the DM's own books have on the words, for which the whole shelf is read. */
export function FoundInBooks({ search }: { search: string }) {
  // Lets typing in the search field go first; the costly search follows with the last value once
  // React has time.
  const query = useDeferredValue(search)
  const hasBooks = (useLibrary()?.length ?? 0) > 0
  // The texts hook sits in the child, so without books, or with too short a query, it isn't called
  // at all.
  return hasBooks && query.length >= leastQuery && <FoundEntries query={query} />
}

function FoundEntries({ query }: { query: string }) {
  const books = useLibrary()
  const texts = useLibraryTexts()
  // Undefined texts pass through as "still looking", while an empty array means that no book
  // matched. With seven finds, six are shown and the link to the rest appears; with exactly six
  // there is no link.
  const found = useMemo(() => texts && findArticles(texts, query), [texts, query])
  return (
    <section aria-labelledby="found-in-books">
      <div className="section-head">
        <h2 id="found-in-books" className="subheading">
          In your books
        </h2>
        {found && found.length > mostShown && (
          <ArrowLink href={`/books?${new URLSearchParams({ q: query }).toString()}`}>View all</ArrowLink>
        )}
      </div>
      {found && found.length > 0 ? (
        <FoundList found={found.slice(0, mostShown)} query={query} books={books} />
      ) : (
        <p role="status" className="hint">
          {found ? 'No book has these words.' : 'Looking…'}
        </p>
      )}
    </section>
  )
}
