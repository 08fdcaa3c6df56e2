/*
 * Renders what lies over the edges of the map, out of hook results that the caller hands in.
 * `panels.open` holds one name at a time, so blocks that ask for different names can't show
 * together, and `isClear` keeps the tools' own panels for the time when no name is set. The place
 * cards, the entry view and the place bar hang on other values and can stand beside these. The
 * shared `close` runs `actions.closePanel`, while the tool options, the entry view and the
 * journeys' panels are closed in ways of their own.
 */
import { Suspense, useState } from 'react'
import { Button } from '#ui/controls/button.tsx'
import type { MapPlaceRecord } from '#model/rules/maps/map-record-entries.ts'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import type { Seat } from '#storage/device/seat.ts'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import type { MapCameraControl } from '../camera/map-camera.ts'
import type { ShownKinds } from '../frame/layers-panel.tsx'
import { settingsGroupOf, setupTools } from '../frame/setup-tools.ts'
import { SidePanel } from '../frame/side-panel.tsx'
import { ToolOptions } from '../frame/tool-options.tsx'
import type { GridMode } from '../grid-mode/use-grid-mode.tsx'
import type { PartyPlacement } from '../groups/use-party-placement.tsx'
import type { MapPings } from '../pings/map-pings.ts'
import { PingColorField } from '../pings/ping-layer.tsx'
import type { Here } from '../here/use-here.ts'
import type { QuestsOnMap } from '../quests/use-quests-on-map.ts'
import type { PersonalSketches } from '../sketches/use-personal-sketches.tsx'
import type { Toolbox } from '../tools/toolbox.ts'
import type { MapFight } from '../turns/use-map-fight.ts'
import { TravelPanels } from './travel-parts.tsx'
import type { Panels } from './use-panels.ts'
import type { Travel } from './use-travel.ts'
import type { ViewActions } from './use-view-actions.ts'
import type { MapViewportProps } from './viewport-props.ts'

/**
 * These modules have named exports, so each loader waits for its module and then hands over the
 * one component, not the module itself.
 */
const EncounterPanels = lazyPart(async () => (await import('../encounter/encounter-panels.tsx')).EncounterPanels, '')
const HereOnMap = lazyPart(async () => (await import('../here/here-on-map.tsx')).HereOnMap, '')
const LayersPanel = lazyPart(async () => (await import('../frame/layers-panel.tsx')).LayersPanel, '')
const MapInspector = lazyPart(async () => (await import('../inspector/map-inspector.tsx')).MapInspector, '')
const PlaceCard = lazyPart(async () => (await import('../place/place-card.tsx')).PlaceCard, '')
const InitiativePanel = lazyPart(async () => (await import('../turns/initiative-panel.tsx')).InitiativePanel, '')
const QuestsPanel = lazyPart(async () => (await import('../quests/quests-panel.tsx')).QuestsPanel, '')
const ViewSettings = lazyPart(async () => (await import('./view-settings.tsx')).ViewSettings, '')

export interface SidePanelsProps {
  props: MapViewportProps
  seat: Seat
  camera: MapCameraControl
  tools: Toolbox
  sketches: PersonalSketches
  /**
   * `open` is one name or undefined. `records` and `hasOptions` are kept apart from it, so an
   * undefined `open` doesn't mean that nothing is shown.
   */
  panels: Panels
  partyPlacement: PartyPlacement
  travel: Travel
  pings: MapPings
  fight: MapFight
  /**
   * While this is undefined the quests panel stays away, even if `panels.open` says 'quests'.
   */
  quests: QuestsOnMap | undefined
  /**
   * Not taken out by name below: it reaches `HereOnMap` through the spread of all these props, so
   * a new name here also changes what that panel receives.
   */
  here: Here
  /** All that stands on the map. */
  placed: readonly MapPlaceRecord[]
  actions: ViewActions
  shown: ShownKinds
  setShown: (shown: ShownKinds) => void
  /** Of a map that has squares. */
  gridMode: GridMode
  /**
   * Handed to `LayersPanel` as its `grid`, which therefore has to cope with undefined as well.
   */
  squares: { shown: boolean; locked: boolean; toggle: () => void } | undefined
}

