/*
 * Chooses the map to show and builds the page around it. The outer component narrows the
 * campaign's maps to those the seat may open, then renders either the open map or an empty state.
 * Map choice and placing state are created once there and handed down, so the viewport, its panels
 * and the place bar act on the same values. The DM's editor is a sibling of both branches and so
 * also works without a map; a saved map is selected in an effect after the editor has closed.
 * Secondary panels are loaded through dynamic imports.
 */
import { useNavigate } from '@tanstack/react-router'
import { Suspense, useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Journey } from '#model/records/party/journey.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { tabletopSessionOf } from '#model/records/world/tabletop-session.ts'
import { type RecordReference, recordReferenceKey } from '#model/records/world/record-reference.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { mapEntities } from '#model/rules/maps/map-record-entries.ts'
import { activeCombatOnMap } from '#model/rules/maps/movement.ts'
import { defaultMapForPlace, parentMapOf } from '#model/rules/maps/place-maps.ts'
import { accessibleMaps } from '#model/rules/maps/record-spots.ts'
import { isPartySplit } from '#model/rules/party/party-groups.ts'
import { journeysOf } from '#model/rules/travel/journeys.ts'
import { SyncStatusBanner } from '#shell/connection/sync-status-banner.tsx'
import type { Seat } from '#storage/device/seat.ts'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import { Button } from '#ui/controls/button.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { useDroppedFile } from '#ui/use-dropped-file.ts'
import type { ViewScope } from '../camera/view-memory.ts'
import { EmptyMapsWorkspace } from '../frame/empty-maps-workspace.tsx'
import type { MapSlots } from '../map-slots.ts'
import { TurnNotifier } from '../turns/turn-notifier.tsx'
import { markerRecords } from '../view/map-records.ts'
import { MapViewport } from '../view/map-viewport.tsx'
import { partyMemberPoints, partyPoint } from '../view/party-on-map.ts'
import type { TileMode } from './grid-panel.tsx'
import { type MapsAddress, recordToPin, withJourneyMap } from './maps-address.ts'
import { usePlacing } from './use-placing.ts'
import { PlayerDisplayButton } from '../display/player-display-button.tsx'
import { useShownMap } from './use-shown-map.ts'
import './workspace.css'

/**
 * Rendered for a DM with something to edit, and the import sits inside the function, so a player's
 * page never asks for this module.
 */
const MapEditor = lazyPart(
  async () => (await import('#maps/editor/map-editor.tsx')).MapEditor,
  'Opening the map editor…',
)

const PlayerViewPreview = lazyPart(
  async () => (await import('#maps/sight/player-view-preview.tsx')).PlayerViewPreview,
  'Preparing player visibility…',
)

/** What a panel asks for: it comes when the panel opens. */
const RecordPlacementForm = lazyPart(
  async () => (await import('#maps/connections/record-placement-form.tsx')).RecordPlacementForm,
)
const MapNavigation = lazyPart(async () => (await import('./map-navigation.tsx')).MapNavigation)
const PlacePinBar = lazyPart(async () => (await import('../place/place-pin-bar.tsx')).PlacePinBar)
const MapSessionBar = lazyPart(async () => (await import('#maps/map-session-bar.tsx')).MapSessionBar)
const FollowSetting = lazyPart(async () => (await import('../follow/follow-setting.tsx')).FollowSetting)
const SplitRuleForm = lazyPart(async () => (await import('../zones/split-rule-form.tsx')).SplitRuleForm)
const TravelSection = lazyPart(async () => (await import('../travel/travel-section.tsx')).TravelSection, '')
const SetupPanel = lazyPart(async () => (await import('./setup-panel.tsx')).SetupPanel)
const ThisMapSettings = lazyPart(async () => (await import('./map-settings.tsx')).ThisMapSettings)
const PartyLine = lazyPart(async () => (await import('./party-places.tsx')).PartyLine)
const PlacesLinks = lazyPart(async () => (await import('./party-places.tsx')).PlacesLinks)
const PlacesPanel = lazyPart(async () => (await import('./places-panel.tsx')).PlacesPanel)
/**
 * This and the next part come from one module, yet each needs its own entry because the loader
 * hands back a single component.
 */
const MovementNotice = lazyPart(async () => (await import('./scene-permissions.tsx')).MovementNotice)
const ScenePermissions = lazyPart(async () => (await import('./scene-permissions.tsx')).ScenePermissions)
const CombatSettings = lazyPart(async () => (await import('./grid-panel.tsx')).CombatSettings)

