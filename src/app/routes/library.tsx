import { createFileRoute } from '@tanstack/react-router'
import { librarySearch } from '../route-search.ts'
import { UnbuiltScreen } from '../unbuilt-screen.tsx'

export const Route = createFileRoute('/library')({ validateSearch: librarySearch, component: UnbuiltScreen })
