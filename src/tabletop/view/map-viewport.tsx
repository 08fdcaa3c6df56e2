import { Hand, Layers, MousePointer2, Pencil, Ruler } from 'lucide-react'
import { type KeyboardEvent, useEffect, useEffectEvent, useMemo, useState } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import { sameRecordReference } from '#model/records/world/record-reference.ts'
import { tabletopSessionOf } from '#model/records/world/tabletop-session.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { type MapPlaceRecord, mapRecordKinds } from '#model/rules/maps/map-record-entries.ts'
import { tokenImagePoint } from '#model/rules/maps/tokens.ts'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import { LayersPanel, type ShownKinds } from '../frame/layers-panel.tsx'
import { MapLens } from '../frame/map-lens.tsx'
import { PlayRail, type RailTool, SetupBar } from '../frame/map-rail.tsx'
import { MapTitleBar } from '../frame/map-title-bar.tsx'
import { MapWorkspaceFrame } from '../frame/map-workspace-frame.tsx'
import { SettingsDrawer } from '../frame/settings-drawer.tsx'
import { SidePanel } from '../frame/side-panel.tsx'
import { useMapToolLayout } from '../frame/tool-layout.ts'
import { ToolNamesHint } from '../frame/tool-names-hint.tsx'
import { ToolOptions } from '../frame/tool-options.tsx'
import { useTitleBar } from '../frame/use-title-bar.ts'
import { usePersonalSketches } from '../sketches/use-personal-sketches.tsx'
import type { SceneToolId } from '../tools/scene-tools.ts'
import { useSceneTools } from '../tools/use-scene-tools.tsx'
import { type MapKeyActions, pressMapKey } from './map-keys.ts'
import { type FoundOnMaps, mapRecords, mapSubtitle, searchEntries } from './map-records.ts'
import { MapSurface } from './map-surface.tsx'
import { PlaceCard } from './place-card.tsx'
import type { RecordIcon } from './record-icons.tsx'
import { opensAtOnce, setupTools } from './setup-tools.ts'
import { ToolLine } from './tool-line.tsx'
import { useMapCamera } from './use-map-camera.ts'
import { viewSettings } from './view-settings.tsx'
import type { MapViewportProps, SetupTool } from './viewport-props.ts'
import './map-viewport.css'

const everyKind: ShownKinds = new Set(mapRecordKinds)
const noRecords: readonly MapPlaceRecord[] = []