/** What a player hears of a journey, even before there is a map to see it on. */
const toldJourneys: ReadonlySet<Journey['status']> = new Set(['active', 'arrived', 'proposed', 'denied'])

interface MapsWorkspaceProps {
  table: CampaignTable
  seat: Seat
  scope: ViewScope
  address: MapsAddress
  slots: MapSlots
}

/** Decides which map is shown, and hands the view all that the campaign knows of it. */
export function MapsWorkspace({ table, seat, ...rest }: MapsWorkspaceProps) {
  // Everything below works with this derived address; the one in the props is not passed on.
  const address = withJourneyMap(table, rest.address)
  const [scope, setScope] = useState(rest.scope)
  // The scope object is held in state and replaced when its key changes, so a new object with the
  // same key leaves the old one in use. Setting state during render is allowed here because the
  // condition is false on the repeated render; without it the component would loop.
  if (scope.key !== rest.scope.key) setScope(rest.scope)
  const isDm = seat.role === 'dm'
  // Memoised so that the list keeps its identity while table and seat stay the same objects.
  const maps = useMemo(() => accessibleMaps(table, seat), [table, seat])
  const shown = useShownMap({ table, maps, seat, scope, address })
  const { map, select } = shown
  const placing = usePlacing(map, select)
  // Undefined means that the editor is closed. An object without a map means a new one, with or
  // without a file to start from, and an object with a map means changing that map.
  const [edited, setEdited] = useState<{ map?: MapRecord | undefined; file?: File }>()
  // The first argument is false for players and while an editor is open, so that a second file
  // dropped on the page doesn't take the place of the one being edited.
  useDroppedFile(isDm && !edited, (file) => setEdited({ file }))
  // Being undefined for players is also the signal further down: without it there is no button to
  // add a map and no setup panel.
  const edit = isDm ? (target?: MapRecord) => setEdited({ map: target }) : undefined
  // Kept as an object rather than a bare id: saving the same map twice makes two different
  // objects, so the effect below runs both times.
  const [saved, setSaved] = useState<{ mapId: string }>()
  // Called without an id it just closes the editor. With one, both state changes land in the same
  // render, so the editor is already unmounted when the effect selects the map.
  const closeEditor = (mapId?: string) => {
    setEdited(undefined)
    if (mapId !== undefined) setSaved({ mapId })
  }
  // Reads the current map and select without making them dependencies of the effect. If they were,
  // saving map A and then choosing map B would run the effect again and jump back to A.
  const openSaved = useEffectEvent(() => {
    if (saved && saved.mapId !== map?.id) select(saved.mapId)
  })
  // By then the editor is gone for good: it would ask whether its draft may be lost.
  useEffect(() => openSaved(), [saved])
  // Built here because both branches below show it; in the empty state its map is undefined.
  const thisMap = (
    <ThisMapSettings
      maps={shown.listed}
      map={map}
      kind={shown.kind}
      filter={shown.filter}
      select={select}
      edit={edit}
    />
  )
  // The editor is keyed by map id, or by 'new', so that editing another map mounts a fresh editor
  // instead of carrying over the state of the last one. Players without a map still get the travel
  // section when some journey has one of the told statuses.
  return (
    <>
      {map ? (
        <OpenMap
          {...{ table, seat, scope, address, slots: rest.slots, maps, map, shown, placing, thisMap }}
          edit={edit}
        />
      ) : (
        <EmptyMapsWorkspace
          dm={isDm}
          isPlacing={address.place !== undefined}
          onFile={(file) => setEdited({ file })}
          travel={
            !isDm &&
            journeysOf(table).some(({ status }) => toldJourneys.has(status)) && (
              <TravelSection table={table} seat={seat} hasMap={false} />
            )
          }
          settings={
            <div className="map-settings-part">
              <SyncStatusBanner compact />
              <Suspense>
                <PartyLine table={table} isDm={isDm} />
                {thisMap}
                <PlacesLinks isDm={isDm} />
              </Suspense>
            </div>
          }
        />
      )}
      {!isDm && map && <TurnNotifier shownMapId={map.id} />}
      {isDm && edited && (
        <MapEditor
          key={edited.map?.id ?? 'new'}
          map={edited.map}
          file={edited.file}
          table={table}
          close={closeEditor}
        />
      )}
    </>
  )
}

