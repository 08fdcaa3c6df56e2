/*
 * Shows one book of the device's library to the DM: its title, which can be rewritten in place,
 * its entries with a filter, and its removal. The book and its entries are read once for each id,
 * while the list of all books is followed live, so a new title or a removal elsewhere shows
 * without reading again. Removing runs in order: the page is told that it is leaving, the book is
 * deleted, and only then does the address change.
 */
import { useRouter } from '@tanstack/react-router'
import { ChevronRight } from 'lucide-react'
import { useCallback, useMemo, useState } from 'react'
import { plainMatcher } from '#model/base/search.ts'
import { toast } from '#platform/toasts.ts'
import { removeLibraryBook, renameLibraryBook, useLibrary } from '#ledger/library/use-library.ts'
import { reportFailure } from '#ledger/run.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { DmOnlyNotice } from '#shell/frame/dm-only-notice.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { useAnswer } from '#shell/use-answer.ts'
import { getBook, listBookArticles } from '#storage/db/library.ts'
import { type Article, type Book, searchedArticle } from '#storage/rules/book.ts'
import { RemoveButton } from '#ui/controls/remove-button.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { Waits } from '#ui/messages/waits.tsx'
import '../hub/library.css'
import './books.css'
import { pageRangeText } from './page-range-text.ts'

async function openBook(id: string): Promise<{ book: Book; articles: Article[] } | null> {
  // Both reads start together. For an unknown id the entries are dropped and the missing book
  // itself is the answer.
  const [book, articles] = await Promise.all([getBook(id), listBookArticles(id)])
  return book && { book, articles }
}

/** One book of this device's library, with its entries. */
export function BookPage({ bookId }: { bookId: string }) {
  // The callback stays the same function until the id changes; a new one on each render would look
  // like a new question.
  const { answer, error } = useAnswer(useCallback(() => openBook(bookId), [bookId]))
  // Three states come out of this: undefined while waiting, null for a missing book or a failed
  // read, otherwise the book. A failed read therefore shows the same page as a missing book.
  const opened = error ? null : answer
  if (useSeat().role !== 'dm') return <DmOnlyNotice />
  return (
    <AppShell>
      {opened ? (
        <OpenBook key={opened.book.id} {...opened} />
      ) : opened === null ? (
        <MissingBook />
      ) : (
        <>
          <FeatureHeader title="Book" />
          <div className="content">
            <Waits />
          </div>
        </>
      )}
    </AppShell>
  )
}

function MissingBook() {
  return (
    <>
      <FeatureHeader title="PDF not found" />
      <div className="content grid justify-items-start gap-2">
        <p>That book is not in this library.</p>
        <BackToLibrary />
      </div>
    </>
  )
}

export function BackToLibrary() {
  return <TextLink href="/books">Back to the library</TextLink>
}

function OpenBook({ book, articles }: { book: Book; articles: readonly Article[] }) {
  const books = useLibrary()
  // Undefined both while the list is still loading and when the book is gone from it, so the check
  // for a removed book also asks whether the list is there.
  const listed = books?.find(({ id }) => id === book.id)
  // The live list knows a new title first; the book as it was opened fills in until that list has
  // loaded.
  const title = listed?.title ?? book.title
  // True while this page removes the book itself. The list can lose the book before the address
  // changes, and without this the page would turn into the notice of a missing book in between.
  const [isLeaving, setLeaving] = useState(false)
  const [filter, setFilter] = useState('')
  // Prepared once for all entries, so that each letter typed in the filter only runs the match.
  const searched = useMemo(() => articles.map(searchedArticle), [articles])
  const wanted = filter.trim()
  const shown = useMemo(() => {
    const match = plainMatcher(wanted)
    // Title and text are both searched, and the original articles are handed on in the order of
    // the book.
    return searched.filter(({ title, text }) => match(title, text)).map(({ article }) => article)
  }, [searched, wanted])
  // Another window removed it.
  if (books && !listed && !isLeaving) return <MissingBook />
  return (
    <>
      <FeatureHeader
        className="shelf-head"
        title={title}
        subtitle={
          <>
            <BookTitle id={book.id} title={title} />
            {countOf(book.pageCount, 'page')} · {countOf(articles.length, 'entry', 'entries')}
          </>
        }
      />
      <div className="content">
        <div className="shelf">
          <div className="flex flex-wrap items-center justify-between gap-x-4">
            <ArrowLink href={`/market?book=${book.id}`} className="min-h-11">
              Stock a shop from this PDF
            </ArrowLink>
            <RemoveBook id={book.id} onLeave={setLeaving} />
          </div>
          <SearchField label="Filter entries" placeholder="Filter this PDF" value={filter} onChange={setFilter} />
          {shown.length === 0 && (
            <p role="status">{articles.length > 0 ? 'No entries match.' : 'No entries were found in this PDF.'}</p>
          )}
          <LongList items={shown} keyOf={({ id }) => id} rowHeight={45} label="Entries">
            {(article) => (
              <AppLink href={`/read/${article.id}`} className="library-entry library-entry--plain">
                <strong>{article.title}</strong>
                <small>{pageRangeText(article)}</small>
                <ChevronRight className="ico" aria-hidden />
              </AppLink>
            )}
          </LongList>
        </div>
      </div>
    </>
  )
}

/** The title, written where it stands. */
function BookTitle({ id, title }: { id: string; title: string }) {
  // The draft is kept under the book's id, so an unfinished title of one book doesn't turn up in
  // another.
  const edit = useDraft({ form: `book-title/${id}`, subject: 'book title', stored: { title } })
  const save = async () => {
    const next = edit.draft.title.trim()
    // A blank title is no title: the draft is dropped and the stored title stands there again. An
    // unchanged one needs no write either.
    if (!next || next === title) return edit.discard()
    // Settled only when the renaming went through; after a failure the draft keeps what was typed.
    if (await reportFailure(() => renameLibraryBook(id, next))) edit.settle({ title: next })
  }
  return (
    <TextArea
      aria-label="Book title"
      className="title book-title"
      grows
      rows={1}
      mend={(title) => title.replaceAll('\n', ' ')}
      {...edit.field('title')}
      onKeyDown={(event) => {
        if (event.key !== 'Enter') return
        event.preventDefault()
        // Enter only leaves the field, and leaving it saves. Saving here as well would write the
        // title twice.
        event.currentTarget.blur()
      }}
      onBlur={() => void save()}
    />
  )
}

function RemoveBook({ id, onLeave }: { id: string; onLeave: (isLeaving: boolean) => void }) {
  const router = useRouter()
  const remove = async () => {
    // Has to come before the deletion, because the list may change while that is still awaited.
    onLeave(true)
    if (!(await reportFailure(() => removeLibraryBook(id), 'That PDF could not be removed.'))) {
      // The book is still there, so the page goes back to watching whether another window removes
      // it.
      onLeave(false)
      return
    }
    // Replaces the address of the removed book, so that going back doesn't lead to it.
    navigateTo(router, '/books', { replace: true })
    toast.success('PDF removed.')
  }
  return (
    <RemoveButton
      label="Remove PDF"
      title="Remove this PDF?"
      body="The entries made from it are deleted from this device. The original file on your computer is not deleted."
      alwaysAsks
      copy={null}
      onRemove={() => void remove()}
    />
  )
}
