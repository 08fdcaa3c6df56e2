import type { MapPoint } from '../../records/world/map-point.ts'
import type { Box } from './geometry.ts'

/** The points where a shape turns, one after the other. */
export type Outline = readonly MapPoint[]

const mostCells = 250_000

/** The lattice of all lines on which the outlines lie. */
interface Lattice {
  xs: number[]
  ys: number[]
  columns: number
  /** Which cells some outline covers, row by row. */
  covered: Uint8Array
}

/** A stretch of a cell's border from one crossing of lines to the next. */
interface Side {
  from: number
  to: number
}

/**
 * What several outlines of upright and level lines cover together, in as few as follow from their lattice; nothing when
 * that would be too fine. Every device and the server come to the same ones in the same order.
 */
export function mergeRectilinear(outlines: readonly Outline[]): Outline[] | undefined {
  const lattice = latticeOf(outlines)
  return lattice && componentsOf(lattice).flatMap((cells) => outlinesOf(lattice, cells))
}

function latticeOf(outlines: readonly Outline[]): Lattice | undefined {
  const lines = (axis: 'x' | 'y') =>
    [...new Set(outlines.flatMap((outline) => outline.map((point) => point[axis])))].toSorted((a, b) => a - b)
  const [xs, ys] = [lines('x'), lines('y')]
  const [columns, rows] = [xs.length - 1, ys.length - 1]
  if (columns < 1 || rows < 1 || columns * rows > mostCells) return undefined
  const lattice = { xs, ys, columns, covered: new Uint8Array(columns * rows) }
  const places = { x: placesOf(xs), y: placesOf(ys) }
  for (const outline of outlines) cover(lattice, outline, places)
  return lattice
}

const placesOf = (lines: readonly number[]) => new Map(lines.map((line, place) => [line, place]))

/** Marks what lies between the first and second upright line of a row, between the third and fourth … */
function cover({ columns, covered }: Lattice, outline: Outline, places: Record<'x' | 'y', Map<number, number>>): void {
  const crossed = new Map<number, number[]>()
  let from = outline.at(-1)
  for (const to of outline) {
    if (from && from.x === to.x) {
      const [column = 0, a = 0, b = 0] = [places.x.get(to.x), places.y.get(from.y), places.y.get(to.y)]
      for (let row = Math.min(a, b); row < Math.max(a, b); row += 1)
        crossed.set(row, [...(crossed.get(row) ?? []), column])
    }
    from = to
  }
  for (const [row, lines] of crossed) {
    lines.sort((a, b) => a - b)
    for (let place = 0; place + 1 < lines.length; place += 2)
      covered.fill(1, row * columns + (lines[place] ?? 0), row * columns + (lines[place + 1] ?? 0))
  }
}

/** The covered cells that hang together by their sides. */
function componentsOf({ columns, covered }: Lattice): number[][] {
  const visited = new Uint8Array(covered.length)
  const components: number[][] = []
  for (let start = 0; start < covered.length; start += 1) {
    if (!covered[start] || visited[start]) continue
    const cells: number[] = []
    const open = [start]
    visited[start] = 1
    for (let cell = open.pop(); cell !== undefined; cell = open.pop()) {
      cells.push(cell)
      const column = cell % columns
      const neighbours = [
        column + 1 < columns ? cell + 1 : -1,
        column > 0 ? cell - 1 : -1,
        cell + columns,
        cell - columns,
      ]
      for (const next of neighbours) {
        if (!covered[next] || visited[next]) continue
        visited[next] = 1
        open.push(next)
      }
    }
    components.push(cells)
  }
  return components
}

/** One outline around a component; one with holes, or that turns too often, is cut into rectangles. */
function outlinesOf(lattice: Lattice, cells: readonly number[]): Outline[] {
  const sides = sidesOf(lattice, cells)
  const traced = trace(sides)
  if (traced.length === sides.length) {
    const { xs, ys } = lattice
    const points = traced.map((vertex) => ({
      x: xs[vertex % xs.length] ?? 0,
      y: ys[Math.floor(vertex / xs.length)] ?? 0,
    }))
    const corners = points.filter((point, place) => {
      const [before, after] = [points.at(place - 1), points[(place + 1) % points.length]]
      const isBetween = (axis: 'x' | 'y') => before?.[axis] === point[axis] && after?.[axis] === point[axis]
      return !isBetween('x') && !isBetween('y')
    })
    if (corners.length >= 4 && corners.length <= 200) return [corners]
  }
  return rectanglesOf(lattice, cells)
}

/** The sides of the cells that have nothing of the component beyond them, so that it always lies on the same hand. */
function sidesOf({ xs, columns }: Lattice, cells: readonly number[]): Side[] {
  const inside = new Set(cells)
  return cells.flatMap((cell) => {
    const column = cell % columns
    const topLeft = Math.floor(cell / columns) * xs.length + column
    const [topRight, bottomLeft, bottomRight] = [topLeft + 1, topLeft + xs.length, topLeft + xs.length + 1]
    return [
      inside.has(cell - columns) ? [] : { from: topRight, to: topLeft },
      column > 0 && inside.has(cell - 1) ? [] : { from: topLeft, to: bottomLeft },
      inside.has(cell + columns) ? [] : { from: bottomLeft, to: bottomRight },
      column + 1 < columns && inside.has(cell + 1) ? [] : { from: bottomRight, to: topRight },
    ].flat()
  })
}

/** Walks along the sides from the first one until the way closes. */
function trace(sides: readonly Side[]): number[] {
  const leaving = new Map<number, number[]>()
  for (const { from, to } of sides.toReversed()) leaving.set(from, [...(leaving.get(from) ?? []), to])
  const start = sides[0]?.from
  const traced: number[] = []
  for (let vertex = start; vertex !== undefined;) {
    const next = leaving.get(vertex)?.pop()
    if (next !== undefined) traced.push(vertex)
    vertex = next === start ? undefined : next
  }
  return traced
}

interface Stretch {
  from: number
  to: number
  firstRow: number
  lastRow: number
}

/** Every row's stretches of cells; those that lie under each other from the same column to the same one are one. */
function rectanglesOf({ xs, ys, columns }: Lattice, cells: readonly number[]): Outline[] {
  const done: Stretch[] = []
  const held = new Map<string, Stretch>()
  const sorted = cells.toSorted((a, b) => a - b)
  for (let place = 0; place < sorted.length;) {
    const first = sorted[place] ?? 0
    const [row, from] = [Math.floor(first / columns), first % columns]
    let to = from
    for (; to < columns && sorted[place] === row * columns + to; to += 1) place += 1
    const key = `${from}-${to}`
    const above = held.get(key)
    if (above?.lastRow === row - 1) above.lastRow = row
    else {
      if (above) done.push(above)
      held.set(key, { from, to, firstRow: row, lastRow: row })
    }
  }
  return [...done, ...held.values()].map(({ from, to, firstRow, lastRow }) =>
    cornersOf({ x0: xs[from] ?? 0, y0: ys[firstRow] ?? 0, x1: xs[to] ?? 0, y1: ys[lastRow + 1] ?? 0 }),
  )
}

export function cornersOf({ x0, y0, x1, y1 }: Box): Outline {
  return [
    { x: x0, y: y0 },
    { x: x1, y: y0 },
    { x: x1, y: y1 },
    { x: x0, y: y1 },
  ]
}
