import { figure, isSum } from '#model/rules/items/line-of-list.ts'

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

/** What a shop offers on the screen: name, count and price, each in a line, with the buttons between them. */
const offer = /^(.+?)(?: ?≈ \$\S+(?: \p{L}+)? modern)?\n+(.*)Why this price\?\n+(.+)\n(?:Buy|Sell) .*$/gmu

/** The goods of a shop's counter, copied from the screen, as rows of a table. */
export function counterTable(text: string): string {
  return text.replaceAll(offer, (_, name: string, facts: string, price: string) => {
    const [, left = ''] = /(\d[\d,]*) left/.exec(facts) ?? []
    return [name, price, left].join('\t')
  })
}

const listedPrice = String.raw`((?:\d[\d,]* [csg]p(?:, (?=\d))?)+)(?: \(about \$.* modern\))?$`
const listedGood = new RegExp(`^(.+?) ${listedPrice}`)
const listedDetails = /^(?:(\p{L}[\p{L} ]*) · )?(?:(\d[\d,]*) on hand|(Sold out)|Always)(?: · (.*))?$/u
/** The day, and which page it is. */
const pageFoot = /^(?:\d{1,2} \p{L}{3,4} \d{4})?(?: ?\d+ \/ \d+)?$/u

/** The price list that a shop hands out, copied from its PDF or its print, as a table; nothing for any other text. */
export function priceListTable(text: string): string | undefined {
  const lines = text
    .replaceAll(/ {2,}/g, ' ')
    .replaceAll(new RegExp(String.raw`\n+(?=${listedPrice})`, 'gm'), ' ')
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => !pageFoot.test(line))
  if (text.includes('\t') || !lines.some((line) => listedDetails.test(line))) return undefined
  const start = lines.indexOf('For sale')
  // Each page is headed with the shop's name.
  const title = start < 0 ? undefined : lines[0]
  const goods: { Name: string; Price: string; Quantity: string; Rarity: string; Notes: string }[] = []
  for (const line of lines.slice(start + 1)) {
    const good = goods.at(-1)
    const details = listedDetails.exec(line)
    const [, name, price = ''] = listedGood.exec(line) ?? []
    if (good && details) {
      const [, rarity = '', count = '', soldOut, notes = ''] = details
      Object.assign(good, { Quantity: soldOut ? '0' : count, Rarity: rarity, Notes: notes })
    } else if (name) goods.push({ Name: name, Price: price, Quantity: '', Rarity: '', Notes: '' })
    else if (good?.Notes && line !== title) good.Notes += ` ${line}`
    // Others write "3 on hand", too.
    else if (start < 0) return undefined
  }
  const columns = (['Name', 'Price', 'Quantity', 'Rarity', 'Notes'] as const).filter(
    (column, at) => at < 3 || goods.some((good) => good[column]),
  )
  const rows = goods.map((good) => columns.map((column) => good[column]).join('\t'))
  return goods.length > 0 ? [columns.join('\t'), ...rows].join('\n') : undefined
}
