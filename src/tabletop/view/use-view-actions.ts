import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapPlaceRecord } from '#model/rules/maps/map-record-entries.ts'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { useMapToolLayout } from '../frame/tool-layout.ts'
import type { PartyPlacement } from '../groups/use-party-placement.tsx'
import type { PersonalSketches } from '../sketches/use-personal-sketches.tsx'
import type { Placement } from '../tools/placement.ts'
import type { SceneToolId, SceneTools } from '../tools/scene-tools.ts'
import type { RecordIcon } from './record-icons.tsx'
import type { Panels } from './use-panels.ts'
import type { MapViewportProps, SetupTool } from './viewport-props.ts'

interface Hands {
  props: MapViewportProps
  camera: MapCameraControl
  tools: SceneTools
  sketches: PersonalSketches
  panels: Panels
  partyPlacement: PartyPlacement
}

/** What buttons, keys and presses on the map do. Nothing of it takes an unsaved draft away unasked. */
export function useViewActions({ props, camera, tools, sketches, panels, partyPlacement }: Hands) {
  const { setup, placementKind, point, stopPlacing, selectMap, openLocation } = props
  const isPhone = useMapToolLayout() === 'phone'
  const focusMap = () => camera.element?.focus({ preventScroll: true })
  /** A point of the map is waited for. */
  const isPicking = placementKind !== undefined && !point

  /** On a phone, a panel takes the lower half: what it tells of stays above it. */
  const lookAt = (at: MapPoint) => {
    camera.centreOn(at)
    if (isPhone) camera.panBy(0, -camera.read().viewport.height * 0.27)
  }

  /** On a phone, moves the map until a panel doesn't cover this any more. */
  const keepAbovePanel = (at: MapPoint) => {
    if (!isPhone) return
    const { camera: now, fitted, viewport } = camera.read()
    const below = now.y + at.y * fitted.height * now.scale - viewport.height * 0.3
    if (below > 0) camera.panBy(0, -below)
  }

  const takeTool = (tool: SceneToolId): boolean => {
    if (!tools.activateTool(tool)) return false
    stopPlacing()
    sketches.cancel()
    panels.close()
    panels.showOptions(tool !== 'pan' && tool !== 'select')
    focusMap()
    return true
  }

  const dropTool = () => {
    tools.cancel()
    sketches.cancel()
    stopPlacing()
    panels.showOptions(false)
  }

  const placeGroup = (group: Omit<Placement, 'formation'>) =>
    runWithContextGuard(() => {
      dropTool()
      panels.close()
      tools.group.start(group)
      focusMap()
    })

  return {
    isPicking,
    placeGroup,
    placeParty: () => !partyPlacement.isRunning && placeGroup(partyPlacement.first()),
    toggleParty: () => (partyPlacement.isRunning ? void tools.group.stop() : placeGroup(partyPlacement.first())),
    /** Opens the inspector. A refused move waits there; only the form of a setup tool makes room for it. */
    inspect() {
      const open = () => panels.show('inspector')
      if (setup?.tool) runWithContextGuard(open)
      else open()
    },
    lookAt,
    keepAbovePanel,
    selectTool: (tool: SceneToolId) => runWithContextGuard(() => void takeTool(tool)),
    startSketching: () =>
      runWithContextGuard(() => {
        if (!takeTool('pan')) return
        sketches.setActive(true)
        panels.showOptions(true)
      }),
    arm: (tool: SetupTool) =>
      runWithContextGuard(() => {
        dropTool()
        panels.close()
        setup?.arm(tool)
        focusMap()
      }),
    dropTool: () => runWithContextGuard(dropTool),
    showRecord: (record: MapPlaceRecord) => {
      lookAt(record.point)
      panels.showRecords([record])
    },
    pressIcon: ({ records }: RecordIcon) => {
      if (sketches.active || isPicking || (tools.tool !== 'pan' && tools.tool !== 'select')) return
      const only = records.length === 1 ? records[0] : undefined
      runWithContextGuard(() => {
        if (only?.targetMapId !== undefined) return selectMap(only.targetMapId, only.entry)
        if (only?.reference?.kind === 'location' && openLocation(only.reference.id)) return undefined
        tools.menu.selectOnly([])
        panels.showRecords(records)
        return isPhone && records[0] && lookAt(records[0].point)
      })
    },
    /** Closes the topmost panel, and says whether there was one. */
    closePanel: (): boolean => {
      const isSetupOpen = setup?.tool !== undefined && point !== undefined
      const isOpen = isSetupOpen || panels.open !== undefined || panels.records.length > 0
      if (isSetupOpen && panels.open === undefined) runWithContextGuard(setup.closePanel)
      else panels.close()
      if (isOpen) focusMap()
      return isOpen
    },
  }
}

export type ViewActions = ReturnType<typeof useViewActions>
