/** A line of text on a page. A higher line has the larger `y`, on pages of books as on pictures. */
export interface PageLine {
  text: string
  /** The height of its letters. */
  size: number
  x: number
  y: number
  width: number
  page: number
  /** A row of a table that ends in its price. */
  tableRow?: true
}

/** A piece of a page's text; `x` and `y` are the left end of its baseline. */
export interface PdfTextItem {
  str: string
  x: number
  y: number
  width: number
  height: number
}

/** A piece of text as the engine gives it, or nothing for its marks and blanks. */
export function pdfTextItem(item: object): PdfTextItem[] {
  const { str, transform, width, height } = item as Partial<Record<string, unknown>>
  if (typeof str !== 'string' || !str.trim()) return []
  const numbers = Array.isArray(transform) ? transform : []
  const at = (index: number) => (typeof numbers[index] === 'number' ? numbers[index] : 0)
  return [
    { str, x: at(4), y: at(5), width: Number(width) || 0, height: Number(height) || Math.hypot(at(2), at(3)) || 10 },
  ]
}

/** The middle value; the upper one of two. */
export function median(numbers: readonly number[]): number {
  return numbers.toSorted((a, b) => a - b)[Math.floor(numbers.length / 2)] ?? 0
}

export function cleanText(text: string): string {
  return (
    text
      .normalize('NFKC')
      .replaceAll('\u00AD', '')
      // What a font has no letter for, such as a coloured sign.
      .replaceAll('\0', '')
      .replaceAll('\u00A0', ' ')
      .replace(/[ \t]+/g, ' ')
      .trim()
  )
}

/** Puts the pieces of one page's text together to lines: from top to bottom, and from left to right within a row. */
export function textItemsToLines(items: readonly PdfTextItem[], page: number): PageLine[] {
  const rows = rowsOf(sortItems(items)).map((row) => runsOf(row).map((run) => lineOf(run, page)))
  // A single price at the other edge of the page may belong to the next column; several below each other are a list's.
  const isList = rows.filter((row) => row.slice(1).some(isPriceAlone)).length > 2
  return rows.flatMap((row) => withPrices(row, isList))
}

/** The texts in the boxes of a form: these stand nearer to each other than the columns of a page, and numbers above all. */
export function textItemsToBoxes(items: readonly PdfTextItem[], page: number): PageLine[] {
  const reach = (last: PdfTextItem, piece: PdfTextItem) =>
    (/\d$/.test(last.str) && /^\d/.test(piece.str) ? 0.15 : 0.6) * Math.min(last.height, piece.height)
  return rowsOf(sortItems(items)).flatMap((row) => runsOf(row, reach).map((run) => lineOf(run, page)))
}

function sortItems(items: readonly PdfTextItem[]): PdfTextItem[] {
  return items
    .filter(({ str, x, y, width, height }) => cleanText(str) && [x, y, width, height].every(Number.isFinite))
    .toSorted((a, b) => b.y - a.y || a.x - b.x)
}

function rowsOf(pieces: readonly PdfTextItem[]): PdfTextItem[][] {
  const rows: PdfTextItem[][] = []
  for (const piece of pieces) {
    const row = rows.slice(-4).find((candidate) => {
      const rowHeight = median(candidate.map((other) => other.height))
      if (candidate.some((other) => isDropCapital(other, piece.height)) || isDropCapital(piece, rowHeight)) return false
      const height = Math.min(piece.height, rowHeight)
      return Math.abs(piece.y - median(candidate.map((other) => other.y))) <= Math.max(1.5, 0.3 * height)
    })
    if (!row) rows.push([piece])
    // Some documents print a word twice to make it bold.
    else if (!row.some((other) => isOverprint(piece, other))) row.push(piece)
  }
  return rows
}

/** A decorative letter reaches down to a line that it doesn't belong to. */
function isDropCapital({ str, height }: PdfTextItem, beside: number): boolean {
  return height >= 20 && height > 2 * beside && /^[a-z]$/i.test(str.trim())
}

function isOverprint(piece: PdfTextItem, other: PdfTextItem): boolean {
  return piece.str === other.str && Math.abs(piece.x - other.x) < 0.6 && Math.abs(piece.y - other.y) < 0.6
}

const sentenceGap = (last: PdfTextItem, piece: PdfTextItem) => Math.max(12, 1.3 * Math.min(last.height, piece.height))

/** Cuts a row where a gap is too wide to belong to a sentence. */
function runsOf(row: readonly PdfTextItem[], reach = sentenceGap): PdfTextItem[][] {
  const runs: PdfTextItem[][] = []
  for (const piece of row.toSorted((a, b) => a.x - b.x)) {
    const run = runs.at(-1)
    const last = run?.at(-1)
    const goesOn = last && gap(last, piece) <= reach(last, piece)
    if (goesOn) run?.push(piece)
    else runs.push([piece])
  }
  return runs
}

function gap(left: { x: number; width: number }, right: { x: number }): number {
  return right.x - (left.x + left.width)
}

