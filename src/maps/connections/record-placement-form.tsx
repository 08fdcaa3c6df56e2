/*
 * Shows and changes a map's entrances to other maps and the records pinned to it. With `only` set
 * to a single kind, just that form appears; otherwise a fold section holds the forms along with
 * lists of what is there already. Forms and lists share one `save`, which wraps a changed
 * connections value in a command for the whole map. It only builds that command, and the action
 * forms and buttons take it from there.
 */
import type { ComponentProps } from 'react'
import { findById } from '#model/base/index-of-id.ts'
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
  // The command carries the map as it was rendered next to the changed one. Callers pass complete
  // connections: a list that changes only its placements must spread the links in as well, or they
  // would be lost.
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
        <EntryList
          entries={placements}
          textOf={({ label, record, visibility }) =>
            `${label ?? mapRecordName(table, record) ?? 'Unavailable'} · ${visibility}`
          }
          removing="Remove record pin"
          save={(placements) => save({ ...connected, placements })}
        />
        <EntranceForm {...form} />
        <EntryList
          entries={links}
          textOf={({ label, targetMapId }) => `${label} → ${findById(maps, targetMapId)?.name ?? 'Unavailable'}`}
          removing="Remove entrance"
          save={(links) => save({ ...connected, links })}
        />
      </div>
    </FoldSection>
  )
}

/**
 * `save` takes the complete new list, not one entry. It is called while rendering, twice for each
 * row, so it must do no more than build the command.
 */
interface EntryListProps<Entry> {
  entries: readonly Entry[]
  textOf: (entry: Entry) => string
  removing: string
  save: (entries: Entry[]) => ComponentProps<typeof WorldActionButton>['input']
}

/** What is on the map already. Players may find a trapdoor later on. */
function EntryList<Entry extends { id: string; visibility: 'party' | 'dm' }>(props: EntryListProps<Entry>) {
  // Rows find their own entry by identity, not by id, so `entries` must be the very list that is
  // being mapped and filtered.
  const { entries, textOf, removing, save } = props
  if (entries.length === 0) return null
  return (
    <ul className="map-entries">
      {entries.map((entry) => (
        <li key={entry.id}>
          <span>{textOf(entry)}</span>
          <WorldActionButton
            variant="ghost"
            input={save(entries.map((other) => (other === entry ? turned(entry) : other)))}
          >
            {entry.visibility === 'dm' ? 'Show to players' : 'Hide from players'}
          </WorldActionButton>
          <WorldActionButton variant="remove" input={save(entries.filter((other) => other !== entry))}>
            {removing}
          </WorldActionButton>
        </li>
      ))}
    </ul>
  )
}

/**
 * Works on a copy: 'dm' becomes 'party' and the other way round. The entry itself must stay as it
 * is, because the command's `before` still refers to it.
 */
const turned = <Entry extends { visibility: 'party' | 'dm' }>(entry: Entry): Entry => ({
  ...entry,
  visibility: entry.visibility === 'dm' ? 'party' : 'dm',
})
