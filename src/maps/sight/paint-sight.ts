import type { MapGrid } from '#model/records/world/map-grid.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { TabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { segmentDistance } from '#model/rules/maps/geometry.ts'
import type { VisionSource } from '#model/rules/maps/sight.ts'

export interface Size {
  width: number
  height: number
}

/** A part of the picture, in its pixels. */
export interface Area extends Size {
  x: number
  y: number
}

export interface SightScene extends Pick<TabletopSettings, 'ambientLight' | 'lights' | 'walls'> {
  grid: MapGrid
  sources: readonly VisionSource[]
}

type Surface = OffscreenCanvasRenderingContext2D

/** The part of the picture beyond which nobody sees anything. */
export function areaInSight({ grid, sources }: Pick<SightScene, 'grid' | 'sources'>, picture: Size): Area {
  const boxes = sources.map(({ point, rangeFeet, darkvisionFeet }) =>
    boxOf(discAround(point, Math.max(rangeFeet, darkvisionFeet), grid, picture)),
  )
  const left = Math.max(0, Math.floor(Math.min(...boxes.map(({ x }) => x))))
  const top = Math.max(0, Math.floor(Math.min(...boxes.map(({ y }) => y))))
  const right = Math.min(picture.width, Math.ceil(Math.max(...boxes.map(({ x, width }) => x + width))))
  const bottom = Math.min(picture.height, Math.ceil(Math.max(...boxes.map(({ y, height }) => y + height))))
  return { x: left, y: top, width: Math.max(0, right - left), height: Math.max(0, bottom - top) }
}

/**
 * Fills what these eyes see of an area, as the rules have it: within their range where there is light, within their
 * darkvision anywhere, and never behind a wall.
 */
export function paintSight(brush: Surface, picture: Size, area: Area, scene: SightScene): void {
  const { ambientLight, lights, sources, grid } = scene
  const walls = blockingWalls(scene.walls, picture)
  const disc = (at: MapPoint, feet: number) => discAround(at, feet, grid, picture)
  /** Paints what lies open to a point on a surface of its own, and adds it to what others see. */
  const addView = (onto: Surface, reach: Disc, fill: (view: Surface) => void) => {
    const box = within(boxOf(reach), area)
    if (box.width <= 0 || box.height <= 0) return
    const view = surfaceFor(box)
    view.translate(-box.x, -box.y)
    fill(view)
    hideBehindWalls(view, reach, walls, picture)
    onto.drawImage(view.canvas, box.x - area.x, box.y - area.y)
    // Its memory is free at once.
    view.canvas.width = 0
  }
  const lit = ambientLight ? undefined : surfaceFor(area)
  if (lit)
    for (const { at, radiusFeet, visible } of lights) {
      const shine = disc(at, radiusFeet)
      if (visible) addView(lit, shine, (view) => fillDisc(view, shine))
    }
  for (const { point, rangeFeet, darkvisionFeet } of sources) {
    const reach = disc(point, Math.max(rangeFeet, darkvisionFeet))
    addView(brush, reach, (view) => {
      if (!lit) return fillDisc(view, reach)
      view.save()
      view.beginPath()
      addDisc(view, disc(point, rangeFeet))
      view.clip()
      view.drawImage(lit.canvas, area.x, area.y)
      view.restore()
      if (darkvisionFeet > 0) fillDisc(view, disc(point, darkvisionFeet))
    })
  }
}

export function surfaceFor({ width, height }: Size): Surface {
  const surface = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })
  if (!surface) throw new Error('This device cannot render player visibility.')
  return surface
}

/** Drawn any wider, an ellipse loses its shape; on no picture does the difference show. */
const widest = 100_000

/** What lies within so many feet: an ellipse, where squares are no squares on the picture. */
interface Disc extends MapPoint {
  rx: number
  ry: number
}

function discAround({ x, y }: MapPoint, feet: number, grid: MapGrid, { width, height }: Size): Disc {
  const across = (grid.columns / grid.width) * grid.feetPerTile
  const down = (grid.rows / grid.height) * grid.feetPerTile
  const [rx, ry] = [(feet / across) * width, (feet / down) * height]
  return { x: x * width, y: y * height, rx: Math.min(widest, rx), ry: Math.min(widest, ry) }
}

