import { createFileRoute } from '@tanstack/react-router'
import { MapsPage } from '#tabletop/workspace/maps-page.tsx'
import { mapSlots } from '../map-slots.ts'
import { mapsSearch } from '../route-search.ts'

export const Route = createFileRoute('/maps')({
  validateSearch: mapsSearch,
  component: function Maps() {
    return <MapsPage address={Route.useSearch()} slots={mapSlots} />
  },
})
