import type { ClipboardEvent } from 'react'
import { readMoney, withEnglishCoins } from '#model/base/money/read-money.ts'
import { plainFigures, readNumber } from '#model/base/money/read-number.ts'
import { joinNames, listMark } from '#model/base/text.ts'
import { sumNamed } from '#model/rules/items/names-money.ts'
import { notThereYet } from '#model/rules/places/not-there-yet.ts'
import { toast } from '#platform/toasts.ts'
import { brokenTable, columnsApart, counterTable, priceListTable } from './broken-table.ts'
import {
  count,
  countWithSign,
  counted,
  figure,
  goodsInLine,
  groupLine,
  isSum,
  lineOfList,
  sumLine,
  withOurCoins,
} from './line-of-list.ts'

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
    /price|cost|pri[js]|^each$|val(?:ue|eur|or)|preis|wert|prix|prezzo|precio|pre[tțţçc]|^cen|koszt|^ár$|цена|novac|fiyat|değer|سعر|ثمن|قيمة|価格|値段|単価|价|가격|hinta|^giá(?: |$)|ราคา|मूल्य|कीमत/i,
  quantity:
    /quanti|qty|^qt[eéd]|stock|vorrat|bestand|amount|(?<!dis)count|how many|^number|piece|^pcs|menge|anzahl|st(?:ü|ue)ck|^cant|koli[cč]|komad|ilość|^szt|počet|darab|a?antal|колич|кол-во|adet|miktar|sayı|كمية|عدد|数|수량|määrä|^số l|จำนวน|मात्रा|संख्या/i,
  name: /name|item|thing|object|ware|artikel|gegenstand|bezeichnung|denumire|^nume$|naz[iwý]|^név$|nombre|^nom$|назив|назва|^objet|ürün|eşya|اسم|名|アイテム|^tên|ชื่อ|^नाम/i,
}

/** "Items", but no "Nameless ring". */
const headsNames = (cell: string) => headings.name.test(cell) && cell.replace(headings.name, '').length < 2

/** Without a heading, the cells tell it. */
const furtherColumns = {
  notes: {
    heading: /descr|notes?$|comment|remark|^info|effect|details|beschreibung|notiz|wirkung|opis|leírás|описание/i,
    cell: /^\p{L}/u,
  },
  category: { heading: /^(?:[ck]ategor|typ?e?$|kind$|art$)/i, cell: /^$/ },
  weight: { heading: /^(?:weight|wt|lbs?|gewicht)\b/i, cell: /\d\s*lbs?\b/i },
} as const

