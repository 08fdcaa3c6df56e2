import { figure, isSum } from './line-of-list.ts'

/**
 * A table whose cells each stand in a line, as PDFs give them: row by row, or one column after the other. Prices among them
 * tell it; the coins of a hoard stand in lines, too, but each of them once.
 */
export function brokenTable(text: string, isPriceHead: (cell: string) => boolean): string[][] | undefined {
  const cells = text.split(/\s*\n\s*/).filter(Boolean)
  if (text.includes('\t') || !cells.some(isSum)) return undefined
  const isPrices = (column: readonly string[]) =>
    column.every((cell, at) => isSum(cell) || (at === 0 && isPriceHead(cell)))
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
      if (prices.length > 1 && hasNames && (rows === byRow || (prices.length > 2 && coins.size < prices.length)))
        return rows
    }
  }
  return undefined
}

/** In a chat's block of code or out of a PDF, blanks alone hold the columns apart; a line may have two goods in two of them. */
export function columnsApart(text: string): string {
  const lines = text.split('\n').filter((line) => line.trim())
  const rows = lines.map((line) => line.trim().split(/ {2,}/))
  const width = Math.max(...rows.map(({ length }) => length))
  if (text.includes('\t') || width < 2 || rows.filter(({ length }) => length === width).length * 3 < rows.length * 2)
    return text
  const isGoods = rows.every((cells) => cells.every((cell) => /\p{L}{3}/u.test(cell) && /\d/.test(cell)))
  return rows.map((cells) => cells.join(isGoods ? '\n' : '\t')).join('\n')
}
