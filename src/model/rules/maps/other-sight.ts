import { listChange } from '../../base/list-change.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { FogShape } from '../../records/world/fog.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { mapTabletopSettings, type MapWall } from '../../records/world/tabletop-settings.ts'
import { fogDiff, fogShapeBox, isInShape } from './fog.ts'
import { distance } from './distance.ts'
import { sameRecord } from './same-map.ts'
import { characterEyes, isPointVisible, type VisionSource } from './sight.ts'

/*
 * What a change does to what players see of a map's picture, asked at many points. What nobody sees is never taken for
 * something seen, or players could tell what the DM does there. What lies between the points shows in the next picture.
 */

/** A map in one state of the campaign. */
export interface Scene {
  table: CampaignTable
  map: MapRecord
}

/** Whether players see something else of a map than before. */
export function seesOther(was: Scene, now: Scene): boolean {
  const [eyesBefore, eyesAfter] = [eyesOf(was), eyesOf(now)]
  // Where they are the same, only what changed on the map is looked at.
  const eyes = sameRecord([...eyesBefore], [...eyesAfter]) ? eyesBefore : eyesAfter
  return (
    movedInSight(was.map, eyesBefore, eyes) ||
    movedInSight(now.map, eyes, eyesBefore) ||
    isSomewhere(was.map, now.map, eyesBefore, eyes, (before, after) => before !== after)
  )
}

/**
 * Whether something that players saw of a map is covered: until a new picture is there, they go on seeing the last. Steps
 * don't: what a character has just left, its player has seen anyway.
 */
export function coversMore(was: Scene, { map }: Pick<Scene, 'map'>): boolean {
  const eyes = eyesOf(was)
  return isSomewhere(was.map, map, eyes, eyes, (before, after) => before && !after)
}

/** The eyes that each picture is drawn for, in turn: whoever sees alone, or all together. */
type Eyes = ReadonlyMap<string, readonly VisionSource[]>

function eyesOf({ table, map }: Scene): Eyes {
  const { vision } = mapTabletopSettings(map)
  if (vision === 'off') return new Map([['', []]])
  const eyes = characterEyes(table, map)
  if (vision === 'party') return new Map([['', eyes]])
  return new Map(eyes.map(({ purseId }) => [purseId, eyes.filter((eye) => eye.purseId === purseId)]))
}

/** Whether a figure that others see stands where it didn't: that is no secret, and most steps show something new. */
function movedInSight(map: MapRecord, eyes: Eyes, others: Eyes): boolean {
  const known = new Set([...others.values()].flat().map(({ point: { x, y } }) => `${x} ${y}`))
  return [...eyes.values()]
    .flat()
    .some((eye) => !known.has(`${eye.point.x} ${eye.point.y}`) && isSeen(map, eye.point, [eye]))
}

const isSeen = (map: MapRecord, point: MapPoint, eyes: readonly VisionSource[] = []) =>
  isPointVisible(point, mapTabletopSettings(map), map.grid, eyes)

function isSomewhere(
  was: MapRecord,
  now: MapRecord,
  eyesBefore: Eyes,
  eyes: Eyes,
  isMeant: (before: boolean, after: boolean) => boolean,
): boolean {
  const [before, after] = [mapTabletopSettings(was), mapTabletopSettings(now)]
  if (before.vision !== after.vision) return true
  const isRepainted = was.image !== now.image || before.media?.sha256 !== after.media?.sha256
  const viewers = new Set([...eyesBefore.keys(), ...eyes.keys()])
  for (const point of changedPoints(was, now, isRepainted || eyes !== eyesBefore))
    for (const viewer of viewers) {
      const [saw, sees] = [isSeen(was, point, eyesBefore.get(viewer)), isSeen(now, point, eyes.get(viewer))]
      // Of another picture, everything is new, and nothing of the old one is left.
      if (isRepainted ? isMeant(saw, false) || isMeant(false, sees) : isMeant(saw, sees)) return true
    }
  return false
}

/** So many points lie across a map, and down. */
const across = 48
const acrossShape = 12
const mostShapes = 100

/** Points where a change may show: in and beside what is another than before, and all over the map where that reaches far. */
function* changedPoints(was: MapRecord, now: MapRecord, isAllOver: boolean): Generator<MapPoint> {
  const [before, after] = [mapTabletopSettings(was), mapTabletopSettings(now)]
  const { keep, add } = fogDiff(before.fog, after.fog)
  const shapes = [...add, ...before.fog.shapes.slice(keep)]
  const isFew = shapes.length <= mostShapes
  if (isFew) for (const shape of shapes) yield* pointsIn(shape)
  const hasOtherSight =
    after.vision !== 'off' &&
    !(['walls', 'lights', 'ambientLight'] as const).every((name) => sameRecord(before[name], after[name]))
  if (hasOtherSight) {
    const { added, removed } = listChange(before.walls, after.walls)
    for (const wall of [...added, ...removed]) yield* pointsBeside(wall)
  }
  const isOtherFog = before.fog.enabled !== after.fog.enabled || before.fog.base !== after.fog.base
  if (isAllOver || isOtherFog || !isFew || hasOtherSight || !sameRecord(was.grid, now.grid))
    yield* pointsAcross({ x0: 0, y0: 0, x1: 1, y1: 1 }, across)
}

function* pointsAcross({ x0, y0, x1, y1 }: ReturnType<typeof fogShapeBox>, count: number): Generator<MapPoint> {
  for (let row = 0.5; row < count; row += 1)
    for (let column = 0.5; column < count; column += 1)
      yield { x: x0 + ((x1 - x0) * column) / count, y: y0 + ((y1 - y0) * row) / count }
}

function* pointsIn(shape: FogShape): Generator<MapPoint> {
  if (shape.kind !== 'brush') {
    for (const point of pointsAcross(fogShapeBox(shape), acrossShape)) if (isInShape(point, shape)) yield point
    return
  }
  const { points, radius } = shape
  const rim = radius * 0.65
  for (const [place, to] of points.entries()) {
    const from = points[place - 1] ?? to
    const steps = Math.ceil(distance(to.x - from.x, to.y - from.y) / radius) || 1
    for (let step = 1; step <= steps; step += 1) {
      const [x, y] = [from.x + ((to.x - from.x) * step) / steps, from.y + ((to.y - from.y) * step) / steps]
      yield { x, y }
      for (const dx of [-rim, rim]) for (const dy of [-rim, rim]) yield { x: x + dx, y: y + dy }
    }
  }
}

/** Whatever a wall hides, it hides what lies right behind it. */
function* pointsBeside({ a, b }: MapWall): Generator<MapPoint> {
  const length = distance(b.x - a.x, b.y - a.y) || 1
  const [dx, dy] = [(b.y - a.y) / length, (a.x - b.x) / length]
  for (const part of [0.1, 0.5, 0.9])
    for (const aside of [-0.02, -0.004, 0.004, 0.02])
      yield { x: a.x + (b.x - a.x) * part + dx * aside, y: a.y + (b.y - a.y) * part + dy * aside }
}
