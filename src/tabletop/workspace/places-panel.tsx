/*
 * Fills the places panel of an open map. For the DM, a button begins a kind of placement, a tap on
 * the map puts a point into the shared placing state, and the form for that kind appears here with
 * the point. Finishing a form or pressing the stop button ends the placing through the same state.
 * Players get the party line, travel, the register and the links without any of the forms.
 */
import { useState } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapCamera } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { PartyPositionForm } from '#maps/connections/party-position-form.tsx'
import { mapPlaceKey } from '#model/rules/world/place-keys.ts'
import type { Seat } from '#storage/device/seat.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import type { PlacementKind } from '../view/viewport-props.ts'
import { TravelSection } from '../travel/travel-section.tsx'
import { MapRegister } from './map-register.tsx'
import { PartyLine, PlacesLinks } from './party-places.tsx'
import { AnchorForm, MarkerForm } from './placing-forms.tsx'
import type { usePlacing } from './use-placing.ts'

/**
 * Taken from the hook's return type, so a change there shows up here as a type error.
 */
type Placing = ReturnType<typeof usePlacing>

interface PlacesPanelProps {
  map: MapRecord
  table: CampaignTable
  seat: Seat
  /**
   * Must be the object that the viewport uses too, or a tap on the map would never reach these
   * forms.
   */
  placing: Placing
  /** The map shows where the party is. */
  showsParty: boolean
  selectMap: (mapId: string, view?: MapCamera) => void
}

/** Where the party is, what stands on the map, and for the DM the ways to put it there. */
export function PlacesPanel(props: PlacesPanelProps) {
  const { map, table, seat, placing, showsParty } = props
  const isDm = seat.role === 'dm'
  // What a setup tool places has a panel of its own.
  const pointFor = (kind: PlacementKind) => (placing.kind === kind && !placing.tool ? placing.point : undefined)
  // The placing state has one kind at a time, so at most one of the two is defined. Both stay
  // undefined between pressing a button and tapping the map, which is why the forms appear only
  // after the tap.
  const [anchorPoint, markerPoint] = [pointFor('anchor'), pointFor('marker')]
  return (
    <div className="map-settings-part">
      <PartyLine table={table} isDm={isDm} showsParty={showsParty} />
      {isDm && (
        <>
          <PartyPositionForm
            key={map.id}
            map={map}
            table={table}
            point={pointFor('party')}
            begin={() => placing.begin('party')}
            done={placing.stop}
          />
          <FoldSection
            title="Place map markers & locations"
            reveal={placing.kind === 'marker' || placing.kind === 'anchor'}
          >
            <div className="map-forms">
              <PlacingButtons placing={placing} />
              {anchorPoint && <AnchorForm map={map} table={table} point={anchorPoint} done={placing.stop} />}
              {markerPoint && <MarkerForm map={map} point={markerPoint} done={placing.stop} />}
            </div>
          </FoldSection>
        </>
      )}
      {isDm && <ZonesButton table={table} mapId={map.id} />}
      <TravelSection table={table} seat={seat} />
      <MapRegister {...props} />
      <PlacesLinks isDm={isDm} />
    </div>
  )
}

/**
 * Partial on purpose: a kind without an entry, such as 'token', gets neither the hint nor the stop
 * button below.
 */
const placedThings: Readonly<Partial<Record<PlacementKind, string>>> = {
  anchor: 'a location anchor',
  party: 'the party',
  marker: 'a marker',
  record: 'a record or an entrance',
}

function PlacingButtons({ placing }: { placing: Placing }) {
  // Undefined both when nothing is being placed and when the kind has no wording here. The party
  // and records are included, so their placing can be stopped from here as well.
  const thing = placing.kind && placedThings[placing.kind]
  return (
    <div className="map-position">
      <Button variant="outline" onClick={() => placing.begin('marker')}>
        Choose marker position
      </Button>
      <Button variant="outline" onClick={() => placing.begin('anchor')}>
        Link location
      </Button>
      {thing && (
        <>
          <Button variant="ghost" onClick={placing.stop}>
            Stop placing
          </Button>
          <p role="status" className="small hint">
            Tap the map to place {thing}.
          </p>
        </>
      )}
    </div>
  )
}

const ZonesDialog = lazyPart(async () => (await import('../zones/zones-dialog.tsx')).ZonesDialog, 'Opening zones…')

/** Opens the zones at the place that a map shows. */
function ZonesButton({ table, mapId }: { table: CampaignTable; mapId: string }) {
  // The dialog is mounted only while open, so each opening starts from the zone key of the map
  // shown at that moment.
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <LinkButton className="justify-self-start" onClick={() => setOpen(true)}>
        Zones… (maps that count as one place)
      </LinkButton>
      {isOpen && <ZonesDialog table={table} open onOpenChange={setOpen} initialZone={mapPlaceKey(table, mapId)} />}
    </>
  )
}
