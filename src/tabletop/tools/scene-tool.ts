import type { ComponentType, KeyboardEvent } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { Store } from '#platform/store.ts'
import type { CommandOutcome } from '#rooms/command-outcome.ts'
import type { Sent } from '#shell/use-command-form.ts'
import type { Seat } from '#storage/device/seat.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import type { BrushStroke } from './brush-stroke.ts'
import type { SceneChanges } from './scene-changes.ts'
import type { Placement } from './placement.ts'
import type { ToolChoices } from './tool-choices.ts'
import type { TokenMoving } from './use-token-moving.ts'
import type { TokenSelection } from './use-token-selection.ts'

/** What is being drawn: the points so far, and where the pointer is. */
export interface ToolDraft {
  readonly points: readonly MapPoint[]
  readonly hover?: MapPoint | undefined
}

/** How a fight on the map goes, as players know it. */
export interface TurnStatus {
  combat: boolean
  myTurn: boolean
  /** Nobody acts yet. */
  waiting?: true
  /** The tokens of dead creatures, also once the fight is over. */
  fallen?: readonly string[] | undefined
  acting?: { tokenId: string; label: string } | undefined
}

/** What lies before a tool: the map as it is now, and what the tool may change. */
export interface ToolDesk {
  map: MapRecord
  table: CampaignTable
  seat: Seat
  turn: TurnStatus | undefined
  camera: MapCameraControl
  isBusy: boolean
  /** No token can be moved, also not once what is on its way is done. */
  isClosed: boolean
  /** Others play, or nobody does: nothing can be changed. */
  isLocked: boolean

  selection: TokenSelection
  moving: TokenMoving
  /** The character that waits for a place on the map. */
  claimed: string
  endClaim: () => void

  choices: Store<ToolChoices>
  /** How the map is played on, with what is on its way. */
  scene: SceneChanges['scene']
  /** Changes that at once; the next change needs not wait. */
  change: SceneChanges['change']
  /** Says what can't be done. */
  refuse: (text: string) => void

  draft: Store<ToolDraft>
  stroke: Store<BrushStroke | undefined>
  /** The wall or light whose row in a list is looked at. */
  pointed: Store<string>
  /** Goes from what was tapped on the map to its row. */
  leadTo: (id: string) => void
  /** A group that is being set down. */
  placing: Store<Placement | undefined>
  /** Goes back to selecting. */
  putAway: () => void
  /**
   * Sends what is built; what refuses to be built is told like any other refusal. What is heard of its success is empty
   * where the map tells more.
   */
  act: (command: Sent | (() => Sent), onSuccess?: (outcome: CommandOutcome) => void, doneText?: string) => void
}

/** What a press does until the pointer is lifted. */
export interface Press {
  drag?: (desk: ToolDesk, point: MapPoint) => void
  release: (desk: ToolDesk, point: MapPoint, isMoved: boolean) => void
  /** Takes back what it did at once. Only what can be taken back makes way for a pinch at any time. */
  undo?: (desk: ToolDesk) => void
}

export const isDmTool = ({ seat }: ToolDesk) => seat.role === 'dm'

/** A tool joins with one of these in `tool-table.ts`. */
export interface SceneTool {
  label: string
  /** Whether a seat may take it up; without it, everybody may. */
  isFor?: (desk: ToolDesk) => boolean
  /** It is put to use only while this seat may change something. */
  changesMap?: boolean
  /** What a press begins. Without anything, the press moves the map. */
  press?: (
    desk: ToolDesk,
    point: MapPoint,
    on: { tokenId?: string | undefined; additive: boolean },
  ) => Press | undefined
  /** Its draft follows the pointer. */
  hovers?: boolean
  /** The pointer goes over the map, pressed or not. */
  hover?: (desk: ToolDesk, point: MapPoint) => void
  /** A key on the map, with the point in the middle; true when it was taken. */
  key?: (desk: ToolDesk, event: KeyboardEvent, centre: MapPoint | undefined) => boolean
  /** Its row of settings. */
  Settings?: ComponentType<{ desk: ToolDesk }>
  /** Its lines on the `PictureLayer`. */
  Overlay?: ComponentType<{ desk: ToolDesk }>
}
