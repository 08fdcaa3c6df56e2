import type { KeyboardEvent, ReactNode } from 'react'
import type { MapCamera, MapPoint } from '#model/records/world/map-point.ts'
import type { SquarePosition } from '#model/records/world/square-position.ts'
import type { TabletopSession } from '#model/records/world/tabletop-session.ts'
import type { MapWall, TabletopSettings } from '#model/records/world/tabletop-settings.ts'
import type { Formation, PlacementPlan } from '#model/rules/maps/formation.ts'
import type { Store } from '#platform/store.ts'
import type { BrushStroke } from './brush-stroke.ts'
import type { Placement } from './placement.ts'
import type { ToolDesk } from './scene-tool.ts'

/** What a press on the map does. */
export type SceneToolId =
  | 'select'
  | 'pan'
  | 'measure'
  | 'place'
  | 'fog-brush'
  | 'fog-rectangle'
  | 'fog-polygon'
  | 'wall'
  | 'light'
  | 'template'
  | 'ping'

export interface TokenMove {
  readonly tokenId: string
  readonly before: SquarePosition
  readonly after: SquarePosition
}

export interface SelectionBox {
  readonly a: MapPoint
  readonly b: MapPoint
}

/** How a fight on the map goes, as players know it. */
export interface TurnStatus {
  combat: boolean
  myTurn: boolean
  acting?: { tokenId: string; label: string } | undefined
}

/**
 * The one controller behind every tool. The view feeds it presses and keys as points of the map, and draws what it gives
 * back. What changes while a pointer moves stands in stores: only what shows it listens.
 */
export interface SceneTools {
  tool: SceneToolId
  toolLabel: string
  /** False when an unsaved draft or the seat's rights object; after a yes to the question it runs again. */
  activateTool: (tool: SceneToolId) => boolean
  /** True when the controller takes the press: the map then stays where it is. */
  pointerDown: (point: MapPoint, tokenId?: string, additive?: boolean) => boolean
  pointerMove: (point: MapPoint) => boolean
  pointerUp: (point: MapPoint) => boolean
  /** A key on the map, with the point in the middle of what is seen. */
  keyboard: (event: KeyboardEvent, centre?: MapPoint) => boolean
  /** Selects a token from a list, or by keyboard. */
  choose: (tokenId: string, additive?: boolean) => void
  /** Forgets the press that goes on: a second finger came, or the system took the pointer. */
  dropPress: () => void
  /** Drops every draft and goes back to selecting. */
  cancel: () => void
  /** Lets go of a move that was refused, and says whether there was one. */
  dropRefused: () => boolean

  selected: readonly string[]
  /** Where the dragged tokens would stand. */
  moves: Store<readonly TokenMove[]>
  selectionBox: Store<SelectionBox | undefined>
  /** The measured distance with its unit; empty while nothing is measured. */
  measurement: Pick<Store<string>, 'read' | 'subscribe'>
  /** A token that somebody just tried to move out of turn. */
  notTurn: string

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
  /** What the fog brush is painting. */
  stroke: Pick<Store<BrushStroke | undefined>, 'read' | 'subscribe'>
  /** Goes a step back in the fog, or forth again; false without a fog tool in hand. */
  stepFog: (action: 'undo' | 'redo') => boolean
  toggleDoor: (door: MapWall) => void
  /** This seat may lay areas on the map. */
  placesAreas: boolean

  /** Sends the view to the players. */
  shareCamera: (view: MapCamera) => void
  /** Keeps the view with which the map opens. */
  saveInitialView: (view: MapCamera) => void
  menu: {
    measureFrom: (point: MapPoint) => void
    revealAround: (point: MapPoint) => void
    addLightAt: (point: MapPoint) => void
    selectOnly: (tokenIds: readonly string[]) => void
    claimAt: (purseId: string, point: MapPoint) => void
    /** Sets a group down at once. Where there is no room, the DM goes on pointing. */
    placeAt: (group: Omit<Placement, 'formation'>, point: MapPoint) => void
  }
  /** The character whose own token somebody is placing. */
  claim: { purseId: string; start: (purseId: string) => void; cancel: () => void }
  /** A group of tokens that is being set down. */
  group: GroupTools
  /** Moves tokens, or sends a refused move again. */
  moveTokens: (moves: readonly TokenMove[]) => void
  /** The DM moves tokens through walls. */
  ignoresWalls: boolean
  setIgnoresWalls: (on: boolean) => void
  /** On phones, each tap adds a token. */
  selectMode: boolean
  setSelectMode: (on: boolean) => void
  session: TabletopSession
  busy: boolean
  /** The one road of every command. */
  act: ToolDesk['act']
}

export interface GroupTools {
  placing: Store<Placement | undefined>
  /** Where everybody would stand. */
  plan: Pick<Store<PlacementPlan | undefined>, 'read' | 'subscribe'>
  /** Begins; without a formation of its own, the group stands as the party does. */
  start: (group: Omit<Placement, 'formation'>) => void
  /** Changes the formation, and says whether there is a group to set down. */
  form: (change: (formation: Formation) => Partial<Formation>) => boolean
  /** Says whether there was a group to set down. */
  stop: () => boolean
}
