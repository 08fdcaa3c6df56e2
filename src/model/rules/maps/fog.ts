import { sameCanonical } from '../../base/canonical-json.ts'
import { must } from '../../base/refusal.ts'
import { remembered } from '../../base/remembered.ts'
import { utf8Length } from '../../base/text.ts'
import type { FogDiff, FogHistoryEntry, FogShape, FogState } from '../../records/world/fog.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import type { TabletopSettings } from '../../records/world/tabletop-settings.ts'
import { pointInPolygon, segmentDistance, slack } from './geometry.ts'

/** What lies within these lines, in image fractions. */
export interface Box {
  x0: number
  y0: number
  x1: number
  y1: number
}

/** The box around some points, wider by `margin` on every side. */
export function boxAround(points: readonly MapPoint[], margin = 0): Box {
  const box = { x0: Infinity, y0: Infinity, x1: -Infinity, y1: -Infinity }
  for (const { x, y } of points) {
    box.x0 = Math.min(box.x0, x - margin)
    box.y0 = Math.min(box.y0, y - margin)
    box.x1 = Math.max(box.x1, x + margin)
    box.y1 = Math.max(box.y1, y + margin)
  }
  return box
}

/** The box of what a shape covers. */
export const fogShapeBox = remembered((shape: FogShape): Box => {
  if (shape.kind === 'brush') return boxAround(shape.points, shape.radius)
  return boxAround(shape.kind === 'polygon' ? shape.points : [shape.a, shape.b])
})

export function fogShapeContains(point: MapPoint, shape: FogShape): boolean {
  const { x0, y0, x1, y1 } = fogShapeBox(shape)
  const isNear = point.x >= x0 - slack && point.x <= x1 + slack && point.y >= y0 - slack && point.y <= y1 + slack
  if (!isNear) return false
  switch (shape.kind) {
    case 'rectangle':
      return true
    case 'ellipse': {
      const [rx, ry] = [(x1 - x0) / 2, (y1 - y0) / 2]
      if (rx <= 0 || ry <= 0) return false
      const [dx, dy] = [(point.x - (x0 + x1) / 2) / rx, (point.y - (y0 + y1) / 2) / ry]
      return dx * dx + dy * dy <= 1 + slack
    }
    case 'polygon':
      return pointInPolygon(point, shape.points)
    case 'brush':
      return shape.points.some(
        (to, index) => segmentDistance(point, to, shape.points[index - 1] ?? to) <= shape.radius + slack,
      )
  }
}

/** Whether players have explored a point. The last shape over it decides, so the search goes back from there. */
export function isFogRevealed(point: MapPoint, { enabled, base, shapes }: FogState): boolean {
  if (!enabled) return true
  const last = shapes.findLast((shape) => fogShapeContains(point, shape))
  return last ? last.reveal : base === 'revealed'
}

/** The steps from one state of the fog to another. */
export function fogDiff(from: FogState, to: FogState): FogDiff {
  const changed = to.shapes.findIndex((shape, index) => !sameShape(shape, from.shapes[index]))
  const keep = changed < 0 ? to.shapes.length : changed
  return { kind: 'fog-diff', keep, add: to.shapes.slice(keep), enabled: to.enabled, base: to.base }
}

function sameShape(shape: FogShape, other: FogShape | undefined): boolean {
  return shape === other || (shape.id === other?.id && sameCanonical(shape, other))
}

export function applyFogDiff(current: FogState, entry: FogHistoryEntry): FogState {
  if (!('kind' in entry)) return entry
  const { keep, add, enabled, base } = entry
  must(keep <= current.shapes.length, 'This exploration history no longer matches the map. Refresh before undoing.')
  return { enabled, base, shapes: [...current.shapes.slice(0, keep), ...add] }
}

/** The whole state behind each entry. Each is told from the one after it, the last from `fog`. */
function expandHistory(fog: FogState, list: readonly FogHistoryEntry[]): FogState[] {
  const states: FogState[] = []
  let state = fog
  for (const entry of list.toReversed()) {
    state = applyFogDiff(state, entry)
    states.unshift(state)
  }
  return states
}

/** A history that was written against `base`, told from `fog` instead; as it is when it doesn't fit. */
export function rebaseFogHistory(
  fog: FogState,
  list: readonly FogHistoryEntry[],
  base: FogState = fog,
): FogHistoryEntry[] {
  const isCurrent = list.every((entry) => 'kind' in entry) && (base === fog || sameCanonical(base, fog))
  if (isCurrent) return [...list]
  try {
    const states = expandHistory(base, list)
    return states.map((state, index) => fogDiff(states[index + 1] ?? fog, state))
  } catch {
    return [...list]
  }
}

/** Settings as older clients hold them, with the whole fog at every step. */
export function expandedFogHistories(settings: TabletopSettings): TabletopSettings {
  const { fog, fogUndo, fogRedo } = settings
  if (![...fogUndo, ...fogRedo].some((entry) => 'kind' in entry)) return settings
  const expand = (list: readonly FogHistoryEntry[]) => {
    try {
      return expandHistory(fog, list)
    } catch {
      return []
    }
  }
  return { ...settings, fogUndo: expand(fogUndo), fogRedo: expand(fogRedo) }
}

/** Settings that are saved whole, with their history told from their own fog. */
export function rebaseFogOnSave(settings: TabletopSettings, base: FogState): TabletopSettings {
  const { fog, fogUndo, fogRedo } = settings
  return {
    ...settings,
    fogUndo: rebaseFogHistory(fog, fogUndo, base),
    fogRedo: rebaseFogHistory(fog, fogRedo, base),
  }
}

/** How much room the exploration takes in the campaign, in bytes. */
export function fogHistoryBytes({ fog, fogUndo, fogRedo }: TabletopSettings): number {
  return utf8Length(JSON.stringify({ fog, fogUndo, fogRedo }))
}