const boxOf = ({ x, y, rx, ry }: Disc): Area => ({ x: x - rx, y: y - ry, width: rx * 2, height: ry * 2 })

/** Whole pixels of a box that lie in an area. */
function within(box: Area, area: Area): Area {
  const [x, y] = [Math.max(area.x, Math.floor(box.x)), Math.max(area.y, Math.floor(box.y))]
  const right = Math.min(area.x + area.width, Math.ceil(box.x + box.width))
  const bottom = Math.min(area.y + area.height, Math.ceil(box.y + box.height))
  return { x, y, width: right - x, height: bottom - y }
}

function addDisc(view: Surface, { x, y, rx, ry }: Disc): void {
  view.ellipse(x, y, rx, ry, 0, 0, Math.PI * 2)
}

function fillDisc(view: Surface, disc: Disc): void {
  view.beginPath()
  addDisc(view, disc)
  view.fill()
}

interface Wall {
  a: MapPoint
  b: MapPoint
}

const blockingWalls = (walls: TabletopSettings['walls'], { width, height }: Size): Wall[] =>
  walls
    .filter(({ open, blocksSight }) => !open && blocksSight)
    .map(({ a, b }) => ({ a: { x: a.x * width, y: a.y * height }, b: { x: b.x * width, y: b.y * height } }))

/** Half a pixel. By so much a shadow is wider than its wall, so that no wall is too thin to throw one. */
const margin = 0.5

/** An eye as near to a wall stands on it, and sees nothing. */
const touch = 1e-3

/** Erases what walls hide from a point. All shadows are one path: their soft edges leave no gap where walls meet. */
function hideBehindWalls(view: Surface, eye: Disc, walls: readonly Wall[], picture: Size): void {
  const { x, y, rx, ry } = eye
  const near = walls.filter(
    ({ a, b }) =>
      Math.min(a.x, b.x) < x + rx &&
      Math.max(a.x, b.x) > x - rx &&
      Math.min(a.y, b.y) < y + ry &&
      Math.max(a.y, b.y) > y - ry,
  )
  if (near.length === 0) return
  const far = 4 * (picture.width + picture.height)
  view.save()
  view.globalCompositeOperation = 'destination-out'
  view.beginPath()
  for (const { a, b } of near) {
    if (segmentDistance(eye, a, b) < touch) view.rect(x - far, y - far, far * 2, far * 2)
    else addShadow(view, eye, a, b, far)
  }
  view.fill()
  view.beginPath()
  for (const { a, b } of near) {
    view.moveTo(a.x, a.y)
    view.lineTo(b.x, b.y)
  }
  view.lineWidth = margin * 2
  view.lineCap = 'round'
  view.stroke()
  view.restore()
}

/** All shadows run the same way round, as do rectangles: where they overlap, they add up. */
function addShadow(view: Surface, eye: MapPoint, a: MapPoint, b: MapPoint, far: number): void {
  const [toA, toB] = [direction(eye, a), direction(eye, b)]
  if (toA.x * toB.y < toA.y * toB.x) return addShadow(view, eye, b, a, far)
  const [startX, startY] = [a.x + toA.y * margin, a.y - toA.x * margin]
  const [endX, endY] = [b.x - toB.y * margin, b.y + toB.x * margin]
  const middle = direction({ x: 0, y: 0 }, { x: toA.x + toB.x, y: toA.y + toB.y })
  view.moveTo(startX, startY)
  view.lineTo(startX + toA.x * far, startY + toA.y * far)
  // Without a corner between them, the shadow of a long wall would end where somebody still sees.
  view.lineTo(eye.x + middle.x * far * 2, eye.y + middle.y * far * 2)
  view.lineTo(endX + toB.x * far, endY + toB.y * far)
  view.lineTo(endX, endY)
  view.closePath()
}

function direction(from: MapPoint, to: MapPoint): MapPoint {
  const [x, y] = [to.x - from.x, to.y - from.y]
  const length = Math.sqrt(x * x + y * y)
  return { x: x / length, y: y / length }
}
