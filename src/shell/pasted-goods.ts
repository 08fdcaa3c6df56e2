import type { ClipboardEvent } from 'react'

/** Goods as the three fields of a form hold them. */
export interface PastedGoods {
  name: string
  price: string
  quantity: string
}

/** What people call the columns; where they say it in another language, the cells below tell. */
const headings = {
  price: /price|cost|value|preis|wert|prix|prezzo|precio|pre[tțţ]|^cen|koszt|^ár$|цена/i,
  quantity:
    /quanti|qty|^qt[eé]|stock|amount|count|^number|piece|^pcs|menge|anzahl|st(?:ü|ue)ck|^cant|koli[cč]|komad|ilość|^szt|počet|darab|a?antal|колич|кол-во/i,
  name: /name|item|ware|artikel|denumire|^nume$|naz[iwý]|^név$|nombre|^nom$|назив|назва/i,
}

/** Numbers that are no field: what all pieces are worth together is no price of one. */
const aside = /^(?:nr|no|№|#)\.?$|weight|gewicht|poids|peso|greutate|te[zž]ina|waga|súly|^вес|тежина|total|^sum|gesamt/i

/** The line below a table that adds it up. */
const sumLine = /^(?:(?:grand|sub)[ -]?)?(?:total|sum|summe|gesamt)\W*$/i

/** German tables count GM, SM and KM. */
const withOurCoins = (price: string) =>
  price.replaceAll(/([pgesk])m\b/gi, (_, letter: string) => `${letter.replace(/k/i, 'c').toLowerCase()}p`)

/** The coin that a heading names: "Price (sp)", "GP", "Silver". */
function coinOf(heading = ''): string {
  const [, letter] = /\b([pgesc])(?:p|latinum|old|lectrum|ilver|opper)\b/i.exec(withOurCoins(heading)) ?? []
  return letter ? `${letter.toLowerCase()}p` : ''
}

/**
 * The rows of a spreadsheet that somebody pastes where a name is typed, whatever the order of its columns. Nothing for a mere
 * name.
 */
export function pastedGoods(event: ClipboardEvent): PastedGoods[] | undefined {
  const text = event.clipboardData.getData('text/plain').trimEnd()
  const sign = text.includes('\t') ? '\t' : ';'
  const rows = text
    // A cell in quotes may have lines of its own.
    .replaceAll(/(?<=^|[\t;\r\n])"((?:[^"]|"")*)"(?=[\t;\r\n]|$)/g, (_, cell: string) =>
      cell.replaceAll('""', '"').replaceAll(/\s+/g, ' '),
    )
    .split(/[\r\n]+/)
    .map((line) => line.split(sign).map((cell) => cell.trim()))
    .filter((cells) => cells.some(Boolean))
  if (rows.length < 2 && !text.includes('\t')) return undefined
  event.preventDefault()

  // A title may stand alone above the headings.
  const headAt = Math.max(
    0,
    rows.findIndex((cells) => cells.filter(Boolean).length > 1),
  )
  const below = rows.slice(headAt + 1)
  // "6 pieces" is no heading.
  const first = rows[headAt] ?? []
  const head = first.some((cell) => /\d/.test(cell)) ? [] : first
  const hasHead = head.some(
    (cell, at) =>
      (at > 0 && (headings.price.test(cell) || headings.quantity.test(cell))) ||
      (/\p{L}/u.test(cell) && isMostly(below, at, /^\d/)),
  )
  const goods = (hasHead ? below : rows).filter((cells) => !cells.some((cell) => sumLine.test(cell)))
  const places = columnsOf(hasHead ? head : [], goods)
  // Each coin may have a column of its own.
  const coins = new Map<string, number>()
  for (const [at, heading] of hasHead ? head.entries() : [])
    if (at !== places.name && !aside.test(heading) && !coins.has(coinOf(heading))) coins.set(coinOf(heading), at)
  coins.delete('')
  if (coins.size === 0) coins.set('', places.price)
  return goods.map((cells) => ({
    name: cells[places.name] ?? '',
    price: [...coins]
      .map(([coin, at]) => withOurCoins(cells[at] ?? '').replace(/\d$/, coin ? `$& ${coin}` : '$&'))
      .filter((price) => coins.size === 1 || /\d/.test(price))
      .join(' '),
    quantity: cells[places.quantity] ?? '',
  }))
}

function isMostly(rows: readonly string[][], at: number, sign: RegExp): boolean {
  const cells = rows.map((row) => row[at]).filter(Boolean)
  return cells.length > 0 && cells.filter((cell) => sign.test(cell ?? '')).length * 2 >= cells.length
}

/** Where the fields stand; -1 for one that the table lacks. */
function columnsOf(head: readonly string[], rows: readonly string[][]): Record<keyof PastedGoods, number> {
  const places = { price: -1, quantity: -1, name: -1 }
  const width = Math.max(...rows.map(({ length }) => length))
  const find = (field: keyof PastedGoods, isIt: (at: number) => boolean) => {
    const taken = Object.values(places)
    const free = Array.from({ length: width }, (_, at) => at).filter((at) => !taken.includes(at))
    if (places[field] < 0) places[field] = free.find(isIt) ?? -1
  }
  const isWord = (at: number) => isMostly(rows, at, /^\p{L}/u)
  /** "1, 2, 3 …" only counts the rows, and 10 lb. are no ten ropes. */
  const isAside = (at: number) =>
    aside.test(head[at] ?? '') ||
    isMostly(rows, at, /\d\s*(?:lbs?|kg)\b/i) ||
    (rows.length > 2 && rows.every((row, index) => Number(row[at]) === Number(rows[0]?.[at]) + index))
  const isNumber = (at: number) => !isWord(at) && !isAside(at)
  for (const field of ['price', 'quantity', 'name'] as const)
    find(field, (at) => headings[field].test(head[at] ?? '') && !aside.test(head[at] ?? ''))
  find('price', (at) => isMostly(rows, at, /^\d[\d.,\s]*[pgesck][pm]\b/i))
  find('name', isWord)
  find('name', () => true)
  find('price', isNumber)
  // Below a heading of its own, it may be charges, an armor class or a page.
  if (head.length === 0) find('quantity', isNumber)
  return places
}
