import type { PageLine } from './page-lines.ts'

/** Where the columns of a page begin, unless it has a single one; `size` is that of its text. */
export function findColumns(lines: readonly PageLine[], size: number): number[] | undefined {
  const body = lines.filter((line) => line.size > 0.7 * size && line.size < 1.25 * size)
  const long = body.filter(({ text }) => text.length > 15)
  const xs = lines.map(({ x }) => x)
  return detectColumns(long.length >= 4 ? long.map(({ x }) => x) : xs, xs) ?? shortColumn(body)
}

export function endOf({ x, width }: PageLine): number {
  return x + width
}

export function isBeside(line: PageLine, other: PageLine): boolean {
  return other.y < line.y + line.size && line.y < other.y + other.size
}

/** A last column may hold a line or two: nothing reaches over to them, and others stand beside. */
function shortColumn(lines: readonly PageLine[]): [left: number, right: number] | undefined {
  const left = Math.min(...lines.map(({ x }) => x))
  for (const line of lines.filter(({ x, text }) => x >= left + 120 && text.length > 15)) {
    const before = lines.filter(({ x }) => x < line.x - 2 * columnEdge)
    const right = Math.min(...lines.filter((other) => !before.includes(other)).map(({ x }) => x))
    if (before.every((other) => endOf(other) < right) && before.some((other) => isBeside(line, other)))
      return [left, right]
  }
  return undefined
}

/** How far apart lines of one column may begin. */
export const columnEdge = 28

/** Where columns begin, told by where the lines do. */
export function detectColumns(xs: readonly number[], all = xs): number[] | undefined {
  if (xs.length < 4) return undefined
  const clusters: { mean: number; count: number }[] = []
  for (const x of xs.toSorted((a, b) => a - b)) {
    const last = clusters.at(-1)
    if (!last || x - last.mean > columnEdge) clusters.push({ mean: x, count: 1 })
    else {
      last.mean = (last.mean * last.count + x) / (last.count + 1)
      last.count += 1
    }
  }
  let best = { score: 0, left: 0, right: 0, least: 0 }
  const frequent = clusters.filter(({ count }) => count >= 2)
  // Lines beside a large first letter may be more than those that begin at the column's edge.
  const startOf = (x: number) => frequent.find(({ mean }) => mean > x - 2 * columnEdge)?.mean ?? x
  for (const [index, left] of frequent.entries())
    for (const right of frequent.slice(index + 1)) {
      const distance = right.mean - left.mean
      const score = distance + 8 * (left.count + right.count)
      if (distance >= 120 && score > best.score)
        best = { score, left: left.mean, right: startOf(right.mean), least: Math.min(left.count, right.count) / 2 }
    }
  if (!best.score) return undefined

  // Columns are equally wide: there may be one between these two, and others beside them.
  const isNear = (x: number) => (other: number) => Math.abs(other - x) < columnEdge / 2
  const middle = clusters.find(({ mean, count }) => count >= best.least && isNear((best.left + best.right) / 2)(mean))
  const columns = middle ? [best.left, middle.mean, best.right] : [best.left, best.right]
  const step = (best.right - best.left) / (columns.length - 1)
  for (let next = best.right + step; all.some(isNear(next)); next += step) columns.push(next)
  for (let next = best.left - step; all.some(isNear(next)); next -= step) columns.unshift(next)
  return columns
}
