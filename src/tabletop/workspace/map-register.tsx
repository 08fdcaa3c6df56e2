/*
 * Shows the contents of one map as text, for the seat that looks at it. Anchored places come
 * first, then markers, then the entries that `mapRecordEntries` finds. The seat's role decides
 * which markers are listed and whether buttons to remove a marker or move people stand beside
 * them. Names, links and who is where are worked out from the campaign table while rendering, so
 * the list keeps no state of its own. An entry either changes the shown map through `selectMap` or
 * links to its record.
 */
import { useMemo } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { MapCamera } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { type MapPlaceRecord, mapRecordEntries } from '#model/rules/maps/map-record-entries.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { partyStandpoints } from '#model/rules/party/group-members.ts'
import { isPartySplit } from '#model/rules/party/party-groups.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import type { Seat } from '#storage/device/seat.ts'
import { Button } from '#ui/controls/button.tsx'
import { isGroupAt, MoveHereButtons } from '../groups/move-here-buttons.tsx'
import { removeMarker } from '../place/marker-change.ts'
import { recordHref } from '../record-href.ts'

interface MapRegisterProps {
  map: MapRecord
  table: CampaignTable
  seat: Seat
  /** The map shows where the party is. */
  showsParty: boolean
  selectMap: (mapId: string, view?: MapCamera) => void
}

/** All that a map shows, as a list: where the party is, and the ways to the records themselves. */
export function MapRegister({ map, table, seat, showsParty, selectMap }: MapRegisterProps) {
  const isDm = seat.role === 'dm'
  const { locations } = readMarket(table.journal.market)
  // Worked out again when the table, the map or the seat is another object, so a change made in
  // place would leave the old entries standing.
  const entries = useMemo(() => mapRecordEntries(table, map, seat), [table, map, seat])
  // The DM gets both sorts of marker, and the hidden ones are labelled in the list. For a player
  // they are dropped here, before anything is rendered.
  const markers = map.markers.filter(({ visibility }) => isDm || visibility === 'party')
  return (
    <section aria-label="Map register" className="map-register">
      <h3 className="subheading">Map register</h3>
      <ul className="map-entries">
        {map.anchors
          .filter(({ locationId }) => findById(locations, locationId))
          .map(({ locationId }) => (
            <PlaceRow key={locationId} table={table} locationId={locationId} seat={seat} />
          ))}
        {markers.map((marker) => (
          <li key={marker.id}>
            <span>
              <strong>{marker.label}</strong>
              {marker.visibility === 'dm' && ' · DM only'}
              {marker.description && <span className="small hint block">{marker.description}</span>}
            </span>
            {isDm && (
              <Button variant="remove" onClick={() => removeMarker(map.id, marker)}>
                Remove marker
              </Button>
            )}
          </li>
        ))}
        {entries.map((entry) => (
          <li key={`${entry.kind}:${entry.id}`}>
            <EntryName entry={entry} href={recordHref(table, entry, seat)} selectMap={selectMap} />
          </li>
        ))}
      </ul>
      {!showsParty && (
        <p className="small hint">
          No party position on this map.{isDm && ' Link a location anchor or place the party freely.'}
        </p>
      )}
    </section>
  )
}

interface EntryNameProps extends Pick<MapRegisterProps, 'selectMap'> {
  entry: MapPlaceRecord
  href: string | undefined
}

function EntryName({ entry, href, selectMap }: EntryNameProps) {
  // The entry's own `entry` is the view to open the target map with. It is renamed because the
  // prop already has that name, and may be undefined.
  const { kind, label, targetMapId, entry: view } = entry
  if (targetMapId !== undefined)
    return (
      <Button variant="outline" onClick={() => selectMap(targetMapId, view)}>
        Open {label}
      </Button>
    )
  return <RecordLink name={`${kind} · ${label}`} href={href} />
}

function RecordLink({ name, href }: { name: string; href: string | undefined }) {
  // An empty address counts as none, and the name then stays as plain text.
  if (!href) return <span>{name}</span>
  return <ArrowLink href={href}>{name}</ArrowLink>
}

/** A place of the campaign that lies on the map, who is there, and for the DM the way to bring others there. */
function PlaceRow({ table, locationId, seat }: Pick<MapRegisterProps, 'table' | 'seat'> & { locationId: string }) {
  // Anchors whose location is gone were filtered out by the register, so the id is known to exist
  // in the market here.
  const name = locationLabel(readMarket(table.journal.market), locationId)
  const href = recordHref(table, { reference: { kind: 'location', id: locationId } }, seat)
  // An undivided party reads "Party here". Once it is split, a group's badge name takes that
  // place, so two groups at the same inn give two notes in the one row.
  const here = partyStandpoints(table)
    .filter((groupId) => isGroupAt(table, groupId, locationId))
    .map((groupId) => `${isPartySplit(table) ? groupBadge(table, groupId).name : 'Party'} here`)
  return (
    <li>
      <span>
        <RecordLink name={name} href={href} />
        {here.map((who) => ` · ${who}`)}
      </span>
      {seat.role === 'dm' && <MoveHereButtons table={table} locationId={locationId} />}
    </li>
  )
}
