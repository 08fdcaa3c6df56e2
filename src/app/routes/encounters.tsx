import { createFileRoute } from '@tanstack/react-router'
import { EncountersPage } from '#encounters/workspace/encounters-page.tsx'
import { encountersSearch } from '../route-search.ts'

export const Route = createFileRoute('/encounters')({
  validateSearch: encountersSearch,
  component: function Encounters() {
    return <EncountersPage address={Route.useSearch()} />
  },
})
