import { sameCanonical } from '../../base/canonical-json.ts'
import { clamp } from '../../base/clamp.ts'
import { must } from '../../base/refusal.ts'
import { remembered } from '../../base/remembered.ts'
import { utf8Length } from '../../base/text.ts'
import type { FogDiff, FogHistoryEntry, FogShape, FogState } from '../../records/world/fog.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import type { TabletopSettings } from '../../records/world/tabletop-settings.ts'
import { slack } from './distance.ts'
import { type Box, boxAround, isNearLine, pointInPolygon } from './geometry.ts'

/** The box of what a shape covers. */
export function fogShapeBox(shape: FogShape): Box {
  if (shape.kind === 'brush') return boxAround(shape.points, shape.radius)
  return boxAround(shape.kind === 'polygon' ? shape.points : [shape.a, shape.b])
}

function isInBox({ x, y }: MapPoint, { x0, y0, x1, y1 }: Box): boolean {
  return x >= x0 - slack && x <= x1 + slack && y >= y0 - slack && y <= y1 + slack
}

/** Whether a shape contains a point of its box. */
export function isInShape(point: MapPoint, shape: FogShape): boolean {
  switch (shape.kind) {
    case 'rectangle':
      return true
    case 'ellipse': {
      const { a, b } = shape
      const [rx, ry] = [Math.abs(a.x - b.x) / 2, Math.abs(a.y - b.y) / 2]
      if (rx <= 0 || ry <= 0) return false
      const [dx, dy] = [(point.x - (a.x + b.x) / 2) / rx, (point.y - (a.y + b.y) / 2) / ry]
      return dx * dx + dy * dy <= 1 + slack
    }
    case 'polygon':
      return pointInPolygon(point, shape.points)
    case 'brush':
      return isNearLine(point, shape.points, shape.radius + slack)
  }
}

const boxed = remembered((shape: FogShape) => ({ ...fogShapeBox(shape), shape }))

/** A map is cut across into so many bands. What lies beyond its edges belongs to the first and the last. */
const bandCount = 64
const bandAt = (y: number) => clamp(Math.floor(y * bandCount), 0, bandCount - 1, 0)

/** For each band, the shapes that reach into it, from the last one on: a map's view asks of thousands of points. */
const bandsOf = remembered((shapes: readonly FogShape[]) => {
  const bands = Array.from({ length: bandCount }, (): ReturnType<typeof boxed>[] => [])
  for (const entry of shapes.map(boxed).toReversed()) {
    // A tap with a tool that spans an area covers nothing, as on every picture.
    if (entry.x0 === entry.x1 || entry.y0 === entry.y1) continue
    for (let band = bandAt(entry.y0 - slack); band <= bandAt(entry.y1 + slack); band += 1) bands[band]?.push(entry)
  }
  return bands
})

/** Whether there may be anything that players haven't explored. */
export function isFogHiding({ enabled, base, shapes }: FogState): boolean {
  return enabled && (base === 'concealed' || shapes.some((shape) => !shape.reveal))
}

/** Whether nothing was explored yet. */
export function isAllFog({ enabled, base, shapes }: FogState): boolean {
  return enabled && base === 'concealed' && !shapes.some((shape) => shape.reveal)
}

/** Whether players have explored a point. The last shape over it decides, so the search goes back from there. */
export function isFogRevealed(point: MapPoint, { enabled, base, shapes }: FogState): boolean {
  if (!enabled) return true
  for (const entry of bandsOf(shapes)[bandAt(point.y)] ?? [])
    if (isInBox(point, entry) && isInShape(point, entry.shape)) return entry.shape.reveal
  return base === 'revealed'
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

const bytesOf = remembered((value: object) => utf8Length(JSON.stringify(value)))

/** The bytes of a list, with a comma between its items. */
const listBytes = <T>(items: readonly T[], measure: (item: T) => number) =>
  items.reduce((sum, item) => sum + measure(item), Math.max(0, items.length - 1))

/** Shapes are measured once each: after a stroke, all others are the same as before. */
const entryBytes = (entry: FogHistoryEntry) =>
  'kind' in entry
    ? bytesOf({ ...entry, add: [] }) + listBytes(entry.add, bytesOf)
    : bytesOf({ ...entry, shapes: [] }) + listBytes(entry.shapes, bytesOf)

/** How much room the exploration takes in the campaign, in bytes of JSON. */
export function fogHistoryBytes({ fog, fogUndo, fogRedo }: TabletopSettings): number {
  const frame = bytesOf({ fog: 0, fogUndo: [], fogRedo: [] }) - 1
  return frame + entryBytes(fog) + listBytes(fogUndo, entryBytes) + listBytes(fogRedo, entryBytes)
}
