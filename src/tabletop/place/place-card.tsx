/*
 * Draws the side panel for what was pressed on the map. A single record gets the full card, with
 * its status, its ways on, its service and, for the DM, the actions on its pin or marker; several
 * get a list from which one can be opened through `onShow`. Changes to pins and markers go out as
 * commands built from the `map` in the props, and the card keeps no copy of them. Its own state
 * covers the copied link, the expanded record and the service that was last open.
 */
import { useRouter } from '@tanstack/react-router'
import { ChevronsUpDown, Link2 } from 'lucide-react'
import { clsx } from 'clsx'
import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { locationChain } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { MapCamera } from '#model/records/world/map-point.ts'
import type { MapMarker, MapRecord } from '#model/records/world/map-record.ts'
import { type RecordReference, recordReferenceKey, sameRecordReference } from '#model/records/world/record-reference.ts'
import type { MapPlaceRecord } from '#model/rules/maps/map-record-entries.ts'
import { recordAccessible } from '#model/rules/maps/record-access.ts'
import { mapsForLocation } from '#model/rules/maps/place-maps.ts'
import { mapRecordLink, recordLocationId } from '#model/rules/maps/record-spots.ts'
import { copyText } from '#platform/copy-text.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { WorldActionButton } from '#shell/world-action-form.tsx'
import type { Seat } from '#storage/device/seat.ts'
import { Button } from '#ui/controls/button.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { SidePanel } from '../frame/side-panel.tsx'
import { MapServicePanel } from '../here/map-service-panel.tsx'
import type { MapSlots } from '../map-slots.ts'
import { recordHref } from '../record-href.ts'
import { recordEmblems } from '../view/record-icons.tsx'
import { changeMarker, removeMarker, turnedMarker } from './marker-change.ts'
import { placeStatus } from './place-status.ts'
import './place.css'
import { pinSaveCommand, portraitPinKinds, recordPortrait } from './record-pin.ts'

/**
 * Passed down whole or in part to the pieces of the card, which pick the fields they need, so a
 * new field here reaches `OnePlace`, `Places` and `PlaceLinks` without further wiring.
 */
interface PlaceCardProps {
  records: readonly MapPlaceRecord[]
  map: MapRecord
  /** Those that the seat may open. */
  maps: readonly MapRecord[]
  table: CampaignTable
  seat: Seat
  /** The record to which a link led. */
  linked: RecordReference | undefined
  /**
   * With a `view`, the map opens at the entry that a record names; without one, the caller decides
   * where it opens.
   */
  selectMap: (mapId: string, view?: MapCamera) => void
  /** Shows one of several. */
  onShow: (record: MapPlaceRecord) => void
  onClose: () => void
  /** The DM changes a marker, or moves it. */
  editMarker: (marker: MapMarker) => void
  slots: MapSlots
}

/** What somebody pressed on the map: what it is, how it stands with it, and what it offers the party there. */
export function PlaceCard(props: PlaceCardProps) {
  const { records, onClose } = props
  // `only` is also set when there are several, so wherever it stands for the single record,
  // `others` has to be empty as well.
  const [only, ...others] = records
  const title = only && others.length === 0 ? only.label : countOf(records.length, 'place here', 'places here')
  // Undefined for a group and for a single record without a reference; the copy and expand buttons
  // then go away, as both need something to refer to.
  const reference = others.length === 0 ? only?.reference : undefined
  // Called even without a reference, because React needs the same hooks in the same order on every
  // render.
  const { told, copy } = useCopyLink(props.map, reference)
  // Holds the key of the expanded record instead of a yes or no. When another place is shown, its
  // key doesn't match and it starts collapsed, with nothing to reset.
  const [expanded, setExpanded] = useState('')
  const isExpanded = reference !== undefined && expanded === recordReferenceKey(reference)
  return (
    <SidePanel
      id="map-place"
      title={title}
      closeLabel="Close details"
      onClose={onClose}
      picture={only && <PlacePicture record={only} table={props.table} isOne={others.length === 0} />}
      className={clsx('map-place', reference && 'map-place--one', isExpanded && 'is-expanded')}
      actions={
        reference && (
          <>
            <IconButton label="Copy link to this place" title="Copy link to this place" onClick={copy}>
              <Link2 className="ico" aria-hidden />
            </IconButton>
            <IconButton
              className="map-place-grip"
              label={isExpanded ? 'Collapse service' : 'Expand service'}
              aria-expanded={isExpanded}
              onClick={() => setExpanded(isExpanded ? '' : recordReferenceKey(reference))}
            >
              <ChevronsUpDown className="ico" aria-hidden />
            </IconButton>
          </>
        )
      }
    >
      <p role="status" className="small hint">
        {told}
      </p>
      {only && others.length === 0 ? <OnePlace {...props} record={only} /> : <Places {...props} />}
    </SidePanel>
  )
}

