import { createFileRoute } from '@tanstack/react-router'
import { BooksPage } from '#library/books/books-page.tsx'
import { booksSearch } from '../route-search.ts'

export const Route = createFileRoute('/books')({
  validateSearch: booksSearch,
  component: function Books() {
    return <BooksPage {...Route.useSearch()} />
  },
})
