import { columnEdge, endOf, findColumns, isBeside } from './page-columns.ts'
import { median, type PageLine } from './page-lines.ts'
import { wideTables } from './wide-tables.ts'

export function isPageNumber(text: string): boolean {
  return /^\d{1,4}$/.test(text)
}

/** The lines of one page as they are read: down one column after the other, between the lines that span several. */
export function orderPageLines(lines: readonly PageLine[], pageWidth: number): PageLine[] {
  const foot = lines.reduce((lowest, { y }) => Math.min(lowest, y), Infinity)
  const isAtFoot = ({ text, y }: PageLine) => y === foot && isPageNumber(text)
  // Several are the last row of a table.
  const hasPageNumber = lines.filter(isAtFoot).length === 1
  const kept = mergeDropCaps(lines).filter((line) => !(hasPageNumber && isAtFoot(line)))
  const size = median(kept.map((line) => line.size)) || 10
  const columns = findColumns(kept, size)
  if (!columns) return kept.toSorted((a, b) => b.y - a.y || a.x - b.x)

  const later = columns.slice(1)
  const begins = ({ x }: PageLine, column: number) => x >= column - columnEdge
  // A short title above the columns takes no more room than one of them.
  const isTitle = (line: PageLine) =>
    line.size >= 1.18 * size &&
    Math.abs(line.x + line.width / 2 - pageWidth / 2) < 16 &&
    !kept.some((other) => other !== line && isBeside(line, other))
  const wide = wideTables(kept, columns, size)
  const spans = (line: PageLine) =>
    wide.has(line) || isTitle(line) || later.some((column) => !begins(line, column) && endOf(line) > column)
  const columnOf = (line: PageLine) => later.filter((column) => begins(line, column)).length
  const sorted = kept.toSorted((a, b) => b.y - a.y || Number(spans(b)) - Number(spans(a)))
  const ordered: PageLine[] = []
  let band: PageLine[] = []
  const endBand = () => {
    for (const index of columns.keys()) ordered.push(...band.filter((line) => columnOf(line) === index))
    band = []
  }
  for (const line of sorted)
    if (spans(line)) {
      endBand()
      ordered.push(line)
    } else band.push(line)
  endBand()
  return ordered
}

/** Gives large first letters back to the words that they begin. */
function mergeDropCaps(lines: readonly PageLine[]): PageLine[] {
  const isCapital = ({ text, size }: PageLine) => size >= 20 && /^[a-z]$/i.test(text)
  const merged = lines.filter((line) => !isCapital(line)).map((line) => ({ ...line }))
  const alone = lines.filter(isCapital).filter((capital) => {
    const isAfter = ({ x }: PageLine) => x > capital.x + capital.width / 2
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
      // The line above it may begin with a small letter, too.
      .toSorted((a, b) => Number(isAfter(b)) - Number(isAfter(a)) || b.y - a.y)
    if (word) word.text = capital.text + word.text
    return !word
  })
  return [...merged, ...alone]
}