/** The face of a single person, else what kind of place it is. */
function PlacePicture({
  record: { kind, reference },
  table,
  isOne,
}: Pick<PlaceCardProps, 'table'> & { record: MapPlaceRecord; isOne: boolean }) {
  // A group gets no portrait, even if its first record has one: it would pass for a card about
  // that person. The emblem of the first record's kind stands in.
  const portrait = isOne && reference && recordPortrait(table, reference)
  return portrait ? (
    <img src={portrait} alt="" className="map-place-picture" />
  ) : (
    <FantasyIcon ui={recordEmblems[kind]} size={36} className="map-place-picture" />
  )
}

function OnePlace({ record, ...props }: PlaceCardProps & { record: MapPlaceRecord }) {
  const { table, map, seat } = props
  const { reference, kind, description } = record
  const market = readMarket(table.journal.market)
  // Without a reference there is no place to look up, and the trail is built from undefined.
  const place = reference && recordLocationId(table, reference)
  // An empty chain joins to an empty trail, which is filtered out below, so that no stray dot
  // stands before the kind.
  const trail = locationChain(market, place)
    .map(({ name }) => name)
    .join(' › ')
  // Facts are looked up by reference, so a record without one shows none. Their text is also the
  // list key, which means that two facts of one record must not read the same.
  const status = reference ? placeStatus(table, reference, seat, map) : []
  return (
    <>
      <p className="small hint">{[trail, kind].filter(Boolean).join(' · ')}</p>
      {status.length > 0 && (
        <ul className="map-place-status">
          {status.map((fact) => (
            <li key={fact}>{fact}</li>
          ))}
        </ul>
      )}
      {description && <p className="say whitespace-pre-line">{description}</p>}
      <PlaceLinks {...props} record={record} />
      {reference && <Service {...props} reference={reference} />}
      {reference && seat.role === 'dm' && <PinActions map={map} reference={reference} />}
      {kind === 'Marker' && seat.role === 'dm' && <MarkerActions {...props} markerId={record.id} />}
    </>
  )
}

function Service({
  reference,
  table,
  seat,
  slots,
  onClose,
}: Pick<PlaceCardProps, 'table' | 'seat' | 'slots' | 'onClose'> & { reference: RecordReference }) {
  // The same key marks the panel below, so that going from one service to another mounts a fresh
  // panel instead of carrying over what was entered in the last.
  const key = recordReferenceKey(reference)
  // Whoever used it and may no longer is told so where it was open.
  const [opened, setOpened] = useState('')
  const isOpen = recordAccessible(table, reference, seat)
  // Setting state while rendering is allowed for a component's own state. The comparison ends it
  // after one extra pass; without it, React would render again and again.
  if (isOpen && opened !== key) setOpened(key)
  // Say shop A was open and the party leaves: access is gone, but `opened` is still A's key and
  // the panel stays. Shop B, seen only from afar, never had its key stored and gets the hint
  // below. One key is kept, so opening a second service replaces the first.
  if (isOpen || opened === key)
    return <MapServicePanel key={key} {...{ reference, table, slots }} close={onClose} titled={false} />
  return (
    <p className="hint">
      {reference.kind === 'property'
        ? 'Private property.'
        : "Viewing only. Using this needs the party to be here; the map doesn't grant remote access."}
    </p>
  )
}

/** The ways on from a record. */
function PlaceLinks(props: PlaceCardProps & { record: MapPlaceRecord }) {
  const { record, table, seat, map, maps, selectMap, linked } = props
  const { reference, label, targetMapId, entry } = record
  const { history } = useRouter()
  // Back is offered only on the record that the link led to. On another one, pressed later, it
  // would leave the map for no visible reason.
  const isLinked = linked !== undefined && sameRecordReference(linked, reference)
  const href = recordHref(table, record, seat)
  // Only a location can have maps of its own. They are picked from `maps`, so the ones that the
  // seat may not open get no button here. The current map is dropped below, as its button would
  // lead nowhere new.
  const inside = reference?.kind === 'location' ? mapsForLocation(maps, reference.id) : []
  return (
    <div className="map-place-links">
      {href && <ArrowLink href={href}>Open {label}</ArrowLink>}
      {isLinked && history.canGoBack() && (
        <Button variant="secondary" onClick={() => history.back()}>
          Back
        </Button>
      )}
      {targetMapId !== undefined && (
        <Button variant="secondary" onClick={() => selectMap(targetMapId, entry)}>
          Open map
        </Button>
      )}
      {inside
        .filter(({ id }) => id !== map.id)
        .map(({ id, name }) => (
          <Button key={id} variant="secondary" onClick={() => selectMap(id)}>
            Open {name}
          </Button>
        ))}
    </div>
  )
}

