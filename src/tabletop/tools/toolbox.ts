import type { KeyboardEvent, ReactNode } from 'react'
import type { MapCamera, MapPoint } from '#model/records/world/map-point.ts'
import type { MapWall, TabletopSettings } from '#model/records/world/tabletop-settings.ts'
import type { Store } from '#platform/store.ts'
import type { BrushStroke } from './brush-stroke.ts'
import type { MapPress } from './map-press.ts'
import type { Placement } from './placement.ts'
import type { ToolDesk } from './scene-tool.ts'
import type { SceneToolId } from './tool-table.ts'
import type { GroupTools } from './use-group-tools.ts'
import type { TokenMoving } from './use-token-moving.ts'
import type { TokenSelection } from './use-token-selection.ts'

/**
 * All tools of a map, one of them in hand. The view feeds it presses and keys as points of the map, and draws what it gives
 * back. What changes while a pointer moves stands in stores: only what shows it listens.
 */
export interface Toolbox {
  tool: SceneToolId
  toolLabel: string
  /** False when an unsaved draft or the seat's rights object; after a yes to the question it runs again. */
  activateTool: (tool: SceneToolId) => boolean
  /** Drops every draft and goes back to selecting. */
  cancel: () => void
  press: MapPress
  /** A key on the map, with the point in the middle of what is seen. */
  keyboard: (event: KeyboardEvent, centre?: MapPoint) => boolean

  selection: TokenSelection
  moving: TokenMoving
  /** A group of tokens that is being set down. */
  group: GroupTools
  /** The character whose own token somebody is placing. */
  claim: { purseId: string; start: (purseId: string) => void; cancel: () => void }
  /** The measured distance with its unit; empty while nothing is measured. */
  measurement: Pick<Store<string>, 'read' | 'subscribe'>
  fog: {
    /** What the brush is painting. */
    stroke: Pick<Store<BrushStroke | undefined>, 'read' | 'subscribe'>
    /** Goes a step back, or forth again; false without a fog tool in hand. */
    step: (action: 'undo' | 'redo') => boolean
  }

  /** The active tool's settings. */
  contextControls: ReactNode
  /** What is going on, what went wrong, and how the room is. */
  feedback: ReactNode
  /** Lines drawn over the map, for the `PictureLayer`. */
  overlay: ReactNode
  /** Fog, walls, lights and areas of the whole map, for the DM's settings. */
  exploration: ReactNode

  /** How the map is played on, with every change that is on its way. */
  scene: TabletopSettings
  toggleDoor: (door: MapWall) => void
  /** This seat may lay areas on the map. */
  placesAreas: boolean
  views: {
    /** Sends the view to the players, or lets them open the map at all. */
    share: (view: MapCamera) => void
    /** Keeps the view with which the map opens. */
    saveInitial: (view: MapCamera) => void
  }
  /** What is done at a point at once, whatever tool is in hand. */
  menu: {
    measureFrom: (point: MapPoint) => void
    revealAround: (point: MapPoint) => void
    addLightAt: (point: MapPoint) => void
    claimAt: (purseId: string, point: MapPoint) => void
    /** Sets a group down. Where there is no room, the DM goes on pointing. */
    placeAt: (group: Omit<Placement, 'formation'>, point: MapPoint) => void
  }
  busy: boolean
  /** The one road of every command. */
  act: ToolDesk['act']
}