/** One map as a seat sees it, with the tools and panels around it. */
export function MapViewport(props: MapViewportProps) {
  const { map, table, setup, placementKind, selectMap, stopPlacing, entryPick, parentMap, goParent } = props
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const { media, initialView, gridHidden, snap } = mapTabletopSettings(map)

  const [artwork, setArtwork] = useState<{ mapId: string; ratio: number }>()
  const told = artwork?.mapId === map.id ? artwork.ratio : undefined
  const ratio = media ? media.width / media.height : told
  const { camera: shared } = tabletopSessionOf(readWorld(table.journal.world))
  const sent = !isDm && shared?.mapId === map.id ? shared : undefined
  const asked = props.entryCamera?.mapId === map.id ? props.entryCamera : sent
  const { camera, isPlaced } = useMapCamera({
    mapId: map.id,
    ratio,
    asked,
    initialView,
    focus: props.party ?? props.groupPins[0]?.point,
    scope: props.viewScope,
  })
  const tools = useSceneTools({
    map,
    table,
    camera,
    selectedToken: props.selectedToken,
    onTokenSelect: props.onTokenSelect,
  })
  const sketches = usePersonalSketches(props.viewScope, map.id, camera)
  const bar = useTitleBar(map.id)
  const isPhone = useMapToolLayout() === 'phone'

  const [panel, setPanel] = useState<'settings' | 'layers'>()
  const [jump, setJump] = useState<{ group: string }>()
  const [hasOptions, setOptions] = useState(false)
  const [isHidden, setHidden] = useState(false)
  const [selected, setSelected] = useState(noRecords)
  const [shown, setShown] = useState(everyKind)
  const [isGridOn, setGridOn] = useState(true)
  const [announcement, announce] = useState('')
  const [shownMapId, setShownMapId] = useState(map.id)
  if (shownMapId !== map.id) {
    setShownMapId(map.id)
    setPanel(undefined)
    setSelected(noRecords)
  }

  const records = useMemo(() => mapRecords(props, isDm), [props, isDm])
  const focusMap = () => camera.element?.focus({ preventScroll: true })
  // Chosen from the settings, a point of the map is picked beside them: they wait.
  const isPicking = placementKind !== undefined && props.point === undefined
  const isSettingsOpen = panel === 'settings' && !isPicking
  const isSetupOpen = setup?.tool !== undefined && (props.point !== undefined || opensAtOnce(setup.tool))

  /** On a phone, a panel takes the lower half: what it tells of stays above it. */
  const lookAt = (point: MapPoint) => {
    const { viewport: room, camera: at } = camera.read()
    camera.centreOn(point, at.scale)
    if (isPhone) camera.panBy(0, -room.height * 0.27)
  }
  const showRecord = (record: MapPlaceRecord) => {
    lookAt(record.point)
    setSelected([record])
    setPanel(undefined)
    setOptions(false)
  }

  const takeTool = (tool: SceneToolId) => {
    if (!tools.activateTool(tool)) return
    stopPlacing()
    sketches.cancel()
    setPanel(undefined)
    setSelected(noRecords)
    setOptions(tool !== 'pan' && tool !== 'select')
    focusMap()
  }
  const selectTool = (tool: SceneToolId) => runWithContextGuard(() => takeTool(tool))
  const startSketching = () =>
    runWithContextGuard(() => {
      takeTool('pan')
      sketches.setActive(true)
      setOptions(true)
    })
  const arm = (tool: SetupTool) =>
    runWithContextGuard(() => {
      tools.cancel()
      sketches.cancel()
      setOptions(false)
      setPanel(undefined)
      setSelected(noRecords)
      setup?.arm(tool)
      focusMap()
    })
  const dropTool = () => {
    tools.cancel()
    sketches.cancel()
    setOptions(false)
    stopPlacing()
  }
  const toggle = (which: 'settings' | 'layers') => {
    setSelected(noRecords)
    setPanel(panel === which ? undefined : which)
  }
  const jumpTo = (group: string) => {
    setPanel('settings')
    setJump({ group })
  }
  const closePanel = (): boolean => {
    const isOpen = isSettingsOpen || isSetupOpen || panel !== undefined || selected.length > 0
    if (isSettingsOpen || (panel === 'layers' && !isSetupOpen)) setPanel(undefined)
    else if (isSetupOpen) runWithContextGuard(setup.closePanel)
    else setSelected(noRecords)
    if (isOpen) focusMap()
    return isOpen
  }

  const did = (action: () => void) => {
    action()
    return true
  }
  const isToolBusy = hasOptions || sketches.active || placementKind !== undefined || setup?.tool !== undefined
  const keyActions: MapKeyActions = {
    isDm,
    selectTool: (tool) => did(() => selectTool(tool)),
    sketch: () => did(startSketching),
    toggleLayers: () => did(() => toggle('layers')),
    arm: (tool) => setup !== undefined && did(() => arm(tool)),
    goParent: () => parentMap !== undefined && did(() => runWithContextGuard(goParent)),
    search: () =>
      did(() => {
        setHidden(false)
        bar.openSearch()
      }),
    toggleInterface: () => did(() => setHidden(!isHidden)),
    zoom: (factor) => did(() => camera.zoom(factor)),
    pan: (dx, dy) => did(() => camera.panBy(dx, dy)),
    fit: () => did(camera.fit),
    placeAtCentre: () => isPicking && did(() => props.onPlace(camera.centre())),
    escape: () => {
      if (bar.closeMenus() || closePanel()) return true
      if (isHidden) return did(() => setHidden(false))
      const isIdle = !isToolBusy && tools.tool === 'select' && !tools.claim.purseId && tools.selected.length === 0
      if (isIdle) return false
      dropTool()
      props.onTokenSelect('')
      return true
    },
  }
  const pressOnMap = (event: KeyboardEvent<HTMLElement>) => {
    const isOnMap = event.target === event.currentTarget
    if (event.key !== 'Escape' && tools.keyboard(event, camera.centre())) return
    // What stands on the map is pressed with Enter and Space.
    if (pressMapKey(event, isOnMap, keyActions)) event.preventDefault()
  }
  const pressOnPage = useEffectEvent((event: globalThis.KeyboardEvent) => {
    if (event.defaultPrevented || isTyped(event.target) || camera.element?.contains(event.target as Node)) return
    if (pressMapKey(event, false, keyActions)) event.preventDefault()
  })
  useEffect(() => {
    const listen = (event: globalThis.KeyboardEvent) => pressOnPage(event)
    document.addEventListener('keydown', listen)
    return () => document.removeEventListener('keydown', listen)
  }, [])

  const asks = props.openRecord?.mapId === map.id ? props.openRecord : undefined
  const [lastNonce, setLastNonce] = useState<string>()
  if (asks && asks.nonce !== lastNonce) {
    setLastNonce(asks.nonce)
    const found = records.find(({ reference }) => sameRecordReference(reference, asks.reference))
    setSelected(found ? [found] : noRecords)
    announce(found ? `Showing ${found.label} on ${map.name}` : '')
  }
  const isMissing =
    asks !== undefined && !records.some(({ reference }) => sameRecordReference(reference, asks.reference))
  const tellMissing = useEffectEvent(props.onRecordMissing)
  useEffect(() => {
    if (isMissing) tellMissing()
  }, [asks?.nonce, isMissing])

  const pressIcon = ({ records: here }: RecordIcon) => {
    if (sketches.active || isPicking || (tools.tool !== 'pan' && tools.tool !== 'select')) return
    const [only] = here
    runWithContextGuard(() => {
      if (here.length === 1 && only?.targetMapId) return selectMap(only.targetMapId, only.entry)
      if (here.length === 1 && only?.reference?.kind === 'location' && props.openLocation(only.reference.id)) return
      setSelected(here)
      setPanel(undefined)
      tools.choose('')
      if (isPhone && only) lookAt(only.point)
    })
  }

  const token = findById(map.tokens ?? [], tools.selected[0] ?? '')
  const centre = selected[0]?.point ?? (token && map.grid ? tokenImagePoint(map.grid, token) : props.party)
  const found = () => searchEntries(props, records)
  const selectFound = ({ mapId, place }: FoundOnMaps) => {
    if (mapId === map.id) return place && showRecord(place)
    return selectMap(mapId, place && { ...place.point, zoom: 1.5 })
  }

  const isSquared = map.grid !== undefined && props.tileMode
  const gridShown = isSquared && (props.gridLocked || (isGridOn && !gridHidden && snap))
  const toggleSquares = () => {
    if (!props.tileMode) props.toggleGrid()
    setGridOn(!(props.tileMode && isGridOn))
  }

  const armed = setupTools.find(({ tool }) => tool === setup?.tool)
  const armedText =
    armed &&
    (opensAtOnce(armed.tool)
      ? armed.name
      : props.point
        ? `${armed.name}: fill in its panel, or click the map to move the pin`
        : `${armed.name}: click the map to place it`)
  const toolText = armedText ?? (sketches.active ? 'Personal annotations' : tools.toolLabel)
  const isFree = !armed && !sketches.active
  const tool = (id: SceneToolId) => ({ pressed: isFree && tools.tool === id, onClick: () => selectTool(id) })
  const playTools: RailTool[] = [
    { id: 'pan', group: 'Move', label: 'Pan', shortcut: 'V', keys: 'V', icon: Hand, ...tool('pan') },
    {
      id: 'select',
      group: 'Move',
      label: 'Select / move',
      shortcut: 'S',
      keys: 'S',
      icon: MousePointer2,
      ...tool('select'),
    },
    { id: 'measure', group: 'Play', label: 'Measure', shortcut: 'M', keys: 'M', icon: Ruler, ...tool('measure') },
    {
      id: 'sketch',
      group: 'Play',
      label: 'Draw & notes',
      shortcut: 'D',
      keys: 'D',
      icon: Pencil,
      pressed: sketches.active,
      onClick: startSketching,
    },
    {
      id: 'layers',
      group: 'View',
      label: 'Layers',
      shortcut: 'L',
      keys: 'L',
      icon: Layers,
      expanded: panel === 'layers',
      controls: 'map-layers',
      onClick: () => toggle('layers'),
    },
  ]
  const setupRail = setupTools.map(({ tool: id, label, name, letter, group, icon }): RailTool => {
    const isArmed = setup?.tool === id
    return {
      id,
      group,
      label,
      name,
      shortcut: `⇧${letter}`,
      keys: `Shift+${letter}`,
      icon,
      ...(opensAtOnce(id) ? { expanded: isArmed } : { pressed: isArmed }),
      onClick: () => arm(id),
    }
  })

  return (
    <MapWorkspaceFrame
      title={map.name}
      interfaceHidden={isHidden}
      head={
        <MapTitleBar
          bar={bar}
          map={map}
          maps={props.maps}
          navigation={props.navigation}
          results={found}
          selectResult={selectFound}
          settingsOpen={isSettingsOpen}
          toggleSettings={() => toggle('settings')}
          hidden={isHidden}
          setHidden={setHidden}
          parent={parentMap}
          onBack={() => runWithContextGuard(goParent)}
          closePanel={closePanel}
          compactSearch={setup !== undefined}
          subtitle={mapSubtitle(props)}
        />
      }
      play={<PlayRail tools={playTools} />}
      setup={setup && <SetupBar tools={setupRail} />}
    >
      <MapSurface
        {...props}
        isDm={isDm}
        camera={camera}
        isPlaced={isPlaced}
        ratio={ratio}
        onRatio={(next) => setArtwork({ mapId: map.id, ratio: next })}
        tools={tools}
        sketches={sketches}
        records={records}
        selected={selected}
        shown={shown}
        gridShown={gridShown}
        isPlacing={placementKind !== undefined}
        onTap={(point) => {
          if (placementKind) return isInside(point) && props.onPlace(point)
          // A tap beside everything lets go of what was chosen.
          setSelected(noRecords)
          return tools.menu.selectOnly([])
        }}
        onPressIcon={pressIcon}
        onPressToken={(pressed, event) => {
          setSelected(noRecords)
          // A pointer's press was the tools' already.
          if (event.detail === 0) tools.choose(pressed.id, event.shiftKey)
        }}
        onKeyDown={pressOnMap}
      />
      <p role="status" className="sr-only">
        {announcement}
      </p>
      <SettingsDrawer
        open={isSettingsOpen}
        jump={jump}
        onClose={() => void closePanel()}
        groups={viewSettings({
          map,
          settings: props.settings,
          isDm,
          tools,
          currentView: camera.currentView,
          shown,
          setShown,
        })}
      />
      {setup && armed && isSetupOpen && (
        <SidePanel title={armed.name} closeLabel={`Close ${armed.name} panel`} onClose={() => void closePanel()}>
          {setup.panel}
        </SidePanel>
      )}
      {entryPick && (
        <SidePanel title="Pick the entry view" closeLabel="Cancel" onClose={entryPick.cancel}>
          <p>Entry view for {entryPick.label || 'the entrance'}</p>
          <p className="hint">Pan and zoom to what arriving players should see, then use this view.</p>
          <div className="map-panel-actions">
            <button type="button" className="btn btn--primary" onClick={() => entryPick.use(camera.currentView())}>
              Use this view
            </button>
            <button type="button" className="btn btn--quiet" onClick={entryPick.cancel}>
              Cancel
            </button>
          </div>
        </SidePanel>
      )}
      {panel === 'layers' && (
        <LayersPanel
          shown={shown}
          setShown={setShown}
          grid={map.grid && { shown: gridShown, locked: props.gridLocked, toggle: toggleSquares }}
          onMore={() => jumpTo('view')}
          onClose={() => void closePanel()}
        />
      )}
      {hasOptions && panel === undefined && (
        <ToolOptions
          title={sketches.active ? 'Draw & notes' : tools.toolLabel}
          onCancel={() => runWithContextGuard(dropTool)}
          onClose={() => {
            setOptions(false)
            focusMap()
          }}
        >
          {sketches.active ? sketches.controls : tools.contextControls}
        </ToolOptions>
      )}
      {selected.length > 0 && panel === undefined && (
        <PlaceCard records={selected} table={table} seat={seat} onClose={() => void closePanel()} />
      )}
      <ToolNamesHint />
      <div className="map-foot">
        <div className="map-foot-lines">
          {props.notice && (
            <p role="status" className="map-notice">
              {props.notice}
              <button type="button" className="link" onClick={props.dismissNotice}>
                Dismiss
              </button>
            </p>
          )}
          {tools.feedback}
          <ToolLine text={toolText} measurement={tools.measurement} />
        </div>
        <MapLens camera={camera} canCentre={centre !== undefined} onCentre={() => centre && camera.centreOn(centre)} />
      </div>
    </MapWorkspaceFrame>
  )
}

const isInside = ({ x, y }: MapPoint) => x >= 0 && x <= 1 && y >= 0 && y <= 1

/** Where somebody writes or answers, letters are letters. */
const isTyped = (target: EventTarget | null) =>
  target instanceof Element &&
  target.closest(
    'input, textarea, select, [contenteditable], [role="dialog"][aria-modal="true"], [role="alertdialog"], [role="listbox"], [role="menu"]',
  ) !== null