/** Copies the way to a place, and says so for as long as it is the one that is shown. */
function useCopyLink(map: MapRecord, reference: RecordReference | undefined) {
  // The link is resolved against the page's address, so that the copied text is complete and works
  // when pasted elsewhere. It also serves as the mark of which place a message belongs to.
  const address = reference ? new URL(mapRecordLink(map.id, reference), window.location.href).href : ''
  // Message and address are kept together; comparing the address on each render hides the message
  // once another place is shown.
  const [copied, setCopied] = useState({ address: '', text: '' })
  const copy = async () => {
    // Uses the address from the moment of the press. If copying ends after another place was
    // opened, the message doesn't appear under the wrong one.
    const tell = (text: string) => setCopied({ address, text })
    try {
      await copyText(address)
      tell('Link copied. It opens only for people who may see this place.')
    } catch {
      // When the clipboard refuses, the address itself goes into the message, to be copied by
      // hand.
      tell(`Copy this link: ${address}`)
    }
  }
  return { told: copied.address === address ? copied.text : '', copy: () => void copy() }
}

/** Where the DM has the record stand on this map, and who sees it there. */
function PinActions({ map, reference }: { map: MapRecord; reference: RecordReference }) {
  // A map without `connected` counts as having no pin.
  const pin = map.connected?.placements.find(({ record }) => sameRecordReference(record, reference))
  const placing = mapRecordLink(map.id, reference, 'place')
  // Without a pin there is nothing to change, only an offer to place one, and a location doesn't
  // get even that. A location that has a pin gets the actions below.
  if (!pin)
    return reference.kind === 'location' ? null : <TextLink href={placing}>Place exactly on {map.name}</TextLink>
  const isShown = pin.visibility === 'party'
  // Only `portrait` is tested, so a pin without a style counts as an icon pin, and the way back to
  // the icon writes undefined.
  const isPortrait = pin.style === 'portrait'
  // Each button hands over only the field it changes, and null to remove the pin.
  const change = (changes: Parameters<typeof pinSaveCommand>[2]) => pinSaveCommand(map, reference, changes, randomId)
  return (
    <section aria-label="DM · this pin" className="map-place-pin">
      <h3 className="caps hint">DM · this pin</h3>
      <div className="map-panel-actions">
        <WorldActionButton input={change({ visibility: isShown ? 'dm' : 'party' })}>
          {isShown ? 'Make pin DM only' : 'Let the party see this pin'}
        </WorldActionButton>
        {portraitPinKinds.includes(reference.kind) && (
          <WorldActionButton input={change({ style: isPortrait ? undefined : 'portrait' })}>
            {isPortrait ? 'Use icon pin' : 'Use portrait pin'}
          </WorldActionButton>
        )}
        <WorldActionButton input={change(null)}>Remove exact pin</WorldActionButton>
      </div>
      <TextLink href={placing}>Move pin</TextLink>
      <p className="small hint">
        {isShown ? 'Party can see this pin.' : 'Only you can see this pin.'} Moving a pin only changes where it is
        drawn. Removing it puts the record back at its location&rsquo;s anchor. Neither changes where it belongs.
      </p>
    </section>
  )
}

function MarkerActions({
  map,
  markerId,
  editMarker,
}: Pick<PlaceCardProps, 'map' | 'editMarker'> & { markerId: string }) {
  // Looked up by id on each render, so the commands carry the marker as it is now. If it was
  // removed while the card was open, the notice takes the place of the buttons.
  const marker = findById(map.markers, markerId)
  if (!marker) return <p role="status">Marker removed.</p>
  // Has to agree with `turnedMarker`: a marker at `party` is offered "Hide from players", and the
  // command turns it to `dm`.
  const isShown = marker.visibility === 'party'
  return (
    <section aria-label="DM · this marker" className="map-place-pin">
      <h3 className="caps hint">DM · this marker</h3>
      <div className="map-panel-actions">
        <Button variant="secondary" onClick={() => editMarker(marker)}>
          Edit or move marker
        </Button>
        <WorldActionButton input={changeMarker(map.id, marker, turnedMarker(marker))}>
          {isShown ? 'Hide from players' : 'Show to players'}
        </WorldActionButton>
        <Button variant="secondary" onClick={() => removeMarker(map.id, marker)}>
          Remove marker
        </Button>
      </div>
    </section>
  )
}

function Places(props: PlaceCardProps) {
  // The kind is part of each key, so equal ids of different kinds don't clash. Records with a
  // reference, and markers, have more to show on a card of their own; the others get their links
  // right in the list.
  const { records, onShow } = props
  return (
    <ul className="map-place-records">
      {records.map((record) => (
        <li key={`${record.kind}:${record.id}`}>
          <strong>{record.label}</strong>
          <span className="small hint">{record.kind}</span>
          {record.description && <p className="small">{record.description}</p>}
          {record.reference || record.kind === 'Marker' ? (
            <Button variant="secondary" onClick={() => onShow(record)}>
              Open in map
            </Button>
          ) : (
            <PlaceLinks {...props} record={record} />
          )}
        </li>
      ))}
    </ul>
  )
}
