import { memo } from 'react'
import { searchSnippet } from '#platform/reading/search-snippet.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import type { Article, Book } from '#storage/rules/book.ts'
import '../hub/library.css'
import './books.css'
import { sourceText } from './favorites.tsx'

interface FoundListProps {
  found: readonly Article[]
  query: string
  books: readonly Book[] | undefined
}

/**
 * It stays as it is while the address follows what was typed. With each letter other entries take its rows, which is quicker
 * than forty new ones.
 */
export const FoundList = memo(function FoundList({ found, query, books }: FoundListProps) {
  return (
    <ul className="library-ruled" aria-label="Found entries">
      {found.map((article, place) => (
        <li key={place}>
          <AppLink href={`/read/${article.id}`} className="found-entry">
            <strong>{article.title}</strong>
            <small>{sourceText(article, books)}</small>
            <FoundWords text={article.text} query={query} />
          </AppLink>
        </li>
      ))}
    </ul>
  )
})

function FoundWords({ text, query }: { text: string; query: string }) {
  const snippet = searchSnippet(text, query)
  return (
    snippet && (
      <span className="say">
        {snippet.before}
        <mark>{snippet.match}</mark>
        {snippet.after}
      </span>
    )
  )
}
