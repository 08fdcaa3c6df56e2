/*
 * Chooses the form for the current setup tool and hands it the map, the table and the tapped
 * point. The grid and token tools have a panel before a tap; the others show nothing until a point
 * is set. That point lives in usePlacing, so a form ends by clearing it there.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { PartyPositionForm } from '#maps/connections/party-position-form.tsx'
import { RecordPlacementForm } from '#maps/connections/record-placement-form.tsx'
import { AutomaticGridForm, GridPanel, type TileMode, TileModeButton } from './grid-panel.tsx'
import { AnchorForm, MarkerForm } from './placing-forms.tsx'
import { TokenForm } from './token-form.tsx'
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
  // Without a point the form goes away but its tool stays chosen, except after changing a marker,
  // when setPoint drops the tool too.
  const done = () => placing.setPoint()
  if (tool === 'grid') return <GridPanel map={map} tiles={tiles} edit={edit} />
  if (tool === 'token') return <TokenPanel {...{ map, table, placing, tiles }} />
  if (!point) return null
  const place = { map, table, point, done }
  switch (tool) {
    case 'party':
      return <PartyPositionForm key={map.id} {...place} begin={done} bare />
    case 'marker':
      // The marker's id is part of the key, so choosing another marker starts a fresh form instead
      // of keeping the last one's fields.
      return <MarkerForm key={`${map.id} ${placing.marker?.id}`} {...place} marker={placing.marker} />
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
            // A draft left behind would bring the entrance tool back the next time this map is
            // opened.
            placing.forgetEntrance()
            done()
          }}
        />
      )
    // A point may be set without a tool, when begin was called for a form elsewhere.
    default:
      return null
  }
}

function TokenPanel({ map, table, placing, tiles }: Omit<SetupPanelProps, 'edit'>) {
  const { grid } = map
  if (grid && tiles.isOn)
    return (
      <TokenForm
        key={map.id}
        map={map}
        grid={grid}
        table={table}
        point={placing.kind === 'token' ? placing.point : undefined}
        selected={placing.token}
        select={(tokenId) => {
          // The order matters: chooseToken strips the kind and point from the placing state, and
          // arm then sets the kind again, so that the next tap gives a destination.
          placing.chooseToken(tokenId)
          placing.arm('token')
        }}
        begin={() => placing.arm('token')}
        done={() => placing.setPoint()}
      />
    )
  return (
    <div className="map-forms">
      <p>
        {grid
          ? 'Combat tokens are placed and moved in tile mode.'
          : 'This map has no combat grid yet. Add one in Grid & scale.'}
      </p>
      {grid ? <TileModeButton {...tiles} /> : <AutomaticGridForm map={map} />}
    </div>
  )
}