/**
 * Carries over what the outer component has worked out. The maps, shown and placing values must be
 * the ones made there: calling those hooks a second time would give separate state.
 */
interface OpenMapProps extends MapsWorkspaceProps {
  maps: readonly MapRecord[]
  map: MapRecord
  shown: ReturnType<typeof useShownMap>
  placing: ReturnType<typeof usePlacing>
  thisMap: React.ReactNode
  edit: ((map?: MapRecord) => void) | undefined
}

/**
 * Mounted only when there is a map, so its hooks can rely on one. It isn't keyed by map: its own
 * state, such as the choice of tiles, outlives a switch to another map, while forms that must
 * start afresh carry the map id as their key.
 */
function OpenMap({ table, seat, scope, address, slots, maps, map, shown, placing, thisMap, edit }: OpenMapProps) {
  const isDm = seat.role === 'dm'
  const { select } = shown
  // One object serves the viewport, the combat settings and the setup panel, so that they agree on
  // whether squares are shown.
  const tiles = useTileMode(table, map)
  // What stands still on the map stays the same object, whatever else happens in the campaign.
  const entities = useLedgerValue(useCallback((now: CampaignTable) => mapEntities(now, map, seat), [map, seat]))
  const party = partyPoint(table, map)
  const groupPins = isPartySplit(table) ? partyMemberPoints(table, map) : []
  // A split party may have pins for its members but no common point, so either one counts as being
  // shown.
  const showsParty = party !== undefined || groupPins.length > 0
  const parent = parentMapOf(maps, map)
  const navigate = useNavigate()
  // While the address names a record to pin, the place bar is shown and the placement kind is
  // 'place', whatever the placing state says.
  const pinned = recordToPin(table, seat, address)
  /** The bar's own draft is saved, or given up, by now. */
  const leavePin = (shownNow?: RecordReference) => {
    placing.stop()
    // Saving passes the pinned record, so the address goes on to name it; cancelling passes
    // nothing, and the record is left out.
    const record = shownNow && recordReferenceKey(shownNow)
    // The search is written from scratch instead of being spread from the old address, so a plan
    // or quest in it isn't carried along.
    void navigate({ to: '/maps', search: { map: map.id, ...(record && { record }) }, ignoreBlocker: true })
  }
  // A setup tool can be placing the same kind of thing. Without the check on the tool, the record
  // form would open and take a point meant for the setup panel.
  const isPlacingRecord = placing.kind === 'record' && !placing.tool
  // Two props need care. Searching other maps is passed as a function, so their entries are
  // gathered when it is called and not on each render. The placement kind has an order: a pinned
  // record wins, then a token without visible squares gives undefined, and otherwise the current
  // kind is used. With kind 'token' and tiles off, for example, the viewport gets no kind until
  // the grid is turned on.
  return (
    <MapViewport
      map={map}
      isLed={shown.isLed}
      maps={maps}
      table={table}
      viewScope={scope}
      slots={slots}
      entities={entities ?? []}
      searchOtherMaps={() =>
        maps
          .filter((other) => other !== map)
          .flatMap((other) =>
            [...mapEntities(table, other, seat), ...markerRecords(other, isDm)].map((record) => ({
              mapId: other.id,
              context: other.name,
              record,
            })),
          )
      }
      navigation={(close) => (
        <MapNavigation
          maps={shown.listed}
          map={map}
          select={(mapId) => (mapId === map.id ? close() : select(mapId))}
          back={shown.back}
          add={edit && (() => edit())}
        />
      )}
      parentMap={parent}
      goParent={() => parent && select(parent.id, undefined, shown.lastStep === parent.id)}
      selectMap={select}
      openLocation={(locationId) => {
        // The current map is left out, so that the search can't answer with the map that is
        // already open.
        const others = maps.filter((other) => other !== map)
        const found = defaultMapForPlace(others, locationId)
        if (found) select(found.id)
        // Tells the viewport whether a map was selected; false means that no other map stands for
        // this place.
        return found !== undefined
      }}
      settings={{
        thisMap,
        places: <PlacesPanel {...{ map, table, seat, placing, showsParty }} selectMap={select} />,
        players: (
          <>
            {isDm && <MovementNotice map={map} />}
            {isDm && <SplitRuleForm table={table} />}
            <FollowSetting table={table} seat={seat} />
            <SyncStatusBanner compact />
            <MapSessionBar map={map} playerDisplay={(shown) => <PlayerDisplayButton {...shown} />} />
            {isDm && <ScenePermissions key={map.id} map={map} table={table} />}
            {isDm && <PreviewSwitch map={map} table={table} />}
          </>
        ),
        connected: isDm && (
          <RecordPlacementForm
            key={map.id}
            map={map}
            table={table}
            reveal={isPlacingRecord}
            point={isPlacingRecord ? placing.point : undefined}
            begin={() => placing.begin('record')}
            done={placing.stop}
          />
        ),
        combat: <CombatSettings map={map} tiles={tiles} isDm={isDm} />,
      }}
      tileMode={tiles.isOn}
      toggleGrid={tiles.toggle}
      gridLocked={tiles.encounterView !== undefined}
      party={party}
      groupPins={groupPins}
      // Tokens are placed on squares that are seen.
      placementKind={pinned ? 'place' : placing.kind === 'token' && !tiles.isOn ? undefined : placing.kind}
      placeBar={
        pinned && (
          <PlacePinBar
            key={recordReferenceKey(pinned)}
            map={map}
            table={table}
            reference={pinned}
            point={placing.point}
            done={() => leavePin(pinned)}
            cancel={() => runWithContextGuard(() => leavePin())}
          />
        )
      }
      point={placing.point}
      onPlace={placing.setPoint}
      stopPlacing={placing.stop}
      setup={
        edit && {
          tool: placing.tool,
          arm: placing.arm,
          panel: <SetupPanel {...{ map, table, placing, tiles }} edit={() => edit(map)} />,
          // Calls setPoint with no point rather than stop, which is reserved for ending the
          // placing.
          closePanel: () => placing.setPoint(),
        }
      }
      entryPick={placing.entryPick}
      entryCamera={shown.entryCamera}
      openRecord={shown.openRecord}
      onRecordMissing={() => shown.setLost(true)}
      plan={address.plan}
      // Asked for again, it opens again.
      onPlanOpened={() => void navigate({ to: '/maps', search: { ...address, plan: undefined }, replace: true })}
      questId={address.quest}
      selectedToken={placing.token}
      onTokenSelect={placing.chooseToken}
      notice={shown.isLost ? "That place isn't on a map you can open." : ''}
      dismissNotice={() => shown.setLost(false)}
    />
  )
}

