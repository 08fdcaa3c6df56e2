/*
 * Checks how scattered text comes into reading order, with the two stages tested apart. Pieces go
 * through `textItemsToLines`, which forms rows, words and priced goods; ready-made lines go
 * straight into `orderPageLines`, for columns, headings and tables. Both helpers keep the text
 * alone, so positions count only through the order and the joining that they cause.
 */
import { expect, test } from 'vitest'
import { detectColumns } from './page-columns.ts'
import { type PageLine, type PdfTextItem, textItemsToLines } from './page-lines.ts'
import { orderPageLines } from './page-order.ts'

const item = (str: string, x: number, y = 700, width = 5 * str.length): PdfTextItem => ({
  str,
  x,
  y,
  width,
  height: 10,
})
const texts = (...items: PdfTextItem[]) => textItemsToLines(items, 1).map(({ text }) => text)

// Many positions lie close to a limit. With letters 10 high, baselines in a row may differ by 3:
// 1.4 makes one row, 3.5 makes two. “Ana” ends at 15, so the next at 18 is far enough for a blank,
// while 0.5 after “A” is not. A price must begin less than 240 after its goods: “Longsword” ends
// at 45, so 195 is near enough and 285 just isn't. Three rows with a lone price lift that limit
// for “Ale”.
test.each<[string, PdfTextItem[], string[]]>([
  ['blanks and broken positions are left out', [item('  ', 0), item('x', Number.NaN), item('Ana', 0)], ['Ana']],
  ['a word printed twice is one', [item('Ana', 0), item('Ana', 0.5, 700.5)], ['Ana']],
  ['a word that follows itself is two', [item('Ana', 0), item('Ana', 18)], ['Ana Ana']],
  ['letters set apart make one word', [item('A', 0), item('na', 5.5)], ['Ana']],
  ['baselines differ a little within a row', [item('low', 25, 698.6), item('high', 0)], ['high low']],
  ['and more between rows', [item('low', 25, 696.5), item('high', 0)], ['high', 'low']],
  ['a price belongs to its goods', [item('Longsword', 0), item('15 gp', 195)], ['Longsword — 15 gp']],
  ['but not from across the page', [item('Longsword', 0), item('15 gp', 285)], ['Longsword', '15 gp']],
  [
    'unless it is one of a list',
    [700, 680, 660].flatMap((y) => [item('Ale', 0, y), item('4 cp', 480, y)]),
    ['Ale — 4 cp', 'Ale — 4 cp', 'Ale — 4 cp'],
  ],
  ['or after a sentence', [item('Cost.', 0), item('15 gp', 195)], ['Cost.', '15 gp']],
  [
    'weights stay beside it',
    [item('Rope, hempen', 0), item('1 gp', 150), item('10 lb.', 250)],
    ['Rope, hempen — 1 gp', '10 lb.'],
  ],
  [
    'or come after it',
    [
      item('Bell', 0),
      item('1/2 lb.', 150),
      item('1 gp', 250),
      item('Bag', 300),
      item('Very rare', 400),
      item('9 gp', 500),
    ],
    ['Bell — 1 gp', '1/2 lb.', 'Bag — 9 gp', 'Very rare'],
  ],
  [
    'a rarity that has a price takes none from the column before it',
    [item('whoever crosses it', 0), item('Rare', 150), item('900 gp', 250)],
    ['whoever crosses it', 'Rare — 900 gp'],
  ],
  [
    'Hebrew is read from the right, with its numbers from the left',
    [item('(', 0), item('\u05D1', 5), item('12', 20), item(':', 30), item('30', 35), item(')', 45), item('\u05D0', 55)],
    ['\u05D0 (12:30 \u05D1)'],
  ],
  [
    'and within a sentence of ours, too',
    [item('the', 0), item('\u05D1', 18), item('\u05D0', 23), item('said', 31)],
    ['the \u05D0\u05D1 said'],
  ],
])('%s', (_, items, expected) => expect(texts(...items)).toEqual(expected))

