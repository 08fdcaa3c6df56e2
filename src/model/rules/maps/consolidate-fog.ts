import { remembered } from '../../base/remembered.ts'
import type { FogShape, FogState } from '../../records/world/fog.ts'
import { type Box, boxAround, sideOf } from './geometry.ts'
import { cornersOf, mergeRectilinear, type Outline } from './merge-rectilinear.ts'
import { type Budget, overlaps, PaintedShape } from './painted-shape.ts'

export interface FogConsolidation {
  /** The very same fog when nothing can go. */
  fog: FogState
  /** How many shapes there were, and how many are left. */
  before: number
  after: number
  /** Shapes that no longer showed. */
  removed: number
  /** Shapes fewer by joining rectangles. */
  merged: number
}

const wholeMap: Box = { x0: 0, y0: 0, x1: 1, y1: 1 }

/**
 * Fewer shapes that reveal the same. The DM's device and the server compute it each for themselves, and must come to the
 * same shapes. However long it would take, it stops: then more shapes are left than need be.
 */
export const consolidateFog = remembered((fog: FogState): FogConsolidation => {
  const budget: Budget = { left: 6_000_000 }
  const shapes = fog.shapes.map((shape) => new PaintedShape(shape, budget))
  let { base } = fog
  for (let place = 0; place < shapes.length && budget.left > 0;) {
    if (isRedundant(shapes, place, base === 'revealed', budget)) shapes.splice(place, 1)
    else place += 1
  }
  const [first] = shapes
  if (first?.covers(wholeMap)) {
    base = first.reveal ? 'revealed' : 'concealed'
    shapes.shift()
  }
  const joined = joinRectangles(shapes)
  const [before, left, after] = [fog.shapes.length, shapes.length, joined.length]
  return {
    fog: after === before ? fog : { enabled: fog.enabled, base, shapes: joined },
    before,
    after,
    removed: before - left,
    merged: left - after,
  }
})

const mostLooks = 1500
const deepest = 9

/** Whether the map would look the same without a shape, as far as cells tell that are cut ever smaller. */
function isRedundant(shapes: readonly PaintedShape[], place: number, isRevealed: boolean, budget: Budget): boolean {
  const shape = shapes[place]
  if (!shape) return false
  const isNear = ({ reach }: PaintedShape) => overlaps(reach, shape.reach)
  const below = shapes.slice(0, place).filter(isNear).toReversed()
  const above = shapes.slice(place + 1).filter(isNear)

  const isSoBelow = (cell: Box): boolean => {
    for (const lower of below) {
      if (lower.reveal !== shape.reveal) {
        if (!lower.misses(cell)) return false
      } else if (lower.covers(cell)) return true
    }
    return isRevealed === shape.reveal
  }

  const { x0, y0, x1, y1 } = shape.box
  const clipped = { x0: Math.max(0, x0), y0: Math.max(0, y0), x1: Math.min(1, x1), y1: Math.min(1, y1) }
  const cells = clipped.x0 > clipped.x1 || clipped.y0 > clipped.y1 ? [] : [{ cell: clipped, depth: 0 }]
  for (let looks = 1; cells.length > 0; looks += 1) {
    if (budget.left <= 0 || looks > mostLooks) return false
    const next = cells.pop()
    if (!next) break
    const { cell, depth } = next
    if (shape.misses(cell) || above.some((upper) => upper.covers(cell)) || isSoBelow(cell)) continue
    if (depth === deepest) return false
    cells.push(...quartersOf(cell).map((quarter) => ({ cell: quarter, depth: depth + 1 })))
  }
  return true
}

function quartersOf({ x0, y0, x1, y1 }: Box): Box[] {
  const [x, y] = [(x0 + x1) / 2, (y0 + y1) / 2]
  return [
    { x0, y0, x1: x, y1: y },
    { x0: x, y0, x1, y1: y },
    { x0, y0: y, x1: x, y1 },
    { x0: x, y0: y, x1, y1 },
  ]
}

/** Shapes of one kind with nothing of the other between them, so that they can be painted together. */
interface Group {
  reveal: boolean
  members: { place: number; outline: Outline }[]
  box: Box
}

