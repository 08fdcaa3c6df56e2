import { ArrowLeft } from 'lucide-react'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { connectedScenes, mapAncestry } from '#model/rules/maps/place-maps.ts'
import { Button } from '#ui/controls/button.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import './workspace.css'

interface MapNavigationProps {
  /** The maps to choose from. */
  maps: readonly MapRecord[]
  map: MapRecord
  isDm: boolean
  select: (mapId: string) => void
  /** Leads to the map before this one. */
  back: (() => void) | undefined
}

/** The ways from a map to others: back, to those around it, to those that are joined to it, and to any. */
export function MapNavigation({ maps, map, isDm, select, back }: MapNavigationProps) {
  const scenes = connectedScenes(maps, map, isDm)
  const around = mapAncestry(maps, map)
  return (
    <nav aria-label="Connected map navigation" className="map-navigation">
      <Button variant="outline" disabled={!back} onClick={back}>
        <ArrowLeft className="ico" aria-hidden /> Back to map
      </Button>
      {around.length > 1 && (
        <ol className="map-crumbs">
          {around.map(({ id, name }) => (
            <li key={id}>
              <button
                type="button"
                className="link"
                aria-current={id === map.id ? 'page' : undefined}
                onClick={() => select(id)}
              >
                {name}
              </button>
            </li>
          ))}
        </ol>
      )}
      {scenes.length > 0 && (
        <ul aria-label="Connected scenes" className="map-scenes">
          {scenes.map(({ id, name }) => (
            <li key={id}>
              <button type="button" className="link" onClick={() => select(id)}>
                {name} <span className="arrow">→</span>
              </button>
            </li>
          ))}
        </ul>
      )}
      <FormField label="Map">
        <SearchSelect
          label="Map"
          value={map.id}
          options={maps.map(({ id, name, visible }) => ({ value: id, label: visible ? name : `${name} (DM only)` }))}
          onChange={select}
        />
      </FormField>
    </nav>
  )
}