/** Arabic and Hebrew. */
export const rightToLeft = /[\p{Script=Arabic}\p{Script=Hebrew}]/u
const mirrored: Readonly<Record<string, string>> = { '(': ')', ')': '(', '[': ']', ']': '[', '«': '»', '»': '«' }

/**
 * The pieces of a line as they are read. In Arabic and Hebrew that is from the right, with numbers and foreign words from
 * the left, and brackets lie the other way round.
 */
function asRead(pieces: readonly string[]): string {
  if (!pieces.some((text) => rightToLeft.test(text))) return pieces.join('')
  const letters = pieces.join('').match(/\p{L}/gu) ?? []
  const isFromRight = letters.filter((letter) => rightToLeft.test(letter)).length >= letters.length / 2
  const ways = pieces.map((text) => (rightToLeft.test(text) ? 'r' : /[\p{L}\p{N}]/u.test(text) ? 'l' : '-')).join('')
  const parts = Array.from(ways.matchAll(isFromRight ? /l(?:-*l)*|./g : /r(?:-*r)*|./g), ({ 0: part, index }) => {
    const texts = pieces.slice(index, index + part.length)
    if (isFromRight ? part.startsWith('l') : !part.startsWith('r')) return texts.join('')
    return texts
      .toReversed()
      .join('')
      .replaceAll(/[()[\]«»]/g, (sign) => mirrored[sign] ?? sign)
  })
  return (isFromRight ? parts.toReversed() : parts).join('')
}

function lineOf(run: readonly PdfTextItem[], page: number): PageLine {
  const x = run[0]?.x ?? 0
  const pieces = run.flatMap((piece, index) => {
    const before = run[index - 1]
    const letter = before ? before.width / Math.max(1, before.str.length) : 0
    const isApart = before && gap(before, piece) > Math.max(0.6, 0.28 * letter)
    return isApart ? [' ', piece.str] : piece.str
  })
  return {
    text: cleanText(asRead(pieces)),
    size: median(run.map(({ height }) => height)) || 10,
    x,
    y: median(run.map((piece) => piece.y)),
    width: Math.max(...run.map((piece) => piece.x + piece.width)) - x,
    page,
  }
}

/** Perhaps with the weight close before it. */
const price =
  /^(?:[\d.,/⁄]+\s*lbs?\.?\s+|[—–]\s+)?\d[\d,.]*\s*(?:[csegp]\s*p|(?:gold|silver|copper|electrum|platinum)\s+pieces?)\b/i

/** "2 cp (each)", but no sentence that goes on after it. */
const isPriceAlone = ({ text }: PageLine) => price.test(text) && /^\s*(?:\(.*\))?$/.test(text.replace(price, ''))

const property = String.raw`(?:ammunition|finesse|heavy|light|loading|reach|special|thrown|two-handed|versatile)(?: \([^()]*\))?`

/** What a table tells of its goods between their name and their price. */
const details = [
  /(?:(?:un)?common|(?:very )?rare|legendary|artifact)(?: \(.*\))?/,
  /[\d.,/⁄ +-]+(?:lbs?\.?|pounds?|kg)?|[—–-]/,
  // Of weapons and armor, newer books print the price behind all the rest.
  /\d+d\d+.*|\d+ piercing|\d+ \+ Dex.*|Str \d+|disadvantage|cleave|graze|nick|push|sap|slow|topple|vex/,
  new RegExp(`${property}(?:, ${property})*`),
]
const detail = new RegExp(`^(?:${details.map(({ source }) => source).join('|')})$`, 'i')

/** A price in a column of its own belongs to what stands before it. */
function withPrices(row: readonly PageLine[], isList: boolean): PageLine[] {
  const lines: PageLine[] = []
  for (const line of row) {
    const at = price.test(line.text) ? goodsBefore(lines, line, isList && isPriceAlone(line) ? Infinity : 240) : -1
    const named = lines[at]
    if (!named) lines.push(line)
    else
      lines[at] = {
        ...named,
        text: `${named.text} — ${line.text}`,
        width: line.x + line.width - named.x,
        tableRow: true,
      }
  }
  return lines
}

/** Where in its row stands what is sold at a price, or -1. */
function goodsBefore(row: readonly PageLine[], priced: PageLine, reach: number): number {
  const isNear = (at: number) => gap(row[at] ?? priced, row[at + 1] ?? priced) < reach
  const isName = ({ text }: PageLine) => text.length <= 72 && !/[.!?]$/.test(text) && /[a-z]/i.test(text)
  const last = row.length - 1
  const first = row.findLastIndex(({ text }) => !detail.test(text))
  const named = row[first]
  // A line of the column before it is no name: most begin within a sentence.
  const isTable = named && !named.tableRow && isName(named) && !/^\p{Ll}/u.test(named.text)
  if (isTable && row.every((_, at) => at < first || isNear(at))) return first
  const nearest = row[last]
  return nearest && isName(nearest) && isNear(last) ? last : -1
}
