import { createFileRoute } from '@tanstack/react-router'
import { booksSearch } from '../route-search.ts'
import { UnbuiltScreen } from '../unbuilt-screen.tsx'

export const Route = createFileRoute('/books')({ validateSearch: booksSearch, component: UnbuiltScreen })
