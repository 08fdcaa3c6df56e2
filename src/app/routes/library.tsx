import { createFileRoute } from '@tanstack/react-router'
import { LibraryPage } from '#library/hub/library-page.tsx'
import { librarySearch } from '../route-search.ts'

export const Route = createFileRoute('/library')({
  validateSearch: librarySearch,
  component: function Library() {
    return <LibraryPage record={Route.useSearch().record} />
  },
})
