import { createFileRoute } from '@tanstack/react-router'
import { BookPage } from '#library/books/book-page.tsx'

export const Route = createFileRoute('/book/$bookId')({
  component: function Book() {
    return <BookPage {...Route.useParams()} />
  },
})
