import { groupBy } from '#model/base/group-by.ts'
import { withEnglishCoins } from '#model/base/money/read-money.ts'
import { longSheetText } from '#model/records/characters/character-sheet.ts'
import { type SheetReading, sheetTextFields } from '#model/records/characters/imported-sheet.ts'
import { sumNamed } from '#model/rules/items/names-money.ts'
import { saysNothing } from '#model/rules/sheet-import/sheet-fields.ts'
import { groupLine } from '#model/rules/items/line-of-list.ts'
import { goodsOfTable } from '#shell/table-of-goods.ts'
import { endOf } from '#platform/reading/page-columns.ts'
import { median, type PageLine } from '#platform/reading/page-lines.ts'
import { charactersIn, sheetFieldsFromText, withCompanionApart } from './sheet-from-text.ts'
import { copyrightLine, labelPattern, largeBoxes, printedLabel, unadorned, withPlainLabels } from './sheet-labels.ts'

/** How far a typed line may begin from the page's edge: lists are indented. */
const widestIndent = 70

const goodsHeadings = {
  name: /^(?:items?|names?|equipment|inventory|gear|things?|objects?)$/i,
  count: /^(?:qty|quantity|amount|count|number|#)/i,
  price: /^(?:value|cost|price)/i,
}

const label = new RegExp(`\\b(?:${labelPattern})\\b:?`, 'i')
/** "AC: 14", "HP 27", or a label alone. */
const labelled = new RegExp(`^(?:${labelPattern})(?:\\s*:|\\s+[+-]?\\d|$)`, 'i')

/** "Half-elf ranger 4 (hunter), neutral". */
const calling =
  /^([^\d:]*?),? ?\b((?:artificer|barbarian|bard|cleric|druid|fighter|monk|paladin|ranger|rogue|sorcerer|warlock|wizard)\b(?:\([^()]*\)|.)*?)(?: - |[,;|]| {2}|$)/is
const levels =
  /\b(?:de )?(?:level|lvl\.?|stufe|niveau|nivel|nível|poziom) +(\d{1,2})\b|\b(\d{1,2})(?:st|nd|rd|th)[ -]level\b/i

type Row = readonly PageLine[]

/** Reads pages that somebody typed from top to bottom. A form, whose boxes stand all over its pages, gives nothing. */
export function sheetFromTypedPage(printed: readonly PageLine[]): SheetReading | undefined {
  return sheetFromLines(typedText(printed))
}

/** Whose part of a document begins on a line, with a title such as "Milo Reed" above "Gnome wizard 3". */
function nameInTitle(lines: readonly string[], at: number): string | undefined {
  // On a photo, empty lines stand between them.
  const beginning = lines
    .slice(at, at + 6)
    .filter(Boolean)
    .slice(0, 3)
  const isCalling = (line: string) => calling.test(line.replace(/^class[^:]*:/i, ''))
  const title = beginning.some(isCalling) ? titleOf(beginning.join('\n')) : ''
  const [, name = ''] = /^\nName: (.+)(?:\nRace: .*\nClass: .*\d|$)/.exec(title) ?? []
  return name && lines[at]?.includes(name) ? name : undefined
}

/** Each character of a document, by their labels or their titles. Whoever is only spoken of has no scores. */
export function charactersOn(text: string): { name: string; text: string }[] {
  const labelled = charactersIn(text)
  if (labelled.length > 0) return labelled
  const lines = text.split('\n')
  const found: { name: string; start: number }[] = []
  for (let at = lines.length - 1; at >= 0; at -= 1) {
    const name = nameInTitle(lines, at)
    const [next] = found
    const part = name ? lines.slice(at, next?.start).join('\n') : ''
    // A name may stand on each page.
    if (next && name === next.name) next.start = at
    else if (name && [/\bdex/i, /\bcon/i, /\bwis/i].every((score) => score.test(part)))
      found.unshift({ name, start: at })
  }
  return found.map(({ name, start }, at) => {
    return { name, text: lines.slice(at && start, found[at + 1]?.start).join('\n') }
  })
}

/** The sheet that lines of text amount to, with all that it has no place for. */
export function sheetFromLines(lines: string): SheetReading | undefined {
  const { own, companions } = withCompanionApart(charactersOn(lines)[0]?.text ?? lines)
  const reading = sheetFieldsFromText(own + titleOf(own))
  if (!reading) return undefined
  return withUntold(reading, withPlainLabels(withEnglishCoins(own)), companions)
}

/** Most call a sheet by its character's name, with race and class below it or beside it. Labels elsewhere say it better. */
export function titleOf(text: string): string {
  const lines = withPlainLabels(text)
    .replace(/^\s*(?:character:|(?:character )?name\b)[\s:=-]*/i, '')
    .replaceAll(/^\s*race ?[/&] ?class\b[\s:=-]*/gim, '')
    .replaceAll(/[\u2013\u2014]/g, '-')
    .replaceAll(/(?<=\d) [·•] /g, ', ')
    .replaceAll(/ [·•] /g, ' ')
    .replaceAll(/^([^\d()\n]+) \(([^()\n]*\d)\)$/gm, '$1, $2')
    .split('\n')
    // On a picture of a phone's screen, the time stands above all.
    .filter((line) => line.trim() && !/^\W*\d{1,2}:\d\d\b/.test(line))
  const isCard = /\bhp\b/i.test(text)
  const [title = '', below = ''] = lines
  const isName = /^(?:class|level|race|species|background)\b[^:]*:/i.test(below) && isNameLike(title)
  // What it was written with may have a line above it, too.
  const found = [0, 1].map((at) => callingIn(lines.slice(at), isCard)).find(Boolean)
  return found ?? (isName ? `\nName: ${title}` : '')
}

const isNameLike = (text: string) => !/[\d:]|\bsheet\b/i.test(text) && !printedLabel(text)

function callingIn([title = '', second = '', third = '']: readonly string[], isCard: boolean): string {
  // A long line may go on below itself.
  const below = second.endsWith(' -') ? `${second} ${third}` : second
  const [, name = title, beside = below] = /^(.+?)(?: - |, )(.*)/.exec(title) ?? []
  const [told = '', before = '', behind = before] = levels.exec(beside) ?? []
  const [, race = '', classes = ''] =
    calling.exec(beside.replace(told, '').replace(/^\s+|(?<![\s-])[\s-]+$/g, '')) ?? []
  // A child's card has no level. Elsewhere, a wizard may live there.
  const isTold = /\d/.test(behind + classes) || (isCard && beside.trim().split(/\s+/).length < 4)
  return classes && isTold && isNameLike(name) ? `\nName: ${name}\nRace: ${race}\nClass: ${classes} ${behind}` : ''
}

/** "Age: 20": no field has it, though another one may have that number. */
const withoutField =
  /^\W*(?:age|height|weight|size|(?:heroic )?inspiration|death saves|successes|failures|spell (?:save dc|attack bonus)|passive \w+)\b\W*\d/i

/** With the lines that a sheet has no place for, such as what happened before: each word and each number is kept. */
export function withUntold(reading: SheetReading, text: string, companions = ''): SheetReading {
  const told = sheetTextFields.map((field) => reading[field]).join('\n')
  const numbersIn = (part: string) => part.replaceAll(/(?<=\d)[.,'’](?=\d{3}(?!\d))/g, '').match(/\d+/g) ?? []
  const numbers = new Set(numbersIn(JSON.stringify({ ...reading, uncounted: [] })))
  const isTold = (part: string) =>
    /\p{L}{2}/u.test(part)
      ? saysNothing.test(part) || copyrightLine.test(part) || told.includes(part)
      : numbersIn(part).every((number) => numbers.has(number))
  const untold = text
    .split('\n')
    .filter(
      (line) =>
        withoutField.test(line) || !line.split(label).every((part) => isTold(part.trim().replaceAll(/\s+/g, ' '))),
    )
  return { ...reading, other: longSheetText([reading.other, ...untold, companions].join('\n').trim()) }
}

/** With each row of a table in a line: "STR: 8 (-1)", "Dagger × 2 (2 gp)". Empty where a form was printed. */
export function typedText(printed: readonly PageLine[]): string {
  const pages = [...groupBy(printed, ({ page }) => page).values()].map(rowsOf)
  const rows = pages.flat()
  const edge = Math.min(...printed.map(({ x }) => x))
  const atEdge = rows.filter(([first]) => first && first.x - edge < widestIndent)
  const parted = pages.map(withListsApart)
  const all = parted.flat()
  const isForm = all.some((row) => !goodsHead(row) && row.slice(1).some(isTitle))
  // Titles stand in the middle, and the parts of a spreadsheet beside each other.
  if (isForm || (atEdge.length < 0.8 * rows.length && !all.some(goodsHead))) return ''

  const lines: string[] = []
  const inOrder = parted.flatMap(withLabelsFirst)
  for (let at = 0; at < inOrder.length; at += 1) {
    const [head = [], ...below] = inOrder.slice(at)
    const table = goodsBelow(head, below) ?? valuesBelow(head, below)
    lines.push(...(table?.lines ?? [lineOf(head)]))
    at += table?.rows ?? 0
  }
  return lines.join('\n')
}

/** A chatbot's answer may be pasted with its marks: "## Gear", "**Race:** Elf" and the line below a table's head. */
const marks = /\*\*|^#+ |^(?=.*---)[|: -]+$/g

/** On a photo, the border of a table is read as a sign. */
function cellsOf(line: PageLine): PageLine[] {
  const letter = line.width / line.text.length
  return [...unadorned(line.text.replaceAll(marks, '')).matchAll(/[^|\s][^|]*/g)].map(({ 0: part, index }) => {
    const text = part.trim()
    return { ...line, text, x: line.x + letter * index, width: letter * text.length }
  })
}

/** "Ability, Score, Modifier", or "Stats" beside "Name: Ana": the names below them say it again. */
const abilityHead = /^(?:abilit(?:y|ies)|ability scores|attributes|stats|combat|scores?|mod(?:ifier)?s?\.?|saves?)$/i
const withoutAbilityHead = (row: Row) =>
  row.filter(({ text }, at) => {
    const next = row[at + 1]?.text ?? ''
    const isOfSaves = /^saves?$/i.test(text) && next && !abilityHead.test(next) && !printedLabel(next)
    return row.length === 1 || !abilityHead.test(text) || /^[+-]?\d/.test(next) || isOfSaves
  })

function rowsOf(lines: Row): Row[] {
  const rows: PageLine[][] = []
  for (const line of lines.flatMap(cellsOf).toSorted((a, b) => b.y - a.y)) {
    const row = rows.at(-1)
    if (row?.[0] && row[0].y - line.y <= 0.4 * Math.min(row[0].size, line.size)) row.push(line)
    else rows.push([line])
  }
  return rows.map((row) => withoutAbilityHead(row.toSorted((a, b) => a.x - b.x))).filter(({ length }) => length > 0)
}

/** Boxes may have their label at the bottom: it belongs to what is nearest. */
function withLabelsFirst(rows: readonly Row[]): Row[] {
  const isLabels = (row: Row = []) => row.length > 1 && row.every(({ text }) => printedLabel(text))
  const isNumbers = (row: Row = []) => row.length > 0 && row.every(({ text }) => /^[+\-\u2212]?\d/.test(text))
  const gapAbove = (at: number) => yOf(rows[at - 1]) - yOf(rows[at])
  const inOrder = [...rows]
  for (const [at, labels] of rows.entries()) {
    const numbers = rows[at - 1]
    if (!numbers || !isLabels(labels) || !isNumbers(numbers) || numbers.length * 2 <= labels.length) continue
    const others = [isLabels(rows[at - 2]) && gapAbove(at - 1), isNumbers(rows[at + 1]) && gapAbove(at + 1)]
    if (others.every((gap) => gap === false || gapAbove(at) < 0.8 * gap)) inOrder.splice(at - 1, 2, labels, numbers)
  }
  return inOrder
}

const isPurse = ({ text }: PageLine) =>
  /^(?:coins?|currency|money|purse|wealth|[csegp]p|copper|silver|electrum|gold|platinum)$/i.test(text)
const isGoodsHeading = ({ text }: PageLine) => Object.values(goodsHeadings).some((heading) => heading.test(text))
const isTitle = ({ text }: PageLine) => largeBoxes.test(printedLabel(text) ?? '')

/** What begins a list beside something else: "Item" and "Qty" beside "Name: Ana", or coins below "Money" or beside goods. */
const headBeside = (row: Row = [], next: Row = []) =>
  row.find((cell, at) => {
    const before = row.slice(0, at)
    const isAbove = isTitle(cell) && next.some((other) => isPurse(other) && Math.abs(other.x - cell.x) < 20)
    if (isPurse(cell)) return at > 0 && (isAbove || goodsHead(before))
    if (!isGoodsHeading(cell) || !goodsHead(row.slice(at))) return false
    const [first] = [...before, ...next.filter(({ x }) => x < cell.x - 2)]
    const isSecond = before.some(({ text }) => text === cell.text)
    return isSecond || (first && printedLabel(first.text) && !before.slice(-1).some(isGoodsHeading))
  })

/** In spreadsheets, coins and goods often stand beside something else, perhaps with a title above them. */
function withListsApart(rows: Row[]): Row[] {
  const headings = rows.findIndex((row, at) => headBeside(row, rows[at + 1]))
  const heading = headBeside(rows[headings], rows[headings + 1])
  if (!heading) return rows
  const isInList = ({ x }: PageLine) => x >= heading.x - 2
  const title = rows[headings - 1]?.find(isInList)
  const head = title && isTitle(title) ? headings - 1 : headings
  // Below an empty row, something else begins.
  const gapAbove = (at: number) => yOf(rows[at - 1]) - yOf(rows[at])
  const below = rows
    .slice(head)
    .findIndex((row, at) => !row.some(isInList) || (at > 1 && gapAbove(head + at) > 1.5 * gapAbove(head + 1)))
  const end = below < 0 ? rows.length : head + below
  const both = rows.slice(head, end)
  const list = both.map((row) => row.filter(isInList))
  const others = both.map((row) => row.filter((cell) => !isInList(cell))).filter(({ length }) => length > 0)
  return others.length > 0 ? withListsApart([...rows.slice(0, head), ...list, ...others, ...rows.slice(end)]) : rows
}

const yOf = (row: Row = []) => row[0]?.y ?? 0
const middle = ({ x, width }: PageLine) => x + width / 2

/**
 * Finds the cell of a row that stands in the column of a heading. Spreadsheets write numbers at the right edge of theirs,
 * often nearer to the next heading: the rows in which nothing is missing tell.
 */
function columnsOf(head: Row, rows: readonly Row[]) {
  const whole = rows.filter(({ length }) => length === head.length).slice(0, 30)
  const columns = head.map((heading, at) => ({ heading, cells: [heading, ...whole.flatMap((row) => row[at] ?? [])] }))
  const gapsBetween = (cell: PageLine, other: PageLine) =>
    [cell.x - other.x, middle(cell) - middle(other), endOf(cell) - endOf(other)].map(Math.abs)
  const columnOf = (cell: PageLine) => {
    const far = ({ cells }: (typeof columns)[number]) => Math.min(...cells.flatMap((other) => gapsBetween(cell, other)))
    return columns.toSorted((a, b) => far(a) - far(b))[0]?.heading
  }
  return (heading: PageLine | undefined, row: Row) =>
    row
      .filter((cell) => columnOf(cell) === heading)
      .map(({ text }) => text)
      .join(' ')
}

/**
 * What comes before the next table, and before the first row with a label of its own, such as "AC: 14", or with too few
 * cells or too many.
 */
function rowsBelow(head: Row, below: readonly Row[], fewest: number, isPart = (_: Row) => false): readonly Row[] {
  const isOther = (row: Row) =>
    row.length < fewest ||
    row.length > head.length ||
    goodsHead(row) ||
    (!isPart(row) && row.some(({ text }) => labelled.test(text)))
  const end = below.findIndex(isOther)
  return end < 0 ? below : below.slice(0, end)
}

interface Table {
  lines: string[]
  /** How many there are below its head. */
  rows: number
}

/** The headings of what things are called, how many there are and what one is worth. */
function goodsHead(row: Row): (PageLine | undefined)[] | undefined {
  const columns = Object.values(goodsHeadings).map((heading) => row.find(({ text }) => heading.test(text)))
  const [name, ...others] = columns
  return name && others.some(Boolean) ? columns : undefined
}

/** "Gold", "Silver pieces": many count their money among their goods. */
const isCoin = (text: string) => sumNamed(`1 ${text}`) !== undefined

const isAmongGoods = ([first, ...figures]: Row) =>
  first !== undefined &&
  (figures.length > 0
    ? isCoin(first.text) && figures.every(({ text }) => /^\d[\d., ]*(?:[csegp]p)?$/i.test(text))
    : groupLine.test(first.text))

function goodsBelow(head: Row, below: readonly Row[]): Table | undefined {
  const columns = goodsHead(head)
  if (!columns) return undefined
  const rows = rowsBelow(head, below, 1, isAmongGoods)
  const cellBelow = columnsOf(head, rows)
  const cells = withoutWraps(rows).map((row) => columns.map((heading) => cellBelow(heading, row)))
  const { goods } = goodsOfTable([['Item', 'Qty', columns[2]?.text ?? ''], ...cells], {})
  const lines = goods.map(({ name, quantity, price }) => {
    const count = Number(/^\d+/.exec(quantity)?.[0] ?? 1)
    return name + (count === 1 ? '' : ` × ${count}`) + (price && ` (${price.replace(/\d$/, '$& gp')})`)
  })
  return { lines: ['Items', ...lines], rows: rows.length }
}

/** A long name goes on below itself, nearer than the next one. */
function withoutWraps(rows: readonly Row[]): Row[] {
  const gaps = rows.map((row, at) => yOf(rows[at - 1]) - yOf(row))
  const usual = median(gaps.slice(1))
  const whole: PageLine[][] = []
  for (const [at, row] of rows.entries()) {
    const gap = gaps[at] ?? 0
    if (at > 0 && gap > 0 && gap < 0.75 * usual) whole.at(-1)?.push(...row)
    else whole.push([...row])
  }
  return whole
}

/** Labels in a row, with their values below them. The rows may have a name, too. */
function valuesBelow(head: Row, below: readonly Row[]): Table | undefined {
  const rows = rowsBelow([...head, ...head.slice(-1)], below, 2)
  if (head.length < 2 || rows.length === 0 || !head.every(({ text }) => printedLabel(text))) return undefined
  const values = rows.map((row) => row.slice(row.length > head.length ? 1 : 0))
  const cellBelow = columnsOf(head, values)
  const linesOf = (some: readonly Row[]) =>
    head.flatMap((label, at) => {
      // Where none is missing, their order tells more than their places: bars don't stand below each other.
      const valueIn = (row: Row) => (row.length === head.length ? row[at]?.text : cellBelow(label, row))
      const value = some.map(valueIn).join(' ')
      return value.trim() ? [`${label.text}: ${value}`] : []
    })
  // A DM may have the whole party in a table, with a row for each.
  const isParty = [/^(?:character|name)/i, /^class/i].every((name) => head.some(({ text }) => name.test(text)))
  return { lines: isParty ? values.flatMap((row) => linesOf([row])) : linesOf(values), rows: rows.length }
}

/** "Strength: 18 +4", and each label in a line of its own; but "Name Bonus Damage" only stands above a table. */
function lineOf(row: Row): string {
  if (!printedLabel(row[0]?.text ?? '')) return row.map(({ text }) => text).join('  ')
  const parts: string[][] = []
  for (const { text } of row)
    if (printedLabel(text)) parts.push([text])
    else parts.at(-1)?.push(text)
  return parts
    .map(([first = '', ...values]) => {
      const isValue =
        values.length === 1 || (values.length > 1 && values.every((value) => /^[+\-\u2212]?\d/.test(value)))
      // Of "Gold | 340 | 340 gp", nobody has 340,340. Within a cell, "1 200" is 1,200.
      const value = values.map((text, at) => (at > 0 && /^\d{3}(?!\d)/.test(text) ? ` ${text}` : text)).join(' ')
      return isValue ? `${first.replace(/:$/, '')}: ${value}` : [first, ...values].join('  ')
    })
    .join('\n')
}
