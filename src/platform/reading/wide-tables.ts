import { columnEdge, endOf } from './page-columns.ts'
import type { PageLine } from './page-lines.ts'

/**
 * The lines of tables that are wider than a column, with their titles: such a table has cells in the next column beside
 * each of its rows, and none of them begins where that column's text does.
 */
export function wideTables(lines: readonly PageLine[], columns: readonly number[], size: number): Set<PageLine> {
  const found = new Set<PageLine>()
  for (const rows of pricedTables(lines)) {
    const [first, last] = [rows[0], rows.at(-1)]
    const next = columns.findIndex((column) => first && column > first.x + columnEdge)
    const [start = 0, before = 0] = [columns[next], columns[next - 1]]
    if (!first || !last || rows.length < 3 || next < 1) continue
    const isCell = (line: PageLine) =>
      rows.includes(line) || (Math.abs(line.x - start) > 6 && line.width < 0.6 * (start - before))
    const within = lines.filter(({ y }) => y < first.y + 2 && y > last.y - 2)
    const beyond = within.filter((line) => endOf(line) > start)
    if (!beyond.every(isCell) || !rows.every((row) => beyond.some(isLevelWith(row)))) continue

    const above = lines.filter(({ y }) => y >= first.y + 2).toSorted((a, b) => a.y - b.y)
    const header = above.filter((line) => above[0] && isLevelWith(above[0])(line))
    const hasHeader = header.length > 1 && header.every((line) => isCell(line) && line.y - first.y < 2.5 * size)
    const rest = hasHeader ? above.slice(header.length) : above
    const text = rest.findIndex((line) => line.size < 1.18 * size || line.x > first.x + columnEdge)
    for (const line of [...within, ...(hasHeader ? header : []), ...rest.slice(0, text < 0 ? undefined : text)])
      found.add(line)
  }
  return found
}

function isLevelWith({ y }: PageLine) {
  return (line: PageLine) => Math.abs(line.y - y) < 2
}

/** Rows with prices, one below the other. */
function pricedTables(lines: readonly PageLine[]): PageLine[][] {
  const tables: PageLine[][] = []
  for (const row of lines.filter(({ tableRow }) => tableRow).toSorted((a, b) => b.y - a.y)) {
    const table = tables.find((rows) =>
      rows.slice(-1).some((last) => Math.abs(last.x - row.x) <= 3 && last.y - row.y < 3.5 * row.size),
    )
    if (table) table.push(row)
    else tables.push([row])
  }
  return tables
}
