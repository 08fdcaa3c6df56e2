import { type MouseEvent, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { useIsPlayPaused } from '#ledger/use-room-state.ts'
import type { Journey } from '#model/records/party/journey.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapMarker } from '#model/records/world/map-record.ts'
import type { MapPlaceRecord } from '#model/rules/maps/map-record-entries.ts'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import { toScreen, type ViewportCamera } from '../camera/camera.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { setupTools } from '../frame/setup-tools.ts'
import { useMapToolLayout } from '../frame/tool-layout.ts'
import type { PartyPlacement } from '../groups/use-party-placement.tsx'
import type { MapPings } from '../pings/map-pings.ts'
import type { PersonalSketches } from '../sketches/use-personal-sketches.tsx'
import { type Placement, squareAt } from '../tools/placement.ts'
import type { SceneToolId } from '../tools/tool-table.ts'
import type { Toolbox } from '../tools/toolbox.ts'
import type { RecordIcon } from './record-icons.tsx'
import type { MapPanel, Panels } from './use-panels.ts'
import type { Travel } from './use-travel.ts'
import type { MapViewportProps, SetupTool } from './viewport-props.ts'

interface Hands {
  props: MapViewportProps
  camera: MapCameraControl
  tools: Toolbox
  sketches: PersonalSketches
  panels: Panels
  partyPlacement: PartyPlacement
  travel: Travel
  pings: MapPings
}

/** What a side panel covers of the map, and a little more. */
const widthBesidePanel = 400

/** What buttons, keys and presses on the map do. Nothing of it takes an unsaved draft away unasked. */
export function useViewActions({ props, camera, tools, sketches, panels, partyPlacement, travel, pings }: Hands) {
  const { setup, placementKind, point, stopPlacing, selectMap, openLocation } = props
  const { planner } = travel
  const isPhone = useMapToolLayout() === 'phone'
  const isSilent = useIsPlayPaused()
  const focusMap = () => camera.element?.focus({ preventScroll: true })
  /** A point of the map is waited for. */
  const isPicking = placementKind !== undefined && !point

  /** A form of the settings waits, hidden, for a point of the map; a tool's own panel isn't there yet. */
  const isFormWaiting = isPicking && setup?.tool === undefined

  /** On a phone, a panel takes the lower half: what it tells of stays above it. */
  const lookAt = (at: MapPoint) => {
    camera.centreOn(at)
    if (isPhone) camera.panBy(0, -camera.read().viewport.height * 0.27)
  }

  /** How the map lay before it made way for a panel, and how it has lain since. */
  const aside = useRef<{ from: ViewportCamera; to: ViewportCamera }>(undefined)

  /** On a phone, moves the map until a panel doesn't cover this any more. */
  const keepAbovePanel = (at: MapPoint) => {
    const { viewport, camera: before } = camera.read()
    const tooLow = toScreen(camera.read(), at).y - viewport.height * 0.3
    if (!isPhone || tooLow <= 0) return
    camera.panBy(0, -tooLow)
    const from = aside.current?.to === before ? aside.current.from : before
    aside.current = { from, to: camera.read().camera }
  }

  const isClear = panels.open === undefined && panels.records.length === 0 && !point
  const comeBack = useEffectEvent(() => {
    const { current } = aside
    aside.current = undefined
    // Unless somebody has moved it since.
    if (current?.to === camera.read().camera) camera.move(current.from)
  })
  useEffect(() => {
    if (isClear) comeBack()
  }, [isClear])
  // Whoever goes from a panel to another screen finds the map so, too: how it lies is kept after this.
  useLayoutEffect(() => () => comeBack(), [])

  /** The same beside a panel that is about to open. */
  const uncover = (at: MapPoint) => {
    const { viewport } = camera.read()
    const tooFar = toScreen(camera.read(), at).x - viewport.width + widthBesidePanel
    if (isPhone) keepAbovePanel(at)
    else if (tooFar > 0) camera.panBy(-tooFar, 0)
  }

  const place = (at: MapPoint) => {
    props.onPlace(at)
    if (setup?.tool) keepAbovePanel(at)
  }

  const takeTool = (tool: SceneToolId): boolean => {
    if (!tools.activateTool(tool)) return false
    stopPlacing()
    sketches.cancel()
    planner.finish()
    panels.close()
    // A phone has no room for a map to point at beside the colours, which stand among the settings, too.
    panels.showOptions(tool !== 'pan' && tool !== 'select' && !(isPhone && tool === 'ping'))
    focusMap()
    return true
  }

  const dropTool = () => {
    tools.cancel()
    sketches.cancel()
    planner.finish()
    stopPlacing()
    panels.showOptions(false)
  }

  const startRoute = (asked?: Journey, groupId?: string) =>
    runWithContextGuard(() => {
      if (takeTool('pan')) travel.startRoute(asked, groupId)
    })

  const startVoyage = (shipId: string) =>
    runWithContextGuard(() => {
      if (takeTool('pan')) planner.startVoyage(shipId)
    })

  const placeGroup = (group: Omit<Placement, 'formation'>) =>
    runWithContextGuard(() => {
      dropTool()
      panels.close()
      tools.group.start(group)
      focusMap()
    })

  const selectTool = (tool: SceneToolId) => runWithContextGuard(() => void takeTool(tool))

  /** Shows a point to the others, if there is a map. */
  const pingAt = ({ x, y }: MapPoint) => {
    if (!isSilent && x >= 0 && x <= 1 && y >= 0 && y <= 1) pings.send({ x, y })
  }

  /** A press on something that stands on the map: the spot is meant, or by keyboard the thing. */
  const pingUnder = ({ detail, clientX, clientY }: MouseEvent, thing: MapPoint) =>
    pingAt(detail === 0 ? thing : camera.toMapPoint(clientX, clientY))

  return {
    pingAt,
    pingUnder,
    /** Nobody plays: nobody would hear of pings. */
    isSilent,
    togglePinging: () => (tools.tool === 'ping' ? runWithContextGuard(dropTool) : selectTool('ping')),
    isPicking,
    isFormWaiting,
    placeGroup,
    /** By keyboard, where the middle of the map is pointed at. */
    placeParty: () =>
      !partyPlacement.isRunning && placeGroup({ ...partyPlacement.first(), at: squareAt(props.map, camera.centre()) }),
    toggleParty: () => (partyPlacement.isRunning ? void tools.group.stop() : placeGroup(partyPlacement.first())),
    /** Opens the inspector. A refused move waits there; only the form of a setup tool makes room for it. */
    inspect: (byKey = false) => {
      const open = () => panels.show('inspector', undefined, byKey)
      if (setup?.tool) runWithContextGuard(open)
      else open()
    },
    lookAt,
    keepAbovePanel,
    place,
    selectTool,
    startSketching: () =>
      runWithContextGuard(() => {
        if (!takeTool('pan')) return
        sketches.setActive(true)
        panels.showOptions(true)
      }),
    planRoute: () => (planner.isOpen ? planner.close() : startRoute()),
    startRoute,
    startVoyage,
    /** Opens a panel about a point of the map. */
    askAt: (panel: MapPanel, at: MapPoint) =>
      runWithContextGuard(() => {
        dropTool()
        panels.show(panel, at)
        if (panel === 'encounter') lookAt(at)
        else uncover(at)
      }),
    arm: (tool: SetupTool, at?: MapPoint, marker?: MapMarker) =>
      runWithContextGuard(() => {
        dropTool()
        panels.close()
        setup?.arm(tool, at, marker)
        focusMap()
      }),
    dropTool: () => runWithContextGuard(dropTool),
    showRecord: (record: MapPlaceRecord) => {
      lookAt(record.point)
      panels.showRecords([record])
    },
    pressIcon: ({ kind, records }: RecordIcon, event: MouseEvent) => {
      const { detail, clientX, clientY } = event
      if (tools.tool === 'ping') return records[0] && pingUnder(event, records[0].point)
      if (planner.isDrawing && records[0]) {
        // The way leads to a place that is tapped, and over everything else.
        const isPlace = kind === 'Location' || detail === 0
        return planner.tap(isPlace ? records[0].point : camera.toMapPoint(clientX, clientY))
      }
      if (planner.isOpen || sketches.active || isPicking || (tools.tool !== 'pan' && tools.tool !== 'select')) return
      const only = records.length === 1 ? records[0] : undefined
      runWithContextGuard(() => {
        if (only?.targetMapId !== undefined) return selectMap(only.targetMapId, only.entry)
        if (only?.reference?.kind === 'location' && openLocation(only.reference.id)) return undefined
        tools.selection.select([])
        panels.showRecords(records)
        return isPhone && records[0] && lookAt(records[0].point)
      })
    },
    /** Closes the topmost panel, and says whether there was one. */
    closePanel: (): boolean => {
      const opensAtOnce = setupTools.some(({ tool, opensPanel }) => opensPanel && tool === setup?.tool)
      const isSetupOpen = setup?.tool !== undefined && (opensAtOnce || point !== undefined)
      const isOpen = isSetupOpen || panels.open !== undefined || panels.records.length > 0
      if (planner.isOpen && !isOpen) {
        planner.close()
        return true
      }
      // A panel that needs no point is there for as long as its tool.
      if (isSetupOpen && panels.open === undefined) runWithContextGuard(opensAtOnce ? stopPlacing : setup.closePanel)
      else panels.close()
      if (isOpen) focusMap()
      return isOpen
    },
  }
}

export type ViewActions = ReturnType<typeof useViewActions>
