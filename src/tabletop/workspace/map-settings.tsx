import { capitalized } from '#model/base/text.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { mapKinds } from '#model/records/world/map-record.ts'
import { MapLibrary } from '#maps/map-library.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Select } from '#ui/controls/select.tsx'
import type { MapKind } from './use-shown-map.ts'

interface ThisMapSettingsProps {
  maps: readonly MapRecord[]
  map: MapRecord | undefined
  kind: MapKind | undefined
  filter: (kind: MapKind | undefined) => void
  select: (mapId: string) => void
  /** Opens the editor, without a map for a new one; only the DM has it. */
  edit: ((map?: MapRecord) => void) | undefined
}

/** The campaign's maps, and for the DM the ways to bring more and to change this one. */
export function ThisMapSettings({ maps, map, kind, filter, select, edit }: ThisMapSettingsProps) {
  return (
    <div className="map-settings-part">
      <MapLibrary maps={maps} currentId={map?.id} select={select}>
        <Select
          aria-label="Map type filter"
          none="All map types"
          options={mapKinds.map((each) => ({ value: each, label: capitalized(each) }))}
          value={kind}
          onChange={(chosen) => filter(chosen || undefined)}
        />
      </MapLibrary>
      {edit && (
        <div className="flex flex-wrap gap-2">
          <Button onClick={() => edit()}>Import map</Button>
          {map && (
            <Button variant="secondary" onClick={() => edit(map)}>
              Edit map & anchors
            </Button>
          )}
        </div>
      )}
    </div>
  )
}
