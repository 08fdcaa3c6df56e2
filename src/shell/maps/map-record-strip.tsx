/*
 * Shows in one line on which maps a record stands, and links to them. The record's spots are read
 * from the ledger for the current seat; classifySpots sums them up, and titleOf and detailOf put
 * that into words for the DM or for a player. Several spots become a menu of maps, anything else
 * plain text. The DM gets a further link that opens a map for placing the pin.
 */
import { ChevronDown, MapPin } from 'lucide-react'
import { DropdownMenu } from 'radix-ui'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import type { RecordReference } from '#model/records/world/record-reference.ts'
import {
  accessibleMaps,
  bestMapForRecord,
  classifySpots,
  mapRecordLink,
  type RecordSpot,
  recordSpots,
  type RecordSpotSummary,
} from '#model/rules/maps/record-spots.ts'
import { ActionMenu } from '#ui/menus/action-menu.tsx'
import { AppLink } from '../links/app-link.tsx'
import { TextLink } from '../links/text-link.tsx'
import './map-record-strip.css'

interface MapRecordStripProps {
  reference: RecordReference
  /** Players needn't read that something is on no map. */
  hideUnplacedForPlayers?: boolean
}

/** Where a record is on the maps, with the way there; the DM can pin it to its spot. */
export function MapRecordStrip({ reference, hideUnplacedForPlayers = false }: MapRecordStripProps) {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const found = useLedgerValue((table) => {
    const spots = recordSpots(table, reference, seat)
    // The map for placing is the one with an exact pin, else the first that shows the record at
    // all. Only the DM gets a suggestion for a record that is on no map, as only the DM is offered
    // the link.
    const target =
      spots.find(({ exact }) => exact)?.map ??
      spots[0]?.map ??
      (isDm ? bestMapForRecord(table, reference, accessibleMaps(table, seat)) : undefined)
    return { spots, target }
  })
  // The selector returns an object even for a record without spots, so a missing value comes from
  // the hook and doesn't mean "not placed".
  if (!found) return null
  const { spots, target } = found
  const [first] = spots
  // The DM still gets the strip for an unplaced record, because the link for placing it stands
  // here.
  if (!first && !isDm && hideUnplacedForPlayers) return null
  const summary = classifySpots(spots)
  // The word fits the target chosen above: an exact pin is moved, a spot that is only approximate
  // is made exact, and a record without spots is placed for the first time.
  const placing = spots.some(({ exact }) => exact) ? 'Move pin' : first ? 'Place exactly' : 'Place on map'
  const title = <strong>{titleOf(summary, isDm)}</strong>
  const detail = <span className="map-strip-at">{detailOf(summary, isDm)}</span>
  return (
    <div role="group" aria-label="Map" className="map-strip">
      <MapPin className="ico" aria-hidden />
      {summary.kind === 'several' ? (
        <ActionMenu
          label="Choose a map"
          align="start"
          trigger={
            <button type="button" className="map-strip-maps">
              {title}
              <span className="read-aloud">. Choose a map:</span>
              <ChevronDown className="ico" aria-hidden />
              {detail}
            </button>
          }
        >
          <DropdownMenu.Label className="menu-label">Choose a map</DropdownMenu.Label>
          {spots.map(({ map, exact }) => (
            <DropdownMenu.Item key={map.id} asChild>
              <AppLink href={mapRecordLink(map.id, reference)} className="menu-item">
                {map.name} · {exact ? 'exact pin' : 'approximate'}
              </AppLink>
            </DropdownMenu.Item>
          ))}
        </ActionMenu>
      ) : (
        <p>
          {title} {detail}
        </p>
      )}
      {first && <TextLink href={mapRecordLink(first.map.id, reference)}>Show on map</TextLink>}
      {isDm && target && <TextLink href={mapRecordLink(target.id, reference, 'place')}>{placing}</TextLink>}
    </div>
  )
}

/**
 * Under "approximate" and "placed", a player reads the same title; the difference is put into
 * words for the DM.
 */
function titleOf({ kind, spots }: RecordSpotSummary, isDm: boolean): string {
  switch (kind) {
    case 'none':
      return isDm ? 'Not placed' : 'No map location'
    case 'several':
      return `On ${countOf(spots.length, 'map')}`
    case 'dm-only':
      return 'Placed · DM only'
    case 'approximate':
      return isDm ? 'Approximate' : 'On the map'
    case 'placed':
      return isDm ? 'Placed' : 'On the map'
  }
}

/**
 * One map within the list of several, such as "Vale (approximate, DM only)".
 */
const spotText = ({ map, exact, dmOnly }: RecordSpot) =>
  `${map.name} (${exact ? 'exact' : 'approximate'}${dmOnly ? ', DM only' : ''})`

function detailOf({ kind, spots }: RecordSpotSummary, isDm: boolean): string {
  // Without spots there is no name; the empty text keeps "undefined" out of the sentences below.
  const name = spots[0]?.map.name ?? ''
  if (kind === 'none') return isDm ? 'Not on any map yet.' : ''
  if (kind === 'several') return spots.map(spotText).join(' · ')
  if (kind === 'dm-only') return `${name} · players can't see this pin`
  return kind === 'approximate' ? `${name} · shown at its location` : name
}
