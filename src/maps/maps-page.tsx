/*
 * Puts the maps screen together: the address and the maps this seat may open decide which one is
 * shown, and header, library, view and forms all follow from it. Choosing a map changes the
 * address rather than a state, and the new address then selects the map. `OpenMap` holds the
 * placing of records and of the party, passing a point from `MapView` to the form that asked for
 * it. The editor sits beside all this and is mounted only for the DM.
 */
import { useNavigate } from '@tanstack/react-router'
import { Map as MapIcon } from 'lucide-react'
import { lazy, Suspense, useRef, useState } from 'react'
import { useLedgerState, useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { mapOpenToActor } from '#model/rules/maps/movement.ts'
import { connectedScenes, parentMapOf } from '#model/rules/maps/place-maps.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { Button } from '#ui/controls/button.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { PartyPositionForm } from './connections/party-position-form.tsx'
import { RecordPlacementForm } from './connections/record-placement-form.tsx'
import { MapLibrary } from './map-library.tsx'
import { MapSessionBar } from './map-session-bar.tsx'
import { MapView } from './map-view.tsx'
import { MapWays } from './map-ways.tsx'
import { askedMap, type MapsAddress, usualMap } from './shown-map.ts'
import './maps-page.css'

/**
 * Loaded when it is first rendered, so whoever never edits doesn't fetch it. `lazy` expects a
 * default export, hence the wrapping of the named one.
 */
const MapEditor = lazy(async () => ({ default: (await import('./editor/map-editor.tsx')).MapEditor }))

/** The campaign's maps: all of them in the library, and one open. */
export function MapsPage({ address }: { address: MapsAddress }) {
  const { ready, fault } = useLedgerState()
  const table = useLedgerValue((whole) => whole)
  const isDm = useSeat().role === 'dm'
  // Undefined means closed, an empty object means a new import, and an object with `map` means
  // editing that one. The map is the one from the moment of the click; later changes in the ledger
  // don't replace it here.
  const [edited, setEdited] = useState<{ map?: MapRecord }>()
  const maps = useOpenMaps(table)
  const map = useShownMap(table, maps, address)
  // Looked up among the maps open to this seat, not among all of the world's.
  const parent = map && parentMapOf(maps, map)
  const scenes = map ? connectedScenes(maps, map, isDm) : []
  const navigate = useNavigate()
  // Called without an id, it only closes the editor. With the id of another map than the one
  // shown, as after an import, it also goes there.
  const closeEditor = (savedId?: string) => {
    setEdited(undefined)
    // The editor's own draft is saved by now.
    if (savedId !== undefined && savedId !== map?.id)
      void navigate({ to: '/maps', search: { map: savedId }, ignoreBlocker: true })
  }
  return (
    <AppShell>
      <FeatureHeader
        eyebrow="Places & scenes"
        title={map?.name ?? 'Maps'}
        primary={
          isDm && (
            <>
              {map && (
                <Button variant="outline" onClick={() => setEdited({ map })}>
                  Edit map & anchors
                </Button>
              )}
              <Button onClick={() => setEdited({})}>Import map</Button>
            </>
          )
        }
      >
        {(parent || scenes.length > 0) && <MapWays parent={parent} scenes={scenes} />}
      </FeatureHeader>
      <div className="content maps-page">
        <ErrorLine>{fault}</ErrorLine>
        {!ready && !fault && <p role="status">Opening Maps…</p>}
        {ready && !map && (
          <EmptyState
            icon={<MapIcon className="ico" />}
            title="No map available"
            body={
              isDm
                ? 'Import your first map to begin exploring.'
                : 'The Dungeon Master has not shared an accessible map yet.'
            }
          />
        )}
        {table && address.record && !askedMap(table, maps, address) && (
          <p role="status">That place isn't on a map you can open.</p>
        )}
        {table && map && <OpenMap key={map.id} table={table} maps={maps} map={map} isDm={isDm} />}
      </div>
      {table && isDm && edited && (
        <Suspense fallback={<p role="status">Opening the map editor…</p>}>
          <MapEditor map={edited.map} table={table} close={closeEditor} />
        </Suspense>
      )}
    </AppShell>
  )
}

/** The maps that whoever sits here may open. */
function useOpenMaps(table: CampaignTable | undefined): readonly MapRecord[] {
  const seat = useSeat()
  if (!table) return []
  return readWorld(table.journal.world).maps.filter((map) => mapOpenToActor(table, map, seat))
}

/**
 * The map that an address opens stays open, whatever would be the first to open by now. One that it names comes back
 * with the map.
 */
function useShownMap(table: CampaignTable | undefined, maps: readonly MapRecord[], address: MapsAddress) {
  const [shown, setShown] = useState<{ address: string; mapId: string }>()
  // Compared as text, because a new address object with the same fields must count as the same
  // address.
  const asked = JSON.stringify(address)
  // Holds on to the earlier choice: if an empty address opened map A and map B would now be the
  // usual one, A stays. Once A is no longer open to this seat nothing is found, and the choice is
  // made afresh.
  const last = shown?.address === asked ? findById(maps, shown.mapId) : undefined
  const map =
    findById(maps, address.map ?? '') ?? last ?? (table && (askedMap(table, maps, address) ?? usualMap(table, maps)))
  // Set while rendering, which makes React run this component again at once. The comparison with
  // `last` ends that: in the next run both come from the same list and are the same object.
  if (map && map !== last) setShown({ address: asked, mapId: map.id })
  return map
}

interface OpenMapProps {
  table: CampaignTable
  maps: readonly MapRecord[]
  map: MapRecord
  isDm: boolean
}

function OpenMap({ table, maps, map, isDm }: OpenMapProps) {
  const navigate = useNavigate()
  // Goes through three stages: undefined while nothing is being placed, `of` alone while the map
  // waits for a point, and `of` with `at` once there is one. The key in `MapsPage` mounts this
  // anew for another map, so a point never carries over to it.
  const [point, setPoint] = useState<{ of: 'records' | 'party'; at?: MapPoint }>()
  const opener = useRef<Element>(null)
  const begin = (of: 'records' | 'party') => () => {
    // Has to be noted before the state changes, since `Aim` takes the focus as soon as it is
    // mounted.
    opener.current = document.activeElement
    setPoint({ of })
  }
  const pick = (at?: MapPoint) => {
    // Without a point, as after Escape, the whole state becomes undefined and the placing is over.
    // With one, `of` is kept so that the right form receives it.
    setPoint((last) => last && at && { ...last, at })
    // The form goes on where it was left, which on a phone is further down.
    if (opener.current instanceof HTMLElement) opener.current.focus()
  }
  // Both forms share one state, but only the one named in `of` sees the point. If the party form
  // begins while the record form has a point, the record form loses its own.
  const form = (of: 'records' | 'party') => ({
    map,
    table,
    point: point?.of === of ? point.at : undefined,
    begin: begin(of),
    // Takes the mark off the map.
    done: () => setPoint(undefined),
  })
  return (
    <>
      <MapLibrary maps={maps} currentId={map.id} select={(id) => void navigate({ to: '/maps', search: { map: id } })} />
      <div className="maps-open">
        <MapView map={map} table={table} point={point?.at} onPick={point && !point.at ? pick : undefined} />
        <div className="maps-beside">
          <MapSessionBar map={map} />
          {isDm && (
            <div>
              <RecordPlacementForm {...form('records')} />
              <PartyPositionForm {...form('party')} />
            </div>
          )}
        </div>
      </div>
    </>
  )
}
