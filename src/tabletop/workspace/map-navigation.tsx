import { ArrowLeft, CornerDownRight, Plus } from 'lucide-react'
import { byName } from '#ledger/whole-ledger.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { mapAncestry } from '#model/rules/maps/place-maps.ts'
import { SearchSelectField } from '#ui/controls/search-select.tsx'

interface MapNavigationProps {
  /** The maps to choose from. */
  maps: readonly MapRecord[]
  map: MapRecord
  select: (mapId: string) => void
  /** Leads to the map before this one. */
  back: (() => void) | undefined
  /** Brings another map in; only the DM has it. */
  add: (() => void) | undefined
}

/** The ways from a map to others: back, to those around it, and to any. They are rows of the map's menu. */
export function MapNavigation({ maps, map, select, back, add }: MapNavigationProps) {
  const around = mapAncestry(maps, map)
  return (
    <nav aria-label="Connected map navigation" className="map-navigation">
      <button type="button" disabled={!back} onClick={back}>
        <ArrowLeft className="ico" aria-hidden /> Back to map
      </button>
      {around.length > 1 && (
        <ol>
          {around.map(({ id, name }, depth) => (
            <li key={id}>
              <button type="button" aria-current={id === map.id ? 'page' : undefined} onClick={() => select(id)}>
                {depth > 0 && <CornerDownRight className="ico" aria-hidden />}
                {name}
              </button>
            </li>
          ))}
        </ol>
      )}
      <SearchSelectField
        label="Map"
        value={map.id}
        options={byName(maps).map(({ id, name, visible }) => ({
          value: id,
          label: visible ? name : `${name} (DM only)`,
        }))}
        onChange={select}
        onKeep={() => select(map.id)}
      />
      {add && (
        <button type="button" onClick={add}>
          <Plus className="ico" aria-hidden /> Import map
        </button>
      )}
    </nav>
  )
}
