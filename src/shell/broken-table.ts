import { figure, isSum } from './line-of-list.ts'

/**
 * A table whose cells each stand in a line, as PDFs give them: row by row, or one column after the other. Prices among them
 * tell it; the coins of a hoard stand in lines, too, but each of them once.
 */
export function brokenTable(text: string): string[][] | undefined {
  const cells = text.split(/\s*\n\s*/).filter(Boolean)
  if (text.includes('\t') || !cells.some(isSum)) return undefined
  const isPrices = (column: readonly string[]) => column.slice(isSum(column[0] ?? '') ? 0 : 1).every(isSum)
  for (const width of [2, 3, 4, 5]) {
    const height = cells.length / width
    if (height < 2 || !Number.isInteger(height)) continue
    const places = Array.from({ length: height }, (_, row) =>
      Array.from({ length: width }, (__, at) => [row, at] as const),
    )
    const byRow = places.map((row) => row.map(([down, at]) => cells[down * width + at] ?? ''))
    const byColumn = places.map((row) => row.map(([down, at]) => cells[at * height + down] ?? ''))
    for (const rows of [byRow, byColumn]) {
      const columns = Array.from({ length: width }, (_, at) => rows.map((row) => row[at] ?? ''))
      const prices = columns.slice(1).find(isPrices)?.filter(isSum) ?? []
      const coins = new Set(prices.map((price) => price.replace(/.*\d/, '')))
      const hasNames = columns.some((column) => !column.some((cell) => figure.test(cell) || isSum(cell)))
      if (prices.length > 0 && hasNames && (rows === byRow || coins.size < prices.length)) return rows
    }
  }
  return undefined
}