/** Each change of the map draws the preview anew: only who wants to look pays for that. */
function PreviewSwitch({ map, table }: { map: MapRecord; table: CampaignTable }) {
  const [isOn, setOn] = useState(false)
  // The ref is on the wrapper, which is there from the first render, so the effect can scroll to
  // it even while the preview is still loading.
  const part = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // Below the settings, nobody would see that it opened.
    if (isOn) part.current?.scrollIntoView({ block: 'start' })
  }, [isOn])
  return (
    <div ref={part} className="map-settings-part">
      <Button variant="outline" className="justify-self-start" aria-pressed={isOn} onClick={() => setOn(!isOn)}>
        Player-view preview
      </Button>
      {isOn && <PlayerViewPreview key={map.id} map={map} table={table} />}
    </div>
  )
}

/** Whether the map's squares are shown: a fight decides for everybody, else each screen for itself. */
function useTileMode(table: CampaignTable, map: MapRecord): TileMode {
  // This screen's own choice, on at first. It is left untouched while a shared view is in force
  // and counts again once that ends.
  const [isOwnOn, setOwnOn] = useState(true)
  const { presentation } = tabletopSessionOf(readWorld(table.journal.world))
  // A presentation of another map has no say over this one.
  const shown = presentation?.mapId === map.id ? presentation.mode : undefined
  // A fight on this map comes first; the presentation's mode is used when there is no fight or it
  // names no mode.
  const encounterView = activeCombatOnMap(table, map.id)?.mode ?? shown
  // A map without a grid never shows squares. With one, a shared mode of 'grid' gives true even if
  // the own choice is off, another shared mode gives false even if it is on, and without a shared
  // mode the own choice stands.
  return {
    isOn: map.grid !== undefined && (encounterView ? encounterView === 'grid' : isOwnOn),
    // Does nothing under a shared view. The same field locks the viewport's grid switch, so the
    // two conditions have to stay alike.
    toggle: () => !encounterView && setOwnOn(!isOwnOn),
    encounterView,
  }
}