function joinRectangles(shapes: readonly PaintedShape[]): FogShape[] {
  const ids = new Set(shapes.map(({ shape }) => shape.id))
  const joined = new Map<number, FogShape[]>()
  for (const { reveal, members } of groupsOf(shapes)) {
    const outlines = members.length > 1 ? mergeRectilinear(members.map(({ outline }) => outline)) : undefined
    if (!outlines || outlines.length >= members.length) continue
    const hash = twoLaneHash(members.map(({ place }) => shapes[place]?.shape.id).join('|'))
    const merged = outlines.map((outline, index) => {
      const id = freeId(`fog-merged-${hash}-${index}`, ids)
      ids.add(id)
      return shapeOf(outline, { id, reveal })
    })
    for (const { place } of members) joined.set(place, place === members.at(-1)?.place ? merged : [])
  }
  return shapes.flatMap(({ shape }, place) => joined.get(place) ?? shape)
}

function groupsOf(shapes: readonly PaintedShape[]): Group[] {
  const groups: Group[] = []
  const open = new Map<boolean, Group>()
  for (const [place, { shape, reveal, reach }] of shapes.entries()) {
    const other = open.get(!reveal)
    if (other && overlaps(other.box, reach)) open.delete(!reveal)
    const outline = rectilinearOutline(shape)
    if (!outline) continue
    const group = open.get(reveal) ?? { reveal, members: [], box: reach }
    if (group.members.length === 0) groups.push(group)
    open.set(reveal, group)
    group.members.push({ place, outline })
    group.box = boxAround([
      { x: Math.min(group.box.x0, reach.x0), y: Math.min(group.box.y0, reach.y0) },
      { x: Math.max(group.box.x1, reach.x1), y: Math.max(group.box.y1, reach.y1) },
    ])
  }
  return groups
}

/** The corners of a shape that has only upright and level sides, and none that meet but neighbours. */
function rectilinearOutline(shape: FogShape): Outline | undefined {
  if (shape.kind === 'rectangle') {
    const box = boxAround([shape.a, shape.b])
    return box.x0 < box.x1 && box.y0 < box.y1 ? cornersOf(box) : undefined
  }
  if (shape.kind !== 'polygon') return undefined
  const { points } = shape
  const sides = points.map((point, place) => [points.at(place - 1) ?? point, point] as const)
  if (!sides.every(([a, b]) => a.x === b.x || a.y === b.y)) return undefined
  const boxes = sides.map((side) => boxAround(side))
  const isSimple = boxes.every((box, place) =>
    boxes.slice(place + 2).every((other, further) => {
      const areNeighbours = place === 0 && further === boxes.length - 3
      return areNeighbours || !overlaps(box, other)
    }),
  )
  const [origin] = points
  const area = origin ? sides.reduce((sum, [a, b]) => sum + sideOf(origin, a, b), 0) : 0
  return isSimple && area !== 0 ? points : undefined
}

function shapeOf(outline: Outline, fields: { id: string; reveal: boolean }): FogShape {
  if (outline.length !== 4) return { ...fields, kind: 'polygon', points: [...outline] }
  const { x0, y0, x1, y1 } = boxAround(outline)
  return { ...fields, kind: 'rectangle', a: { x: x0, y: y0 }, b: { x: x1, y: y1 } }
}

function freeId(id: string, taken: ReadonlySet<string>): string {
  let free = id
  for (let suffix = 1; taken.has(free); suffix += 1) free = `${id}-${suffix}`
  return free
}

/** 64 bits from two multiplying hashes, for ids that every device has to come to alike. */
function twoLaneHash(text: string): string {
  let [a, b] = [2_166_136_261, 16_777_619]
  for (let index = 0; index < text.length; index += 1) {
    const unit = text.charCodeAt(index)
    // Plain products of such numbers lose their last digits.
    a = Math.imul(a ^ unit, 16_777_619)
    b = Math.imul(b ^ unit, 1_540_483_477)
  }
  return (a >>> 0).toString(36) + (b >>> 0).toString(36)
}
