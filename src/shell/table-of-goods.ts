import type { Coin } from '#model/base/money/coins.ts'
import { readMoney, withEnglishCoins, withOurCoins } from '#model/base/money/read-money.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import { listMark } from '#model/base/text.ts'
import { sumNamed } from '#model/rules/items/names-money.ts'
import {
  count,
  countWithSign,
  counted,
  figure,
  goodsInLine,
  groupLine,
  headLine,
  isSum,
  lineOfList,
  sumLine,
} from '#model/rules/items/line-of-list.ts'

type Row = readonly string[]

interface Good {
  name: string
  quantity: string
  price: string
}

/** What people call the columns; where they say it in another language, only a coin tells a price. */
const headings = {
  price:
    /price(?!less)|cost|^worth$|pri[js]|^each$|val(?:ue|eur|or)|preis|wert|prix|prezzo|precio|pre[tțţçc]|^cen|koszt|^ár$|цена|novac|fiyat|değer|سعر|ثمن|قيمة|価格|値段|単価|价|가격|hinta|^giá(?: |$)|ราคา|मूल्य|कीमत/i,
  quantity:
    /quanti|qty|avail|^qt[eéd]|stock|vorrat|lager|bestand|amount|(?<!dis)count|how many|^number|piece|^pcs|menge|anzahl|st(?:ü|ue)ck|^cant|koli[cč]|komad|ilość|^szt|počet|darab|a?antal|колич|кол-во|adet|miktar|sayı|كمية|عدد|数|수량|määrä|^số l|จำนวน|मात्रा|संख्या/i,
  name: /name|item|thing|object|ware|artikel|gegenstand|bezeichnung|denumire|^nume$|naz[iwý]|^név$|nombre|^nom$|назив|назва|^objet|ürün|eşya|اسم|名|アイテム|^tên|ชื่อ|^नाम/i,
}

export const headsPrices = (cell: string) => headings.price.test(cell)

/** "Items", "Magic item", but no "Nameless ring". */
const headsNames = (cell: string) =>
  headings.name.test(cell) && cell.replace(/^(?:magic(?:al)?|party) /i, '').replace(headings.name, '').length < 2

const ofOne = /\b(?:each|apiece|unit|per (?:piece|item)|einzel|unitaire|unitario|unitário)/i

/** What only some forms have a field for. Without a heading, the cells tell it. */
const furtherColumns = {
  category: { heading: /^(?:[ck]ategor|typ?e?$|kind$|art$)/i, cell: /^$/ },
  weight: { heading: /^(?:weight|wt|lbs?|gewicht)\b/i, cell: /\d\s*lbs?\b/i },
  owner: {
    heading:
      /^(?:owner|holder|bearer|carrier|character|pc|belongs to|besitzer|who\b.*|(?:held|carried|kept|owned) by)$/i,
    cell: /^$/,
  },
} as const

/** In the notes, no other heading goes without saying. */
const headsNotes =
  /^$|descr|notes?$|comment|remark|^info|effect|details|beschreibung|notiz|wirkung|opis|leírás|описание/i

