/*
 * Shows a button with the number of maps and, once opened, a search field and a grid of picture
 * cards. The maps, the current id and what a choice does come from the caller; only the open state
 * and the search text are kept here. The ledger's journal supplies the rest: the category of a
 * map, which the search covers along with its name, and the map that is active for the players.
 */
import { ChevronDown } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { Journal } from '#model/records/journal/journal.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { effectiveMapType } from '#model/rules/maps/place-maps.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { matcher } from '#model/base/search.ts'
import { MapPicture } from './map-picture.tsx'
import './map-library.css'

interface MapLibraryProps {
  maps: readonly MapRecord[]
  currentId?: string | undefined
  select: (mapId: string) => void
  /** What else sifts the maps; stands beside the search. */
  children?: ReactNode
}

/** All maps that somebody may open, by their pictures. */
export function MapLibrary({ maps, currentId, select, children }: MapLibraryProps) {
  const [isOpen, setOpen] = useState(false)
  const [search, setSearch] = useState('')
  // Until the ledger yields a journal, an empty object stands in so that the property reads below
  // don't fail.
  const journal: Partial<Journal> = useLedgerValue((table) => table.journal) ?? {}
  const activeId = readWorld(journal.world).tabletop?.activeMapId
  const match = matcher(search)
  // The category is worked out before the filter because both the search and the card need it.
  // With 5 maps and a search that fits none, the button still says 5 and the hint speaks of the
  // search, not of an empty library.
  const cards = maps
    .map((map) => ({ map, category: effectiveMapType(map, { journal }) }))
    .filter(({ map, category }) => match(map.name, category))
  return (
    <section aria-label="Map library" className="map-library">
      <div className="map-library-tools">
        <Button variant="secondary" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          Map library · {maps.length}
          <ChevronDown className="ico" aria-hidden />
        </Button>
        {isOpen && (
          <SearchField label="Search maps" placeholder="Name or category" value={search} onChange={setSearch} />
        )}
        {children}
      </div>
      {isOpen && cards.length === 0 && (
        <p className="hint">{maps.length > 0 ? 'No maps match this search.' : 'No maps yet.'}</p>
      )}
      {isOpen && cards.length > 0 && (
        <div className="atlas">
          {cards.map(({ map: { id, name, image, visible }, category }) => (
            <button
              key={id}
              type="button"
              aria-pressed={id === currentId}
              onClick={() => {
                // The search text stays as it is, so the library opens again with the same
                // narrowed cards for as long as it remains mounted.
                setOpen(false)
                select(id)
              }}
            >
              <span className="atlas-view">
                <MapPicture src={image} alt="" draggable={false} />
                {!visible && <span className="atlas-shut" />}
                {id === activeId && <Badge>Active for players</Badge>}
              </span>
              <strong>{name}</strong>
              <small>
                {category} · {visible ? 'Shared' : 'Private'}
              </small>
            </button>
          ))}
        </div>
      )}
    </section>
  )
}
