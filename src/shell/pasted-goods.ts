import type { ClipboardEvent } from 'react'
import { plainFigures, readNumber } from '#model/base/money/read-number.ts'
import { joinNames, listMark } from '#model/base/text.ts'
import { sumNamed } from '#model/rules/items/names-money.ts'
import { notThereYet } from '#model/rules/places/not-there-yet.ts'
import { toast } from '#platform/toasts.ts'

/** Goods as the three fields of a form hold them. */
export interface PastedGoods {
  name: string
  price: string
  quantity: string
  /** Only where the form has a field for it. */
  notes?: string
  category?: string
  weight?: string
}

/** What people call the columns; where they say it in another language, only a coin tells a price. */
const headings = {
  price:
    /price|cost|^each$|val(?:ue|eur|or)|preis|wert|prix|prezzo|precio|pre[tțţçc]|^cen|koszt|^ár$|цена|novac|fiyat|değer|سعر|ثمن|قيمة|価格|値段|単価/i,
  quantity:
    /quanti|qty|^qt[eé]|stock|vorrat|bestand|amount|count|^number|piece|^pcs|menge|anzahl|st(?:ü|ue)ck|^cant|koli[cč]|komad|ilość|^szt|počet|darab|a?antal|колич|кол-во|adet|miktar|sayı|كمية|عدد|数/i,
  name: /name|item|thing|object|ware|artikel|gegenstand|bezeichnung|denumire|^nume$|naz[iwý]|^név$|nombre|^nom$|назив|назва|^objet|ürün|eşya|اسم|名|アイテム/i,
}

const furtherHeadings = {
  notes: /descr|notes?$|effect|details|beschreibung|notiz|wirkung|opis|leírás|описание/i,
  category: /^(?:[ck]ategor|typ?e?$|kind$|art$)/i,
  weight: /^(?:weight|wt|lbs?|gewicht)\b/i,
} as const