/** The panels over the map's edge; at most one of those at the right is open. */
export function SidePanels(all: SidePanelsProps) {
  const {
    props,
    seat,
    camera,
    tools,
    sketches,
    panels,
    travel,
    pings,
    fight,
    quests,
    actions,
    shown,
    setShown,
    squares,
    partyPlacement,
    gridMode,
  } = all
  const { map, table, setup, entryPick } = props
  const isDm = seat.role === 'dm'
  // Undefined when no tool is set up, and also when the tool has no entry in `setupTools`; in both
  // cases the setup panel isn't rendered, whatever `setup.panel` holds.
  const armed = setupTools.find(({ tool }) => tool === setup?.tool)
  // `void` drops the result, so that callers get a plain handler that returns nothing.
  const close = () => void actions.closePanel()
  // While a form waits, `panels.open` can still say 'settings' though the settings are hidden.
  // `isClear` looks at `panels.open` alone, so the tools' panels don't slip into the gap.
  const isSettingsOpen = panels.open === 'settings' && !actions.isFormWaiting
  // Once opened, they are only hidden: a form that lets the DM choose a place on the map goes on afterwards.
  const [hasSettings, setHasSettings] = useState(isSettingsOpen)
  // Setting state while rendering makes React render again at once, before the children, so the
  // settings appear without an empty frame. The check for `!hasSettings` is what ends this:
  // without it each render would ask for another. Nothing sets the state back to false, so the
  // settings stay mounted as long as this component does.
  if (isSettingsOpen && !hasSettings) setHasSettings(true)
  // Guards the setup panel, the tool options, the route planner and the panel of the party's
  // placement, which would otherwise lie on top of a named panel.
  const isClear = panels.open === undefined
  // An opened record is a copy from the moment of opening, so the card looks up the present one
  // for each render. Both id and kind have to match: a marker and an entrance that share the id
  // 'a' remain two records. If the record is no longer among those placed, the card goes on with
  // the one that was opened.
  const asItIsNow = (record: MapPlaceRecord) =>
    all.placed.find(({ id, kind }) => id === record.id && kind === record.kind) ?? record
  // `props.placeBar` takes precedence over the place cards and the 'here' panel: both are left out
  // while it is there, but `panels` keeps its state, so they come back when the bar goes. The
  // entry view asks for neither `isClear` nor the bar.
  return (
    <>
      {hasSettings && (
        <ViewSettings
          open={isSettingsOpen}
          jump={panels.jump}
          onClose={close}
          settings={props.settings}
          currentView={camera.currentView}
          {...{ map, isDm, tools, pings, quests, shown, setShown }}
          placed={all.placed}
          onShow={actions.showRecord}
        />
      )}
      {setup && armed && isClear && (props.point || armed.opensPanel) && (
        // All at once, or its first field isn't there to get the focus.
        <Suspense>
          <SidePanel
            title={armed.name ?? armed.label}
            closeLabel={`Close ${armed.name ?? armed.label} panel`}
            asked={props.point ?? armed.tool}
            onClose={close}
          >
            {setup.panel}
            {/* Where the panel turns into another one, such as after a grid was added, this line would draw it to its end. */}
            <div className="grid justify-items-start gap-1 pt-3 [overflow-anchor:none]">
              <LinkButton onClick={() => runWithContextGuard(() => panels.openSettings(settingsGroupOf(armed.tool)))}>
                Related settings <span className="arrow">→</span>
              </LinkButton>
              {!armed.opensPanel && (
                <p className="small hint">
                  Press the map again to move the pin. Saving keeps the tool ready for the next one; “Select / move”
                  puts it away.
                </p>
              )}
            </div>
          </SidePanel>
        </Suspense>
      )}
      {entryPick && (
        <SidePanel title="Pick the entry view" closeLabel="Cancel" onClose={entryPick.cancel}>
          <p>Entry view for {entryPick.label || 'the entrance'}</p>
          <p className="hint">Pan and zoom to what arriving players should see, then use this view.</p>
          <div className="map-panel-actions">
            <Button onClick={() => entryPick.use(camera.currentView())}>Use this view</Button>
            <Button variant="secondary" onClick={entryPick.cancel}>
              Cancel
            </Button>
          </div>
        </SidePanel>
      )}
      {panels.open === 'layers' && (
        <LayersPanel
          shown={shown}
          setShown={setShown}
          grid={squares}
          gridMode={isDm && map.grid ? gridMode : undefined}
          quests={quests}
          onMore={() => panels.openSettings('view')}
          onClose={close}
        />
      )}
      {panels.open === 'quests' && quests && <QuestsPanel {...{ quests, map, table, isDm }} onClose={close} />}
      {panels.open === 'here' && !props.placeBar && <HereOnMap {...all} onClose={close} />}
      {panels.open === 'initiative' && (
        <InitiativePanel
          {...{ map, table }}
          isDm={isDm}
          fight={fight}
          openControls={() => panels.show('encounter')}
          onClose={close}
        />
      )}
      {panels.hasOptions && isClear && (
        <ToolOptions
          title={sketches.active ? 'Draw & notes' : tools.toolLabel}
          onCancel={actions.dropTool}
          onClose={() => panels.showOptions(false)}
        >
          {sketches.active ? sketches.controls : tools.contextControls}
          {tools.tool === 'ping' && <PingColorField pings={pings} name="Ping color for this tool" />}
        </ToolOptions>
      )}
      <TravelPanels {...{ props, seat, travel, panels }} isClear={isClear && panels.records.length === 0} />
      {panels.open === 'inspector' && (
        <MapInspector
          {...{ map, table, seat, tools, gridMode }}
          onShow={actions.keepAbovePanel}
          onEdited={panels.keepInspector}
          onSettings={() => panels.show('settings')}
          onClose={() => {
            // Closing the inspector also lets go of what was selected, whereas the way to select
            // more, below, closes it and keeps the selection.
            tools.selection.select([])
            close()
          }}
          onSelectMore={() => {
            // The selection is left as it is and further presses are to add to it, so only the
            // panel goes away.
            tools.selection.setAdding(true)
            close()
          }}
        />
      )}
      {isDm && !isClear && (
        <EncounterPanels {...{ props, panels, camera, tools, partyPlacement, fight }} onClose={close} />
      )}
      <Suspense>{isClear && partyPlacement.panel}</Suspense>
      {gridMode.dialog}
      {panels.records.length > 0 && !props.placeBar && (
        <PlaceCard
          records={panels.records.map(asItIsNow)}
          map={map}
          maps={props.maps}
          table={table}
          seat={seat}
          selectMap={props.selectMap}
          slots={props.slots}
          linked={props.openRecord?.mapId === map.id ? props.openRecord.reference : undefined}
          onShow={actions.showRecord}
          onClose={close}
          editMarker={(marker) => actions.arm('marker', marker, marker)}
        />
      )}
      <Suspense>{props.placeBar}</Suspense>
    </>
  )
}