/** Numbers that are no field: what all pieces are worth together is no price of one. */
const aside =
  /^(?:nr|no|№|#)\.?$|weight|gewicht|poids|peso|greutate|te[zž]ina|waga|súly|^вес|тежина|total|^sum|gesamt|together|\ball\b|toplam|合計/i

/** A line alone above others that have figures; where each line stands alone, it is one of them. */
const titleAbove = /^[^\d\n]+\n\s*\n(?=.*\d.*\n.)/
/** The one above a table that lost its columns on the way, as out of a PDF, or above some of its rows. */
const headLine =
  /^(?:(?:armou?r|gear|goods|items?|names?|weapons?)\s+(?:cost|price)\b|(?:simple|martial)\s+(?:melee|ranged)\s+weapons\b|#+\s+\D)/i

/** The coin that a heading names: "Price (sp)", "GP", "Silver". */
function coinOf(written = ''): string {
  // French copper is no piece.
  const heading = written.replace(/(?:\/|\bper) ?pc\b/i, '')
  // Written out, a coin tells itself behind a number.
  const [, named = heading] = /(?:[([]|\b(?:in|en|em|w)\s)([^()[\]]+)[)\]]?$/i.exec(heading) ?? []
  const words = `${heading} ${withEnglishCoins(`1 ${named}`)}`
  const [, letter] = /\b([pgesc])(?:p|latinum|old|lectrum|ilver|opper)\b/i.exec(withOurCoins(words)) ?? []
  return letter ? `${letter.toLowerCase()}p` : ''
}

/** "2,5 gp", "2 gp, 5 sp": a comma within a price, as lists have it. */
const priceComma = /(?<=\d),(?=\d)|(?<=\d ?[csegpk][pm]),(?= \d+ ?[csegpk][pm]\b)/gi

/** Rows of cells, where the lines are parted by the same sign; a comma also stands in names. */
function cellsOf(text: string): string[][] | undefined {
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
          .map((cell) => cell.replaceAll('\0', sign).replaceAll('\v', '\n').trim())
          // Arabic and wide digits at the front make a number of a cell, too.
          .map((cell) => cell.replace(/^(?!\d)\p{Nd}.*/su, plainFigures)),
      )
      .filter((cells) => cells.some(Boolean))
  if (text.includes('\t')) return rowsBy('\t')
  for (const sign of ['|', ';']) {
    const rows = rowsBy(sign)
    if (rows.filter(({ length }) => length > 1).length * 2 > rows.length) return rows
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

/** Above messages that are copied out of a chat: "Dana — Today at 7:04 PM", or in three lines; "Bruna, [12.03.2026 19:04]". */
const chatHead =
  /^.{1,40}(?:\s{1,9}—\s{1,9}|, \[)(?:[\d./-]+,? |\p{L}+ \p{L}{1,3} )?\d{1,2}:\d\d(?:\s?[ap]m)?\]?\r?\n/gimu

const hasChatHead = ({ clipboardData }: ClipboardEvent) => clipboardData.getData('text/plain').search(chatHead) >= 0

/** What is pasted, without what only makes it look like a list or a table. */
function plainText(event: ClipboardEvent): string {
  const copied = event.clipboardData.getData('text/plain').trimEnd().replaceAll(/\r\n?/g, '\n')
  const text = (priceListTable(copied) ?? counterTable(copied))
    .replaceAll(/\*\*|^```.*\n?|^> /gm, '')
    .replaceAll(
      /(?<![\d.,])(\d+(?:[.,]\d)?)k(?= ?[gp]p\b)/gi,
      (_, count: string) => `${Number(count.replace(',', '.')) * 1000}`,
    )
    .replaceAll(chatHead, '')
  // Chats and wikis write "| Rope | 1 gp |" below "|---|---|".
  const bare = text.includes('|') ? text.replaceAll(/^[ |:+=-]+$|^ *\||\| *$/gm, '') : text
  const lines = bare.split('\n').filter((line) => line.trim())
  if (lines.length > 2 && lines.every((line, at) => line.startsWith(`(${at + 1}) `)))
    return bare.replaceAll(/^\(\d+\) /gm, '')
  // Word processors put a tab behind the mark, which parts no cells.
  const isMarked = lines.every((line) => !line.includes('\t') || line.search(listMark) === 0)
  const list = isMarked ? bare.replaceAll(listMark, (mark) => (mark.includes('\t') ? '' : mark)) : bare
  return withEnglishCoins(columnsApart(list.replace(titleAbove, '')))
}

/**
 * The rows of a spreadsheet or the lines of a list that somebody pastes where a name is typed, whatever the order of its
 * columns. Nothing for a mere name. `form` has a value for each of its fields.
 */
export function pastedGoods(event: ClipboardEvent, form: Partial<PastedGoods> = {}): PastedGoods[] | undefined {
  const text = plainText(event)
  // One message of a chat is one line by now, which the field alone would get with its head.
  if (!/\t|\n./.test(text.trimStart()) && !hasChatHead(event)) return undefined
  event.preventDefault()
  const rows = brokenTable(text, (cell) => headings.price.test(cell)) ?? cellsOf(text)
  if (!rows) {
    const goods = text
      .replaceAll(listMark, '')
      // A narrow column goes on with "(flask)"; "(3)" counts the next thing.
      .replaceAll(/\n+(?=\((?!x?\s*\d+\s*x?\)))|(?<=\([^()\n]*)\n(?=[^()\n]*\))/g, ' ')
      .split(/\n+/)
      .flatMap(goodsInLine)
      .filter((line) => line.trim())
      .map((line) =>
        lineOfList(
          line
            .replaceAll(/\s+/g, ' ')
            .replace(/[,;]? ?$/, '')
            .trim(),
          'weight' in form,
        ),
      )
      .filter(({ name }) => !sumLine.test(name) && !headLine.test(name) && !name.endsWith(':'))
      .map(withCoinsAsSum)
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
        headsNames(cell) ||
        (/\p{L}/u.test(cell) && isMostly(below, at, /^\d/)),
    )
  const head = hasHead ? first : []
  const lines = hasHead ? below : rows
  // Where something else stands alone, too, "Tools" are some that nobody counted.
  const hasGroups = lines.every((cells) => {
    const [name = '', ...others] = cells.filter(Boolean)
    return others.length > 0 || /\d/.test(name) || groupLine.test(name)
  })
  const goods = lines.filter(
    (cells) =>
      !sumLine.test(cells.find((cell) => /^\D/.test(cell)) ?? '') &&
      !headLine.test(cells.join(' ')) &&
      !(hasGroups && groupLine.test(cells.join(''))),
  )
  const places = columnsOf(head, goods, 'notes' in form)
  // Without a name, the last row adds the others up.
  if (goods.length > 1 && !goods.at(-1)?.[places.name]) goods.pop()
  const taken = Object.values(places)
  const further = Object.entries(furtherColumns)
    .map(([field, { heading, cell }]) => {
      const isIt = (at: number) => (hasHead ? heading.test(head[at] ?? '') : isMostly(goods, at, cell))
      return [field, field in form ? first.findIndex((_, at) => !taken.includes(at) && isIt(at)) : -1] as const
    })
    .filter(([, at]) => at >= 0)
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
  const nameIn = (cells: readonly string[]) => {
    const name = (cells[places.name] ?? '').replaceAll(/\s+/g, ' ')
    return places.quantity < 0
      ? counted(name, places.price >= 0)
      : { name, quantity: (cells[places.quantity] ?? '').replace(count, '$1') }
  }
  const read = goods.map((cells) => ({
    ...nameIn(cells),
    price: [...coins]
      .map(([coin, at]) => {
        const written = isAbroad(head[at])
          ? (cells[at] ?? '').replaceAll(/(?<=^[1-9]\d{0,2}|\.\d{3})\.(?=\d{3}(?!\d))/g, '')
          : cells[at]
        const price = withOurCoins(written ?? '')
          // Spreadsheets put the sign of a currency first.
          .replace(/^([csegp]p) ?(\d[\d.,]*)$/i, '$2 $1')
          .replace(/\d$/, coin ? `$& ${coin}` : '$&')
        return price && price + (perMany.exec(head[at] ?? '')?.[0] ?? '')
      })
      .filter((price) => coins.size === 1 || /\d/.test(price))
      .join(' '),
    // "Weight (kg)": a bare number would be in pounds.
    ...Object.fromEntries(
      further.map(([field, at]) => [
        field,
        (cells[at] ?? '').replace(/\d$/, /\bkg\b/i.test(head[at] ?? '') ? '$& kg' : '$&'),
      ]),
    ),
  }))
  return read.map(withCoinsAsSum)
}

/**
 * "Gold", 340 of them: that is a sum, whatever a column says that it is worth. But of one for 50 gp, the price tells how
 * much it is; and at fifty coins a pound, merchants sell the metal.
 */
function withCoinsAsSum<Good extends PastedGoods>(good: Good): Good {
  const { name, price, quantity } = good
  const sum = `${quantity} ${name}`
  if (!quantity || !isSum(sum) || (quantity === '1' && price)) return good
  const isMetal = price && readMoney(price, 'gp').copper === sumNamed(`50 ${withOurCoins(name)}`)
  return isMetal ? good : { ...good, name: sum, price: '', quantity: '' }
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

/** "Preis (GM)", "Precio": where columns are called that, "1.500" are thousands. */
const isAbroad = (heading = '') =>
  withOurCoins(heading) !== heading ||
  /^(?:.*preis|(?:einzel)?wert|prix|valeur|pre[cç]i?o|prezzo|prijs|cena)(?!\p{L})/iu.test(heading)

/** "Price per dozen" is none of one: whoever reads it in the field reckons. */
const perMany = /\s(?:per|pro|je|par|por)\s+(?!(?:piece|pc|item|unit|one|st(?:ü|ue)ck|stk|unité|pièce|unidad)\b).+/i

/** What has no field isn't lost without a word. */
function tellLeftOut(head: readonly string[], taken: readonly number[]) {
  const left = head.filter((heading, at) => heading && !taken.includes(at))
  if (left.length > 0) toast.warning(`Some columns were left out: there is no field for ${joinNames(left)}.`)
}

function isMostly(rows: readonly string[][], at: number, sign: RegExp): boolean {
  const cells = rows.map((row) => row[at]).filter(Boolean)
  return cells.length > 0 && cells.filter((cell) => sign.test(cell ?? '')).length * 2 >= cells.length
}

const numberIn = (cell = '') => readNumber(cell.replace(/[.)]$/, '')).number ?? Number.NaN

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
  const isPrice = /^\d[\d.,\s]*(?:[pgesck][pm]|p[oa]|gold|silver|copper)\b/i
  find('price', (at) => !aside.test(head[at] ?? '') && isMostly(rows, at, isPrice))
  find('quantity', (at) => isMostly(rows, at, countWithSign))
  find('name', isWord)
  find('name', () => true)
  // Below a heading of its own, it may be charges, an armor class or a page.
  if (head.length > 0) return places
  const isCount = (at: number) => isNumber(at) && rows.every((row) => count.test(row[at] || '1'))
  find('quantity', (at) => isCount(at) && (isOwned || at < places.name))
  for (const field of ['price', 'quantity'] as const) find(field, isNumber)
  return places
}