/** Numbers that are no field: what all pieces are worth together is no price of one. */
const aside =
  /^(?:nr|no|№|#)\.?$|weight|gewicht|poids|peso|greutate|te[zž]ina|waga|súly|^вес|тежина|total|^sum|gesamt|toplam|合計/i

/** The line below a table that adds it up. */
const sumLine = /^(?:(?:grand|sub)[ -]?)?(?:total|sum|summe|gesamt)\W*$/i
/** The one above a table that lost its columns on the way, as out of a PDF. */
const headLine = /^(?:armou?r|gear|goods|items?|names?|weapons?)\s+(?:cost|price)\b/i

const ourCoins: Partial<Record<string, string>> = { km: 'cp', po: 'gp', pa: 'sp', pc: 'cp', pe: 'ep' }

/** German tables count GM, SM and KM, French ones po, pa and pc. */
const withOurCoins = (price: string) =>
  price.replaceAll(/(?<!\p{L})(?:[pgesk]m|p[oace])(?!\p{L})/giu, (coin) => {
    const written = coin.toLowerCase()
    return ourCoins[written] ?? written.replace('m', 'p')
  })

/** The coin that a heading names: "Price (sp)", "GP", "Silver". */
function coinOf(heading = ''): string {
  const [, letter] = /\b([pgesc])(?:p|latinum|old|lectrum|ilver|opper)\b/i.exec(withOurCoins(heading)) ?? []
  return letter ? `${letter.toLowerCase()}p` : ''
}

/** "2x", "x 2", "2 pcs": a count alone. */
const count = /^[x×]?\s*(\d+)\s*(?:[x×]|pcs\.?|pieces?|st(?:ü|ue)ck|stk\.?)?$/i
/** "20 arrows", but no "50 ft of rope" and no "20 gp". */
const countBefore =
  /^(?:(\d+)\s*[x×]\s*|(\d+)\s+(?!(?:ft|feet|foot|inch\w*|fuß|k?m|cm|meters?|k?g|lbs?|pounds?|pfund|l|lit\w+|days?|tage?|[pgesc]p|[pgesk]m|p[oa]|gold|silver|copper|electrum|platinum)\b)(?=\p{L}))/iu
const countBehind = /[\s,]+\(?(?:[x×]\s*(\d+)|(\d+)\s*[x×])\)?$/i
/** What goes on before a price: a "Pouch of 20 gp" is a pouch. */
const goesOn = String.raw`(?<!\d\s*(?:[pgesck][pm]|p[oa])|\b(?:of|with|for|about|holding|containing|von|mit|für|über|etwa|de|avec|pour))(?=\s)`
const amount = String.raw`(?:\d[\d.,'’]*\s*(?:[pgesc]p|[pgesk]m|p[oa]|platinum|gold|electrum|silver|copper)\b[,\s]*)+`
/**
 * What a thing is worth: "Tent (2 gp each)", "Tent – 2 gp", "Tent 2 gp", with dollars behind it where we printed the list,
 * and its weight where a book did.
 */
const priceBehind = new RegExp(
  String.raw`(?:\s+[-–—]|\s*(?:[:=@,(]|\.{3,}|…+)|${goesOn})\s*(?:(?:je|à|worth)\s+)?(${amount})(?:(?:each|ea\.?|apiece|je|pro stück)\s*)?\)?(?:\(about [^()]*\)|([\d.,/¼½¾]+\s*lbs?\b)?[.—–-]?)$`,
  'i',
)

/** A hoard begins with its coins: "1,200 gp" is no "1" for 200 gp. */
const isSum = (line: string) => sumNamed(withOurCoins(line)) !== undefined

/** A line of a list as people write it: "- 2x Tent (2 gp each)". */
function lineOfList(line: string): PastedGoods {
  if (isSum(line)) return { name: withOurCoins(line), price: '', quantity: '' }
  const [sold = '', price = '', weight] = priceBehind.exec(line) ?? []
  const thing = line.slice(0, line.length - sold.length)
  const [told = '', ...counts] = countBefore.exec(thing) ?? countBehind.exec(thing) ?? []
  return {
    name: thing.replace(told, '').trim(),
    price: withOurCoins(price).trim(),
    quantity: counts.find(Boolean) ?? '',
    ...(weight && { weight }),
  }
}

/** Arabic and wide digits at the front make a number of a cell, too. */
const withPlainDigits = (cell: string) => (/^(?!\d)\p{Nd}/u.test(cell) ? plainFigures(cell) : cell)

/** Rows of cells, where the lines are parted by the same sign; a comma also stands in names. */
function cellsOf(text: string): string[][] | undefined {
  const rowsBy = (sign: string) =>
    text
      // A cell in quotes may have lines and signs of its own.
      .replaceAll(new RegExp(`(?<=^|[${sign}\r\n])"((?:[^"]|"")*)"(?=[${sign}\r\n]|$)`, 'g'), (_, cell: string) =>
        cell.replaceAll('""', '"').replaceAll(/\r?\n/g, '\v').replaceAll(sign, '\0'),
      )
      .split(/[\r\n]+/)
      .map((line) =>
        line.split(sign).map((cell) => withPlainDigits(cell.replaceAll('\0', sign).replaceAll('\v', '\n').trim())),
      )
      .filter((cells) => cells.some(Boolean))
  if (text.includes('\t')) return rowsBy('\t')
  const bySemicolon = rowsBy(';')
  if (bySemicolon.filter(({ length }) => length > 1).length * 2 > bySemicolon.length) return bySemicolon
  if (text.split(/[\r\n]+/).some(isSum)) return undefined
  const [head = [], ...rows] = rowsBy(',')
  const isTable =
    rows.every(({ length }) => length === head.length) &&
    head.some((_, at) => at > 0 && isMostly(rows, at, /^\d[\d.]*(?:\s*[pgesck][pm])?$/i))
  return isTable ? [head, ...rows] : undefined
}

/** "| Rope | 1 gp |" below "|---|---|": a table as chats and wikis write it. */
function withTabs(text: string): string {
  const rows = text.split(/[\r\n]+/).filter((line) => line.trim() && !/^[\s|:-]+$/.test(line))
  if (rows.length < 2 || !rows.every((line) => /\S\s*\|\s*\S/.test(line))) return text
  return rows.map((line) => line.replaceAll(/^\s*\||\|\s*$/g, '').replaceAll('|', '\t')).join('\n')
}

/**
 * The rows of a spreadsheet or the lines of a list that somebody pastes where a name is typed, whatever the order of its
 * columns. Nothing for a mere name. `form` has a value for each of its fields.
 */
export function pastedGoods(event: ClipboardEvent, form: Partial<PastedGoods> = {}): PastedGoods[] | undefined {
  const text = withTabs(event.clipboardData.getData('text/plain').trimEnd())
  if (!/\t|[\r\n]+./.test(text.trimStart())) return undefined
  event.preventDefault()
  const rows = cellsOf(text)
  if (!rows) {
    const goods = text
      .replaceAll(listMark, '')
      // A narrow column goes on with "(flask)".
      .replaceAll(/[\r\n]+(?=\()/g, ' ')
      .split(/[\r\n]+/)
      .filter((line) => line.trim())
      .map((line) => lineOfList(line.trim()))
      .filter(({ name }) => !sumLine.test(name) && !headLine.test(name) && !name.endsWith(':'))
    if ('weight' in form) return goods
    if (goods.some(({ weight }) => weight)) tellLeftOut(['weight'], [])
    return goods.map(({ weight: _, ...good }) => good)
  }

  // A title may stand alone above the headings.
  const headAt = Math.max(
    0,
    rows.findIndex((cells) => cells.filter(Boolean).length > 1),
  )
  const below = rows.slice(headAt + 1)
  // "6 pieces" is no heading.
  const first = rows[headAt] ?? []
  const isWords = !first.some((cell) => /\d/.test(cell))
  const hasHead =
    isWords &&
    first.some(
      (cell, at) =>
        (at > 0 && (headings.price.test(cell) || headings.quantity.test(cell))) ||
        // "Items", but no "Nameless ring".
        (headings.name.test(cell) && cell.replace(headings.name, '').length < 2) ||
        (/\p{L}/u.test(cell) && isMostly(below, at, /^\d/)),
    )
  const head = hasHead ? first : []
  const goods = (hasHead ? below : rows).filter((cells) => !cells.some((cell) => sumLine.test(cell)))
  const places = columnsOf(head, goods, 'notes' in form)
  const further = Object.entries(furtherHeadings)
    .map(([field, word]) => [field, field in form ? head.findIndex((heading) => word.test(heading)) : -1] as const)
    .filter(([, at]) => at >= 0 && at !== places.name)
  // Each coin may have a column of its own.
  const coins = new Map<string, number>()
  for (const [at, heading] of head.entries())
    if (at !== places.name && !aside.test(heading) && !coins.has(coinOf(heading)) && isMostly(goods, at, /\d/))
      coins.set(coinOf(heading), at)
  coins.delete('')
  if (coins.size === 0) coins.set('', places.price)
  // Without headings, what stands in a column tells which it is.
  const columns = hasHead
    ? head
    : first.map((_, at) => goods.find((cells) => /\p{L}/u.test(cells[at] ?? ''))?.[at] ?? '')
  tellLeftOut(columns, [...Object.values(places), ...coins.values(), ...further.map(([, at]) => at)])
  return goods.map((cells) => ({
    name: (cells[places.name] ?? '').replaceAll(/\s+/g, ' '),
    price: [...coins]
      .map(([coin, at]) => {
        const price = withOurCoins(cells[at] ?? '').replace(/\d$/, coin ? `$& ${coin}` : '$&')
        return price && price + (perMany.exec(head[at] ?? '')?.[0] ?? '')
      })
      .filter((price) => coins.size === 1 || /\d/.test(price))
      .join(' '),
    quantity: (cells[places.quantity] ?? '').replace(count, '$1'),
    ...Object.fromEntries(further.map(([field, at]) => [field, cells[at] ?? ''])),
  }))
}

/**
 * What is to be added one after the other: what is pasted now, then what still waits from an earlier time, beginning with
 * the one in the fields. A list that is pasted again waits once.
 */
export function pastedQueue(
  event: ClipboardEvent,
  inFields: PastedGoods,
  waiting: readonly PastedGoods[],
): PastedGoods[] {
  const goods = pastedGoods(event, inFields) ?? []
  const nameOf = ({ name }: PastedGoods) => name
  const earlier = goods.length > 0 && waiting.length > 0 ? [inFields, ...waiting] : []
  return [...goods, ...notThereYet(earlier, nameOf, goods.map(nameOf))]
}

/** "Price per dozen" is none of one: whoever reads it in the field reckons. */
const perMany = /\s(?:per|pro|je|par|por)\s+(?!(?:piece|item|unit|one|st(?:ü|ue)ck|stk|unité|pièce|unidad)\b).+/i

/** What has no field isn't lost without a word. */
function tellLeftOut(head: readonly string[], taken: readonly number[]) {
  const left = head.filter((heading, at) => heading && !taken.includes(at))
  if (left.length > 0) toast.warning(`Some columns were left out: there is no field for ${joinNames(left)}.`)
}

function isMostly(rows: readonly string[][], at: number, sign: RegExp): boolean {
  const cells = rows.map((row) => row[at]).filter(Boolean)
  return cells.length > 0 && cells.filter((cell) => sign.test(cell ?? '')).length * 2 >= cells.length
}

const numberIn = (cell = '') => readNumber(cell).number ?? Number.NaN

/** Where the fields stand; -1 for one that the table lacks. What somebody has is counted; wares are priced first. */
function columnsOf(
  head: readonly string[],
  rows: readonly string[][],
  isOwned: boolean,
): Record<keyof typeof headings, number> {
  const places = { price: -1, quantity: -1, name: -1 }
  const width = Math.max(...rows.map(({ length }) => length))
  const find = (field: keyof typeof headings, isIt: (at: number) => boolean) => {
    const taken = Object.values(places)
    const free = Array.from({ length: width }, (_, at) => at).filter((at) => !taken.includes(at))
    if (places[field] < 0) places[field] = free.find(isIt) ?? -1
  }
  const isWord = (at: number) => isMostly(rows, at, /^\p{L}/u)
  /** "1, 2, 3 …" only counts the rows, and 10 lb. are no ten ropes. */
  const isAside = (at: number) =>
    aside.test(head[at] ?? '') ||
    isMostly(rows, at, /\d\s*(?:lbs?|kg)\b/i) ||
    (rows.length > 2 && rows.every((row, index) => numberIn(row[at]) === numberIn(rows[0]?.[at]) + index))
  const isNumber = (at: number) => !isWord(at) && !isAside(at) && rows.some((row) => row[at])
  for (const field of ['price', 'quantity', 'name'] as const)
    find(field, (at) => headings[field].test(head[at] ?? '') && !aside.test(head[at] ?? ''))
  find('price', (at) => isMostly(rows, at, /^\d[\d.,\s]*(?:[pgesck][pm]|p[oa]|gold|silver|copper)\b/i))
  find('name', isWord)
  find('name', () => true)
  // Below a heading of its own, it may be charges, an armor class or a page.
  if (head.length > 0) return places
  const isCount = (at: number) => isNumber(at) && rows.every((row) => count.test(row[at] || '1'))
  find('quantity', (at) => isCount(at) && (isOwned || at < places.name))
  for (const field of ['price', 'quantity'] as const) find(field, isNumber)
  return places
}
