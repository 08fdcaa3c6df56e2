import type { MapPoint } from '#model/records/world/map-point.ts'
import { distance } from '#model/rules/maps/distance.ts'
import type { Store } from '#platform/store.ts'
import { shownSize, tapReach } from '../camera/camera.ts'
import type { Press, SceneTool, ToolDesk, ToolDraft } from './scene-tool.ts'

/** What the pointer does on the map, for the tool in hand. Each says whether the tool has the press. */
export interface MapPress {
  /** What the tool leaves alone moves the map. */
  down: (point: MapPoint, tokenId?: string, additive?: boolean) => boolean
  /** Pressed or not. */
  move: (point: MapPoint) => boolean
  up: (point: MapPoint) => boolean
  /**
   * Forgets the press that goes on, if there is one, and says so: something else opened under the finger, the system took it,
   * or somebody thinks better of it.
   */
  drop: () => boolean
  /** Says whether the press ends for a second finger, without a trace. `isEarly`: the first one has hardly moved. */
  makeWay: (isEarly: boolean) => boolean
}

/** A press that goes on. */
export interface BegunPress {
  readonly press: Press
  readonly start: MapPoint
  readonly isMoved: boolean
  /** What was drawn by earlier presses. */
  readonly drawn: ToolDraft
}

interface MapPressInput {
  desk: ToolDesk
  tool: SceneTool
  isUsable: boolean
  begun: Store<BegunPress | undefined>
  dropDrafts: () => void
}

export function mapPress({ desk, tool, isUsable, begun, dropDrafts }: MapPressInput): MapPress {
  const { draft, camera, selection } = desk
  const drop = () => {
    const now = begun.read()
    if (!now) return false
    dropDrafts()
    draft.write(now.drawn)
    return true
  }
  return {
    down(start, tokenId, additive = false) {
      const drawn = draft.read()
      const on = { tokenId, additive: additive || (selection.isAdding && tokenId !== undefined) }
      const press = isUsable ? tool.press?.(desk, start, on) : undefined
      begun.write(press && { press, start, isMoved: false, drawn })
      return press !== undefined
    },
    move(point) {
      if (tool.hovers) draft.write({ ...draft.read(), hover: point })
      tool.hover?.(desk, point)
      const now = begun.read()
      if (!now) return false
      const { start, press } = now
      const { width, height } = shownSize(camera.read())
      const way = distance((point.x - start.x) * width, (point.y - start.y) * height)
      if (!now.isMoved && way <= tapReach) return true
      if (!now.isMoved) begun.write({ ...now, isMoved: true })
      press.drag?.(desk, point)
      return true
    },
    up(point) {
      const now = begun.read()
      begun.write(undefined)
      now?.press.release(desk, point, now.isMoved)
      return now !== undefined
    },
    drop,
    makeWay(isEarly) {
      const undo = begun.read()?.press.undo
      if (!isEarly && !undo) return false
      drop()
      undo?.(desk)
      return true
    },
  }
}
