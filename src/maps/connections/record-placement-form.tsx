import { countOf } from '#model/base/text.ts'
import type { ConnectedMap } from '#model/records/world/connected-map.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { mapRecordName } from '#model/rules/maps/placed-records.ts'
import { WorldActionButton } from '#shell/world-action-form.tsx'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import type { RecordPlacementFormProps } from './connection-form.ts'
import { ConnectionsForm } from './connections-form.tsx'
import { EntranceForm } from './entrance-form.tsx'
import { PinForm } from './pin-form.tsx'
import './connections.css'

const unconnected: ConnectedMap = { links: [], placements: [] }

/** How a map joins the others, and what is pinned to it. */
export function RecordPlacementForm({ reveal = false, ...props }: RecordPlacementFormProps) {
  const { map, table, only } = props
  const { connected = unconnected } = map
  const save = (changed: ConnectedMap): DeviceCommand => ({
    kind: 'map-save',
    mapId: map.id,
    before: map,
    map: { ...map, connected: changed },
  })
  const form = { ...props, connected, save }
  if (only === 'record') return <PinForm {...form} />
  if (only === 'entrance') return <EntranceForm {...form} />
  const { maps } = readWorld(table.journal.world)
  const { placements, links } = connected
  return (
    <FoldSection
      title="Connected maps & places"
      hint={`${placements.length} pinned · ${countOf(links.length, 'entrance')}`}
      reveal={reveal}
    >
      <div className="map-forms">
        <ConnectionsForm {...form} />
        <PinForm {...form} />
        {placements.length > 0 && (
          <ul className="map-entries">
            {placements.map(({ id, label, record, visibility: shownTo }) => (
              <li key={id}>
                <span>
                  {label ?? mapRecordName(table, record) ?? 'Unavailable'} · {shownTo}
                </span>
                <WorldActionButton
                  variant="remove"
                  input={save({ ...connected, placements: placements.filter((other) => other.id !== id) })}
                >
                  Remove record pin
                </WorldActionButton>
              </li>
            ))}
          </ul>
        )}
        <EntranceForm {...form} />
        {links.length > 0 && (
          <ul className="map-entries">
            {links.map(({ id, label, targetMapId }) => (
              <li key={id}>
                <span>
                  {label} → {maps.find((other) => other.id === targetMapId)?.name ?? 'Unavailable'}
                </span>
                <WorldActionButton
                  variant="remove"
                  input={save({ ...connected, links: links.filter((other) => other.id !== id) })}
                >
                  Remove entrance
                </WorldActionButton>
              </li>
            ))}
          </ul>
        )}
      </div>
    </FoldSection>
  )
}
