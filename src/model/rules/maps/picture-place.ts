import { clamp } from '../../base/clamp.ts'
import { z } from '../../base/schema.ts'
import { type FogShape, maxFogShapes } from '../../records/world/fog.ts'
import type { MapGrid } from '../../records/world/map-grid.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { TabletopSettings } from '../../records/world/tabletop-settings.ts'
import { expandedFogHistories, rebaseFogOnSave } from './fog.ts'
import { mostSquares } from './geometry.ts'

const side = z.number().min(-100).max(100)

/** Where a map's last picture lies on its next one, in shares of that: what stood on the one keeps its place. */
export const picturePlaceSchema = z.strictObject({ x: side, y: side, width: side.positive(), height: side.positive() })

export type PicturePlace = z.infer<typeof picturePlaceSchema>

export const wholePicture: PicturePlace = { x: 0, y: 0, width: 1, height: 1 }

/** The way back: where the next picture would lie on the last one. */
export function placeBack({ x, y, width, height }: PicturePlace): PicturePlace {
  return { x: -x / width, y: -y / height, width: 1 / width, height: 1 / height }
}

/** Where an area of the last picture lies on the next one, also beyond its edges. */
export function areaOnNextPicture<T extends PicturePlace>(area: T, { x, y, width, height }: PicturePlace): T {
  return {
    ...area,
    x: x + area.x * width,
    y: y + area.y * height,
    width: area.width * width,
    height: area.height * height,
  }
}

/**
 * A record with all its points where they were on the last picture. Whatever lies on a picture says so by `x` and `y`: what
 * maps come to hold one day needn't be named here.
 */
export function onNextPicture<T>(record: T, place: PicturePlace): T {
  return moved(record, place) as T
}

/** `hasRoom`: one stroke of a brush may become several. */
function moved(value: unknown, place: PicturePlace, hasRoom = true): unknown {
  if (Array.isArray(value))
    return value.flatMap((each) => (isBrush(each) ? brushStrokes(each, place, hasRoom) : [moved(each, place, hasRoom)]))
  if (typeof value !== 'object' || value === null) return value
  const fields: Record<string, unknown> = Object.fromEntries(
    // An entrance names the view of the map that it leads to.
    Object.entries(value).map(([name, field]) => [name, name === 'entry' ? field : moved(field, place, hasRoom)]),
  )
  const { x, y, r, width, height, zoom, aspect } = fields
  if (typeof aspect === 'number') fields.aspect = clamp((aspect * place.height) / place.width, 0.01, 100)
  if (typeof x !== 'number' || typeof y !== 'number') return fields
  // A view may reach beyond the picture.
  const [least, most] = typeof zoom === 'number' ? [-5, 5] : [0, 1]
  fields.x = clamp(place.x + x * place.width, least, most)
  fields.y = clamp(place.y + y * place.height, least, most)
  if (typeof zoom === 'number') fields.zoom = clamp(zoom / Math.max(place.width, place.height), 0.1, 8)
  if (typeof r === 'number') fields.r = Math.min(2, r * place.width)
  if (typeof width === 'number') fields.width = clamp(width * place.width, 0.01, 1)
  if (typeof height === 'number') fields.height = clamp(height * place.height, 0.01, 1)
  return fields
}

type Brush = Extract<FogShape, { kind: 'brush' }>

const isBrush = (value: unknown): value is Brush =>
  typeof value === 'object' && value !== null && 'kind' in value && value.kind === 'brush'

const mostPoints = 200

/**
 * A brush is as wide as high in shares of its picture. On one of other proportions it would be an oval: strokes beside it
 * make up for that. They never reveal more than before, nor hide less.
 */
function brushStrokes(brush: Brush, place: PicturePlace, hasRoom: boolean): Brush[] {
  const points = brush.points.map((point) => onNextPicture(point, place))
  const [rx, ry] = [brush.radius * place.width, brush.radius * place.height]
  const [long, short] = [Math.max(rx, ry), Math.min(rx, ry)]
  const sized = (radius: number) => clamp(radius, 0.001, 0.5)
  const middle = { ...brush, points, radius: sized(brush.reveal || hasRoom ? short : long) }
  if (long / short < 1.01 || !hasRoom) return [middle]
  const [aside, radius] = brush.reveal ? [(long ** 2 - short ** 2) / long, short ** 2 / long] : [long - short, short]
  const shifted = (by: number) =>
    points.map(({ x, y }) => ({ x: clamp(x + (rx > ry ? by : 0), 0, 1), y: clamp(y + (rx > ry ? 0 : by), 0, 1) }))
  const [one, other] = [shifted(aside), shifted(-aside)]
  const around = [...one, ...other.toReversed(), ...one.slice(0, 1)]
  const runs = around.length <= mostPoints ? [around] : [one, other]
  return [
    middle,
    ...runs.map((run, index) => ({ ...brush, id: `${brush.id}-${index + 1}`, points: run, radius: sized(radius) })),
  ]
}

/** A map as it is on a picture on which the last one lies there. Its squares go on to the new edges. */
export function mapOnNextPicture({ tabletop, ...map }: MapRecord, place: PicturePlace): MapRecord {
  const next = onNextPicture(map, place)
  return {
    ...next,
    ...(map.grid && next.grid && { grid: withMoreSquares(next.grid, map.grid) }),
    ...(tabletop && { tabletop: settingsOnNextPicture(tabletop, place) }),
  }
}

function settingsOnNextPicture(settings: TabletopSettings, place: PicturePlace): TabletopSettings {
  // Each step of the fog's history is told from the next one, and strokes may become several.
  const whole = expandedFogHistories(settings)
  const next = onNextPicture(whole, place)
  const hasRoom = [next.fog, ...next.fogUndo, ...next.fogRedo].every(
    (state) => !('shapes' in state) || state.shapes.length <= maxFogShapes,
  )
  const fitting = hasRoom ? next : (moved(whole, place, false) as TabletopSettings)
  return rebaseFogOnSave(fitting, fitting.fog)
}

function withMoreSquares(grid: MapGrid, before: MapGrid): MapGrid {
  const [x, width, columns] = longer([grid.x, grid.width, grid.columns], [before.x, before.width])
  const [y, height, rows] = longer([grid.y, grid.height, grid.rows], [before.y, before.height])
  return { ...grid, x, y, width, height, columns, rows }
}

/** Where a row of squares begins, how long it is and how many they are, once it goes on to the edges that it reached. */
function longer(
  [begin, length, count]: [number, number, number],
  [beginBefore, lengthBefore]: [number, number],
): [number, number, number] {
  const square = length / count
  const more = (room: number, roomBefore: number, most: number) =>
    roomBefore < lengthBefore / count ? clamp(Math.floor(room / square + 1e-6), 0, most) : 0
  const ahead = more(begin, beginBefore, mostSquares - count)
  const behind = more(1 - begin - length, 1 - beginBefore - lengthBefore, mostSquares - count - ahead)
  const at = Math.max(0, begin - ahead * square)
  return [at, Math.min(1 - at, length + (ahead + behind) * square), count + ahead + behind]
}
