import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { PartyPositionForm } from '#maps/connections/party-position-form.tsx'
import { RecordPlacementForm } from '#maps/connections/record-placement-form.tsx'
import { GridPanel, type TileMode } from './grid-panel.tsx'
import { AnchorForm, MarkerForm } from './placing-forms.tsx'
import type { usePlacing } from './use-placing.ts'

interface SetupPanelProps {
  map: MapRecord
  table: CampaignTable
  placing: ReturnType<typeof usePlacing>
  tiles: TileMode
  /** Opens the editor for this map. */
  edit: () => void
}

/** What a setup tool asks of the DM. After it was saved, the tool is ready for the next one. */
export function SetupPanel({ map, table, placing, tiles, edit }: SetupPanelProps) {
  const { tool, point, entrance } = placing
  const done = () => placing.setPoint()
  if (tool === 'grid') return <GridPanel map={map} tiles={tiles} edit={edit} />
  if (!point) return null
  const place = { map, table, point, done }
  switch (tool) {
    case 'party':
      return <PartyPositionForm key={map.id} {...place} begin={done} bare />
    case 'marker':
      return <MarkerForm key={map.id} {...place} />
    case 'anchor':
      return <AnchorForm key={map.id} {...place} />
    case 'record':
      return <RecordPlacementForm key={map.id} {...place} begin={done} only="record" />
    case 'entrance':
      return (
        <RecordPlacementForm
          // A view that was chosen on the other map comes back in a form of its own.
          key={`${map.id} ${JSON.stringify(entrance?.entry)}`}
          {...place}
          begin={done}
          only="entrance"
          entranceDraft={entrance}
          pickEntry={placing.pickEntry}
          done={() => {
            placing.forgetEntrance()
            done()
          }}
        />
      )
    default:
      return null
  }
}