/** Numbers that are no field: what all pieces are worth together is no price of one. */
const aside =
  /^(?:nr|no|№|#)\.?$|^old price|^max\b|weight|gewicht|poids|peso|greutate|te[zž]ina|waga|súly|^вес|тежина|total|^sum|gesamt|together|\ball\b|toplam|合計/i

/** "2,5 gp", "2 gp, 5 sp": a comma within a price, as lists have it. */
const priceComma = /(?<=\d),(?=\d)|(?<=\d ?[csegpk][pm]),(?= \d+ ?[csegpk][pm]\b)/gi

/** Rows of cells, where the lines are parted by the same sign; a comma also stands in names. */
export function cellsOf(text: string): string[][] | undefined {
  const rowsBy = (sign: string, written = text) =>
    written
      // A cell in quotes may have lines and signs of its own.
      .replaceAll(new RegExp(`(?<=^|[${sign}\n])"((?:[^"]|"")*)"(?=[${sign}\n]|$)`, 'g'), (_, cell: string) =>
        cell.replaceAll('""', '"').replaceAll('\n', '\v').replaceAll(sign, '\0'),
      )
      .split(/\n+/)
      .map((line) =>
        line
          .replace(listMark, (mark) => (mark.includes('\t') ? mark : ''))
          .split(sign)
          .map((cell) => cell.replaceAll('\0', sign).replaceAll('\v', '\n').trim()),
      )
      .filter((cells) => cells.some(Boolean))
  for (const sign of ['\t', '|', ';']) {
    const rows = rowsBy(sign)
    // Titles stand alone above the rows of a spreadsheet; what has a figure there is a line of a list.
    const lines = sign === '\t' ? rows.filter((cells) => /\d/.test(cells.join(''))) : rows
    const parted = rows.filter(({ length }) => length > 1)
    // "Bow 25 gp; rope 1 gp" are goods beside each other.
    if (parted.length > 0 && parted.every((cells) => goodsInLine(cells.join(`${sign} `)).length > 1)) return undefined
    if (parted.length * 2 > lines.length) return rows
  }
  if (text.split(/\n+/).some(isSum)) return undefined
  // Only a table that has no blanks behind its commas parts "Dagger,2,5".
  const isParted = /,(?=[^\s\d])|[^\s\d],\d/.test(text)
  const rows = rowsBy(',', isParted ? text : text.replaceAll(priceComma, '\0'))
  const above = rows.findIndex(({ length }) => length > 1)
  const [head = [], ...below] = rows.slice(above)
  const isTable =
    below.every(({ length }) => length === head.length) &&
    head.some((cell, at) => {
      const isFigures = figure.test(cell) || (isParted && !/\d/.test(cell))
      return headsNames(cell) || (isFigures && isMostly(below, at, figure))
    })
  if (isParted) return isTable ? rows : undefined
  // Above a line with a comma, others are things, too; and in "Rope, silk, 10 gp", one is part of a name.
  const isNamed = head.length > 2 && head.findIndex((cell) => /\d/.test(cell)) === head.length - 1
  return isTable && above === 0 && !isNamed ? rows : undefined
}

/** What the rows of a table tell, for the fields that a form has, and the headings of what it has no field for. */
export function goodsOfTable(rows: readonly Row[], form: object, isOwner = (_: string) => false) {
  // A title may stand alone above the headings.
  const top = Math.max(
    0,
    rows.findIndex((cells) => cells.filter(Boolean).length > 1),
  )
  const first = rows[top] ?? []
  const below = rows.slice(top + 1)
  const isNamed = namesColumns(first)
  const hasHead = isNamed || standsAboveNumbers(first, below)
  // Behind the names, "#" and "No." head no numbers of the rows, unless another column says how many there are.
  const isCounted = first.some((cell) => headings.quantity.test(cell) && !aside.test(cell))
  const isCount = (cell: string, at: number) => at > 0 && !isCounted && /^(?:#|no\.?)$/i.test(cell)
  const head = hasHead ? first.map((cell, at) => (isCount(cell, at) ? 'Qty' : cell)) : []
  // Above headings that nobody knows, it may be a thing.
  const above = rows.slice(0, top).filter((cells) => !isNamed || /\d ?[csegp]p\b/i.test(cells.join()))
  const table = withoutTitles(withoutLowerPrices(head, hasHead ? [...above, ...below] : rows))
  const places = columnsOf(head, table, form, isOwner)
  const goods = table
    // A remark below the rows stands in their first column, whichever that is.
    .map((cells) => {
      const [alone = '', ...others] = cells.filter(Boolean)
      return others.length > 0 || figure.test(alone) ? cells : [...Array<string>(places.name).fill(''), alone]
    })
    // Without a name, the last row adds the others up.
    .filter((cells, at) => at === 0 || at < table.length - 1 || cells[places.name])
  const coins = coinColumns(head, goods, places)
  const read = new Set([...Object.values(places), ...coins.values()])
  const [widest = []] = rows.toSorted((one, other) => other.length - one.length)
  /** What has no field stands in the notes; where there are none, a word tells it. */
  const left = widest.flatMap((_, at) => (read.has(at) || isOrder(goods, at) ? [] : [at]))
  const untold = left.filter((at) => !('notes' in form && goods.some((cells) => cells[at])))
  const notesOf = (cells: Row) =>
    left
      .filter((at) => /[\p{L}\d]/u.test(cells[at] ?? ''))
      .map((at) => (headsNotes.test(head[at] ?? '') ? '' : `${head[at]}: `) + cells[at])
      .join('\n')
  const further = Object.entries(places).filter(([field, at]) => field in furtherColumns && at >= 0)
  const priceOf = (cells: Row) =>
    [...coins]
      .map(([coin, at]) => priceIn(cells[at], head[at], coin))
      .filter((price) => coins.size === 1 || /\d/.test(price))
      .join(' ')
  return {
    goods: goods.map((cells) => ({
      ...withCoinsAsSum(withToldCount({ ...nameIn(cells, places), price: priceOf(cells) }), 'notes' in form),
      ...Object.fromEntries(further.map(([field, at]) => [field, withUnit(cells[at], head[at])])),
      ...('notes' in form && { notes: notesOf(cells) }),
    })),
    // Without headings, what stands in a column tells which it is.
    leftOut: untold.flatMap((at) => head[at] || (goods.find((cells) => cells[at])?.[at] ?? [])),
    guessed: isNamed ? [] : head.filter(Boolean),
  }
}

/**
 * "Gold", 340 of them: that is a sum, whatever a column says that it is worth. What somebody has may tell them as the
 * worth itself. But of one for 50 gp, the price tells how much it is; and at fifty coins a pound, merchants sell the metal.
 */
function withCoinsAsSum(good: Good, isOwned: boolean): Good {
  const { name, price, quantity } = good
  const told = quantity || (isOwned && /^[\d.,]+$/.test(price) ? price : '')
  const sum = `${told} ${name}`
  if (!told || !isSum(sum) || (quantity === '1' && price)) return good
  const isMetal = price && readMoney(price, 'gp').copper === sumNamed(`50 ${name}`)
  return isMetal ? good : { ...good, name: sum, price: '', quantity: '' }
}

/** "6 pieces" is no heading, but "d6" is. */
const isFigure = (cell: string) => /\d/.test(cell) && !/^d\d+$/i.test(cell)

/** "Share (5)" is a heading, too, beside one that is known. */
const namesColumns = (first: Row) =>
  !first.some((cell) => isFigure(cell.replace(/(?<=\p{L} ?)\(\d+\)$/u, ''))) &&
  first.some((cell, at) => headsNames(cell) || (at > 0 && (headings.price.test(cell) || headings.quantity.test(cell))))

/** Headings in any language; but it may be a crown that is "priceless". */
const standsAboveNumbers = (first: Row, below: readonly Row[]) =>
  !first.some(isFigure) &&
  below.length > 1 &&
  first.some((cell, at) => /\p{L}/u.test(cell) && isMostly(below, at, /^\d/))

/** "GP | SP" above "340 | 12" tell a sum, whatever stands below it. */
export function withCoinsInOne(rows: readonly Row[]): readonly Row[] {
  const areCoins = (head: Row = [], counts: Row = []) =>
    head.filter(Boolean).length > 1 &&
    head.every((cell) => !cell || isSum(`1 ${cell}`)) &&
    /^[\d.,]+$/.test(counts.join(''))
  return rows.flatMap((cells, at) => {
    if (areCoins(cells, rows[at + 1])) return []
    const { [at - 1]: head = [] } = rows
    if (!areCoins(head, cells)) return [cells]
    return [[cells.flatMap((count, place) => (count ? `${count} ${coinOf(head[place])}` : [])).join(', ')]]
  })
}

/** The rows that are goods, and neither add others up nor stand above some. */
function withoutTitles(rows: readonly Row[]): Row[] {
  // Where something else stands alone, too, "Tools" are some that nobody counted.
  const hasGroups = rows.every((cells) => {
    const [name = '', ...others] = cells.filter(Boolean)
    return others.length > 0 || /\d/.test(name) || groupLine.test(name)
  })
  return rows.filter(
    (cells) =>
      !sumLine.test(cells.find((cell) => /^\D/.test(cell)) ?? '') &&
      !headLine.test(cells.join(' ')) &&
      !(hasGroups && groupLine.test(cells.join(''))),
  )
}

/** "Buy" and "Sell": whether of the shop or of its customers, what they pay is the dearer. */
function withoutLowerPrices(head: Row, rows: readonly Row[]): readonly Row[] {
  const [, ...others] = head
    .flatMap((heading, at) => (/\b(?:buy|sell|wholesale|retail)\b/i.test(heading) ? [{ heading, at }] : []))
    .map(({ heading, at }) => ({
      at,
      copper: rows.reduce((sum, row) => sum + (readMoney(row[at] ?? '', coinOf(heading) || 'gp').copper ?? 0), 0),
    }))
    // "What we sell" heads the names.
    .filter(({ copper }) => copper > 0)
    .toSorted((one, other) => other.copper - one.copper)
  return rows.map((cells) => cells.map((cell, at) => (others.some((other) => other.at === at) ? '' : cell)))
}

type Places = Record<keyof typeof headings | keyof typeof furtherColumns, number>

/** The columns of prices by their coin, as each may have one of its own; the only one where no heading names any. */
function coinColumns(head: Row, goods: readonly Row[], places: Places): ReadonlyMap<string, number> {
  const coins = new Map<string, number>()
  for (const [at, heading] of head.entries()) {
    const coin = coinOf(heading)
    if (coin && at !== places.name && !aside.test(heading) && !coins.has(coin) && isMostly(goods, at, /\d/))
      coins.set(coin, at)
  }
  return coins.size > 0 ? coins : new Map([['', places.price]])
}

const noneLeft = /^(?:sold out|out of stock|ausverkauft|none)$/i

function nameIn(cells: Row, places: Places): Omit<Good, 'price'> {
  const name = (cells[places.name] ?? '').replaceAll(/\s+/g, ' ')
  return places.quantity < 0
    ? counted(name, places.price >= 0)
    : { name, quantity: (cells[places.quantity] ?? '').replace(count, '$1').replace(noneLeft, '0') }
}

/** "5 gp each (12 in stock)" is read as it is behind a name in a list. */
function withToldCount(good: Good): Good {
  if (readMoney(good.price, 'gp').fault === undefined) return good
  const { name, price, quantity } = lineOfList(`Thing – ${good.price}`, false)
  return name === 'Thing' && price ? { ...good, price, quantity: good.quantity || quantity } : good
}

function priceIn(cell = '', heading = '', coin = ''): string {
  const written = isAbroad(heading) ? cell.replaceAll(/(?<=^[1-9]\d{0,2}|\.\d{3})\.(?=\d{3}(?!\d))/g, '') : cell
  const price = withOurCoins(written)
    // "75 gp*" has a footnote.
    .replace(/[*†‡¹²³]+$/, '')
    // Spreadsheets put the sign of a currency first.
    .replace(/^([csegp]p) ?(\d[\d.,]*)$/i, '$2 $1')
    .replace(/\d$/, coin ? `$& ${coin}` : '$&')
  return price && price + (perMany.exec(heading)?.[0] ?? '')
}

/** "Weight (kg)": a bare number would be in pounds. */
const withUnit = (cell = '', heading = '') => cell.replace(/\d$/, /\bkg\b/i.test(heading) ? '$& kg' : '$&')

/** The coin that a heading names: "Price (sp)", "GP", "Silver". */
function coinOf(written = ''): Coin | '' {
  // French copper is no piece.
  const heading = written.replace(/(?:\/|\bper) ?pc\b/i, '')
  // Written out, a coin tells itself behind a number.
  const [, named = heading] = /(?:[([]|\b(?:in|en|em|w)\s)([^()[\]]+)[)\]]?$/i.exec(heading) ?? []
  const words = `${heading} ${withEnglishCoins(`1 ${named}`)}`
  const [, letter] =
    /\b([pgesc])(?:p|(?<=p)latinum|(?<=g)old|(?<=e)lectrum|(?<=s)ilver|(?<=c)opper)\b/i.exec(withOurCoins(words)) ?? []
  return letter ? (`${letter.toLowerCase()}p` as Coin) : ''
}

/** "Preis (GM)", "Precio": where columns are called that, "1.500" are thousands. */
const isAbroad = (heading: string) =>
  withOurCoins(heading) !== heading ||
  /^(?:.*preis|(?:einzel)?wert|prix|valeur|pre[cç]i?o|prezzo|prijs|cena)(?!\p{L})/iu.test(heading)

/** "Price per dozen" is none of one: whoever reads it in the field reckons. */
const perMany = /\s(?:per|pro|je|par|por)\s+(?!(?:piece|pc|item|unit|one|st(?:ü|ue)ck|stk|unité|pièce|unidad)\b).+/i

function isMostly(rows: readonly Row[], at: number, sign: RegExp): boolean {
  const cells = rows.map((row) => row[at]).filter(Boolean)
  return cells.length > 0 && cells.filter((cell) => sign.test(cell ?? '')).length * 2 >= cells.length
}

const numberIn = (cell = '') => readNumber(cell.replace(/[.)]$/, '')).number ?? Number.NaN

/** "1, 2, 3 …" only counts the rows. */
const isOrder = (rows: readonly Row[], at: number) =>
  rows.length > 2 && rows.every((row, index) => numberIn(row[at]) === numberIn(rows[0]?.[at]) + index)

/** Where the fields stand; -1 for one that the table lacks. What somebody has is counted; wares are priced first. */
function columnsOf(head: Row, rows: readonly Row[], form: object, isOwner: (told: string) => boolean): Places {
  const places: Places = { price: -1, quantity: -1, name: -1, category: -1, weight: -1, owner: -1 }
  const width = Math.max(...rows.map(({ length }) => length))
  const find = (field: keyof Places, isIt: (at: number) => boolean) => {
    const taken = Object.values(places)
    const free = Array.from({ length: width }, (_, at) => at).filter((at) => !taken.includes(at))
    if (places[field] < 0) places[field] = free.find(isIt) ?? -1
  }
  const isWord = (at: number) => isMostly(rows, at, /^\p{L}/u)
  /** Before the names, a column may have titles, with the things of each below it. */
  const isFull = (at: number) => rows.filter((row) => row[at]).length * 2 >= rows.length
  /** 10 lb. are no ten ropes. */
  const isAside = (at: number) =>
    aside.test(head[at] ?? '') || isMostly(rows, at, /\d\s*(?:lbs?|kg)\b/i) || isOrder(rows, at)
  const isNumber = (at: number) => !isWord(at) && !isAside(at) && rows.some((row) => row[at])
  // Beside it, a mere "Value" is that of all pieces.
  find('price', (at) => headsPrices(head[at] ?? '') && ofOne.test(head[at] ?? '') && rows.some((row) => row[at]))
  for (const field of ['price', 'quantity', 'name'] as const)
    find(
      field,
      (at) =>
        headings[field].test(head[at] ?? '') &&
        !aside.test(head[at] ?? '') &&
        // "Availability" may be "rare", or a town.
        rows.some((row) => (field === 'quantity' ? /\d/.test(row[at] ?? '') || noneLeft.test(row[at] ?? '') : row[at])),
    )
  // Whose things are goes without a heading.
  find('owner', (at) => rows.every((row) => !row[at] || isOwner(row[at])) && isFull(at))
  const isPrice = /^\d[\d.,\s]*(?:[pgesck][pm]|p[oa]|gold|silver|copper)(?!\p{L})/iu
  find('price', (at) => !aside.test(head[at] ?? '') && isMostly(rows, at, isPrice))
  find('quantity', (at) => isMostly(rows, at, countWithSign))
  // Ticks are copied as "TRUE" and "FALSE".
  const isName = (at: number) => isWord(at) && !isMostly(rows, at, /^(?:true|false)$/i)
  find('name', (at) => isName(at) && isFull(at))
  find('name', isName)
  find('name', () => true)
  // Below a heading of its own, it may be charges, an armor class or a page.
  if (head.length === 0) {
    // Nobody has 500 swords, but perhaps as much money.
    const isMany = (row: Row, at: number) => numberIn(row[at]) >= 500 && !isSum(`1 ${row[places.name]}`)
    const isCount = (at: number) => isNumber(at) && rows.every((row) => count.test(row[at] || '1') && !isMany(row, at))
    find('quantity', (at) => isCount(at) && ('notes' in form || at < places.name))
    for (const field of ['price', 'quantity'] as const) find(field, isNumber)
  }
  // "Ana | 45 gp": what has only a price is that sum.
  if (places.name < 0) [places.name, places.price] = [places.price, -1]
  for (const field of ['category', 'weight', 'owner'] as const) {
    const { heading, cell } = furtherColumns[field]
    if (field in form) find(field, (at) => (head.length > 0 ? heading.test(head[at] ?? '') : isMostly(rows, at, cell)))
  }
  return places
}
