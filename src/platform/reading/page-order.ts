import { median, type PageLine } from './page-lines.ts'

export function isPageNumber(text: string): boolean {
  return /^\d{1,4}$/.test(text)
}

/** The lines of one page as they are read: down the left column, then the right, between the lines that span both. */
export function orderPageLines(lines: readonly PageLine[], pageWidth: number): PageLine[] {
  const foot = lines.reduce((lowest, { y }) => Math.min(lowest, y), Infinity)
  const kept = mergeDropCaps(lines).filter(({ text, y }) => !(y === foot && isPageNumber(text)))
  const size = median(kept.map((line) => line.size)) || 10
  const body = kept.filter((line) => line.size > 0.7 * size && line.size < 1.25 * size && line.text.length > 15)
  const columns = detectColumns((body.length >= 4 ? body : kept).map(({ x }) => x))
  if (!columns) return kept.toSorted((a, b) => b.y - a.y || a.x - b.x)

  const [left, right] = columns
  const spans = (line: PageLine) => {
    const [end, centre] = [line.x + line.width, line.x + line.width / 2]
    const startsColumn = Math.abs(line.x - left) < 56 || Math.abs(line.x - right) < 56
    const isCentred = !startsColumn && line.width > 80 && centre > left + 70 && centre < right + 30
    return isCentred || line.width > 0.62 * pageWidth || (line.x < left + 24 && end > right + 16)
  }
  const isLeft = ({ x }: PageLine) => x < (left + right) / 2
  const sorted = kept.toSorted((a, b) => b.y - a.y)
  const beside = sorted.filter((line) => !spans(line))
  const ordered: PageLine[] = []
  let top = Infinity
  for (const spanning of [...sorted.filter(spans), undefined]) {
    const bottom = spanning?.y ?? -Infinity
    const band = beside.filter(({ y }) => y <= top && y > bottom)
    ordered.push(...band.filter(isLeft), ...band.filter((line) => !isLeft(line)))
    if (spanning) ordered.push(spanning)
    top = bottom
  }
  return ordered
}

/** Gives large first letters back to the words that they begin. */
export function mergeDropCaps(lines: readonly PageLine[]): PageLine[] {
  const isCapital = ({ text, size }: PageLine) => size >= 20 && /^[a-z]$/i.test(text)
  const merged = lines.filter((line) => !isCapital(line)).map((line) => ({ ...line }))
  const alone = lines.filter(isCapital).filter((capital) => {
    const [word] = merged
      .filter(
        ({ text, x, y, page }) =>
          page === capital.page &&
          x >= capital.x - 6 &&
          x <= capital.x + capital.size + 48 &&
          y >= capital.y - 6 &&
          y <= capital.y + 1.3 * capital.size &&
          /^[a-z(]/.test(text),
      )
      .toSorted((a, b) => b.y - a.y)
    if (word) word.text = capital.text + word.text
    return !word
  })
  return [...merged, ...alone]
}

/** Where two columns begin, told by where the lines do. */
export function detectColumns(xs: readonly number[]): [left: number, right: number] | undefined {
  if (xs.length < 4) return undefined
  const clusters: { mean: number; count: number }[] = []
  for (const x of xs.toSorted((a, b) => a - b)) {
    const last = clusters.at(-1)
    if (!last || x - last.mean > 28) clusters.push({ mean: x, count: 1 })
    else {
      last.mean = (last.mean * last.count + x) / (last.count + 1)
      last.count += 1
    }
  }
  let best: { score: number; columns: [number, number] } | undefined
  const frequent = clusters.filter(({ count }) => count >= 2)
  for (const [index, left] of frequent.entries())
    for (const right of frequent.slice(index + 1)) {
      const distance = right.mean - left.mean
      const score = distance + 8 * (left.count + right.count)
      if (distance >= 120 && score > (best?.score ?? 0)) best = { score, columns: [left.mean, right.mean] }
    }
  return best?.columns
}
