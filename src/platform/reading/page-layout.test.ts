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

test.each<[string, PdfTextItem[], string[]]>([
  ['blanks and broken positions are left out', [item('  ', 0), item('x', Number.NaN), item('Ana', 0)], ['Ana']],
  ['a word printed twice is one', [item('Ana', 0), item('Ana', 0.5, 700.5)], ['Ana']],
  ['a word that follows itself is two', [item('Ana', 0), item('Ana', 18)], ['Ana Ana']],
  ['letters set apart make one word', [item('A', 0), item('na', 5.5)], ['Ana']],
  ['baselines differ a little within a row', [item('low', 25, 698.6), item('high', 0)], ['high low']],
  ['and more between rows', [item('low', 25, 696.5), item('high', 0)], ['high', 'low']],
  ['a price belongs to its goods', [item('Longsword', 0), item('15 gp', 195)], ['Longsword — 15 gp']],
  ['but not from across the page', [item('Longsword', 0), item('15 gp', 285)], ['Longsword', '15 gp']],
  ['or after a sentence', [item('Cost.', 0), item('15 gp', 195)], ['Cost.', '15 gp']],
  [
    'weights stay beside it',
    [item('Rope, hempen', 0), item('1 gp', 150), item('10 lb.', 250)],
    ['Rope, hempen — 1 gp', '10 lb.'],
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

test('two columns are read one after the other, above and below a heading', () => {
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
  expect(detectColumns([0, 0, 100, 100])).toBeUndefined()
  expect(detectColumns([0, 0, 130, 130])).toEqual([0, 130])
})

test('a large first letter joins its word, and the page’s number goes', () => {
  const capital = line('T', 54, 660, { size: 36, width: 20 })
  expect(read(line('42', 300, 900), capital, line('he dragon woke', 80, 680), line('17', 300, 20))).toEqual([
    '42',
    'The dragon woke',
  ])
  expect(read(line('I', 54, 660, { size: 12 }), line('am here', 80, 660))).toEqual(['I', 'am here'])
})
