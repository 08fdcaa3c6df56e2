/*
 * Shows a DM the library entries marked as favorite, sorted by title, each linking to its reading
 * page. The page checks the seat's role first, so through it the list and its library hooks are
 * mounted for a DM alone. FavoritesList can also stand elsewhere: the caller may pass what to show
 * when nothing is saved, and this page passes a fuller empty state in place of the short default
 * hint.
 */
import { compareNames } from '#model/base/compare-names.ts'
import { ChevronRight, Star } from 'lucide-react'
import { type ReactNode, useMemo } from 'react'
import { useLibraryTexts } from '#ledger/library/library-texts.ts'
import { useLibrary } from '#ledger/library/use-library.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { DmOnlyNotice } from '#shell/frame/dm-only-notice.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import type { Article, Book } from '#storage/rules/book.ts'
import { buttonClass } from '#ui/controls/button.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import { Waits } from '#ui/messages/waits.tsx'
import '../hub/library.css'
import './books.css'
import { pageRangeText } from './page-range-text.ts'

export function FavoritesPage() {
  if (useSeat().role !== 'dm') return <DmOnlyNotice />
  return (
    <AppShell>
      <FeatureHeader title="Favorites">
        <TextLink href="/books">
          <span className="arrow arrow--back">←</span> Books
        </TextLink>
      </FeatureHeader>
      <div className="content">
        <div className="shelf">
          <FavoritesList empty={<NoFavorites />} />
        </div>
      </div>
    </AppShell>
  )
}

function NoFavorites() {
  // The library is undefined until it is there, and undefined !== 0 is true, so the button says
  // "Choose a book" unless the library is known to be empty.
  const hasBooks = useLibrary()?.length !== 0
  return (
    <EmptyState
      // As on the button that saves one.
      icon={<Star className="ico" />}
      title="No favorites yet"
      body={howToSave}
      action={
        <AppLink href="/books" className={buttonClass()}>
          {hasBooks ? 'Choose a book' : 'Import your first book'}
        </AppLink>
      }
    />
  )
}

const howToSave = 'Save an entry while you are reading it. It stays on this device.'

interface FavoritesListProps {
  /** Stands there until something is saved. */
  empty?: ReactNode
}

/** The entries that were saved while reading. */
export function FavoritesList({ empty = <p className="hint">{howToSave}</p> }: FavoritesListProps) {
  const books = useLibrary()
  const texts = useLibraryTexts()
  // Stays undefined as long as the texts are, which keeps waiting apart from having no favorites.
  // The filter and the sort are repeated when the texts change, not at each render.
  const favorites = useMemo(
    () =>
      texts
        ?.map(({ article }) => article)
        .filter(({ favorite }) => favorite)
        .toSorted((a, b) => compareNames(a.title, b.title)),
    [texts],
  )
  if (!favorites) return <Waits>Opening saved entries…</Waits>
  if (favorites.length === 0) return empty
  return (
    <ul className="library-ruled">
      {favorites.map((article) => (
        <li key={article.id}>
          <AppLink href={`/read/${article.id}`} className="library-entry library-entry--two">
            <FantasyIcon ui="scroll" size={40} />
            <strong>{article.title}</strong>
            <small>{sourceText(article, books)}</small>
            <ChevronRight className="ico" aria-hidden />
          </AppLink>
        </li>
      ))}
    </ul>
  )
}

/** The book that an entry is from, and where it stands there. */
export function sourceText(article: Article, books: readonly Book[] | undefined): string {
  // Books may still be undefined or hold no match, and the line then begins with "PDF". For a book
  // titled Tolls and pages 4 to 5 it reads "Tolls · Pages 4–5".
  const book = books?.find(({ id }) => id === article.bookId)
  return `${book?.title ?? 'PDF'} · ${pageRangeText(article)}`
}