const line = (text: string, x: number, y: number, fields: Partial<PageLine> = {}): PageLine => ({
  text,
  x,
  y,
  size: 10,
  width: 180,
  page: 1,
  ...fields,
})
const read = (...lines: PageLine[]) => orderPageLines(lines, 612).map(({ text }) => text)

test('a page’s number is no part of it, but the last row of a table is', () => {
  const names = ['CP', 'SP'].map((name, index) => line(name, 54 + 200 * index, 60))
  expect(read(...names, line('12', 54, 40))).toEqual(['CP', 'SP'])
  // The same “12” stays once a “7” stands level with it under the other name; the four are then
  // read column by column.
  expect(read(...names, line('12', 54, 40), line('7', 254, 40))).toEqual(['CP', '12', 'SP', '7'])
})

test('two columns are read one after the other, above and below a heading', () => {
  // The lines go in row by row, left and right in turn, so an order that merely followed their
  // height would fail here.
  const columns = [700, 680, 400, 380].flatMap((y) => [
    line(`The left column at ${y}`, 54, y),
    line(`The right column at ${y}`, 306, y),
  ])
  expect(read(...columns, line('A heading', 200, 500, { width: 200 }))).toEqual([
    'The left column at 700',
    'The left column at 680',
    'The right column at 700',
    'The right column at 680',
    'A heading',
    'The left column at 400',
    'The left column at 380',
    'The right column at 400',
    'The right column at 380',
  ])
  // Four beginnings are the fewest that are looked at, and two columns must begin at least 120
  // apart: 100 is too near, 130 is enough.
  expect(detectColumns([0, 0, 100, 100])).toBeUndefined()
  expect(detectColumns([0, 0, 130, 130])).toEqual([0, 130])
})

test('a large first letter joins its word, and the page’s number goes', () => {
  // Its baseline is 20 below that of the line it belongs to, but at 36 high it reaches up to 696,
  // past that line's letters.
  const capital = line('T', 54, 660, { size: 36, width: 20 })
  expect(read(line('42', 300, 900), capital, line('he dragon woke', 80, 680), line('17', 300, 20))).toEqual([
    '42',
    'The dragon woke',
  ])
  expect(read(line('I', 54, 660, { size: 12 }), line('am here', 80, 660))).toEqual(['I', 'am here'])
})

test('a table below two columns is read row by row, with its title', () => {
  const columns = [700, 688, 676, 664].flatMap((y) => [
    line(`The left column at ${y}`, 54, y, { width: 230 }),
    line(`The right column at ${y}`, 318, y, { width: 230 }),
  ])
  // The cells at 222 and 345 lie on either side of the right column's edge at 318, so reading by
  // columns would tear each row apart. Only the goods carry `tableRow`.
  const rows = ['Club — 1 sp', 'Dagger — 2 gp', 'Greataxe — 30 gp'].flatMap((goods, row) => [
    line(goods, 57, 590 - 14 * row, { width: 130, tableRow: true }),
    line(`Damage ${row}`, 222, 590 - 14 * row, { width: 40 }),
    line(`Weight ${row}`, 345, 590 - 14 * row, { width: 20 }),
  ])
  const header = ['Name', 'Damage', 'Weight'].map((text, cell) =>
    line(text, [57, 222, 345][cell] ?? 0, 604, { width: 30 }),
  )
  const title = line('Weapons', 54, 624, { size: 15, width: 60 })
  expect(read(...columns, title, ...header, ...rows)).toEqual(
    [...columns.filter(({ x }) => x === 54), ...columns.filter(({ x }) => x === 318), title, ...header, ...rows].map(
      ({ text }) => text,
    ),
  )
  // The list of the left column alone, beside text.
  const beside = [590, 576, 562].map((y) => line(`Beside the list at ${y}`, 318, y, { width: 230 }))
  const list = rows.filter(({ tableRow }) => tableRow)
  // The last seven are the right column's four lines and the three beside the list, so the list
  // must have come before them, with the left column.
  expect(read(...columns, ...list, ...beside).slice(-7)).toEqual(
    [...columns.filter(({ x }) => x === 318), ...beside].map(({ text }) => text),
  )
})
