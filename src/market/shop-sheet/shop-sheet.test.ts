/*
 * Tests the printed price list of a shop from stored records to PDF and back. Most tests go
 * through draw, which builds a campaign table and gets one content stream per page; some check
 * those streams as text, while others wrap them with ShopSheetWriter and let pdf.js read the file
 * again through readBack. That second path shows what a reader really finds: the text, its
 * position, and what pasting it into another shop yields. The smaller tests pin down file names,
 * escaping, line breaking and the check for letters that can't be printed.
 */
import type { ClipboardEvent } from 'react'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, test } from 'vitest'
import { maxCopper } from '#model/base/money/coins.ts'
import { campaign, marketEvent, shop, stockLine } from '#model/testing/campaign.ts'
import { pastedGoods } from '#shell/pasted-goods.ts'
import { sampleShopNotes } from '#storage/rules/sample-campaign.ts'
import { shopSheetFileName } from './download-shop-sheet.ts'
import { ShopSheetLayout, type ShopSheetOptions } from './shop-sheet-layout.ts'
import { ShopSheetWriter } from './shop-sheet-writer.ts'
import { escapePdfText, lacksLetters, winAnsiExtraCodes, wrapSheetText } from './sheet-text.ts'

/**
 * Months count from zero, so 11 is December; the footers below expect "19 Dec 2026". The date is
 * fixed so that the drawn pages don't change from day to day.
 */
const issued = new Date(2026, 11, 19)

/** Draws the list of a campaign's only shop. */
function draw(stores: Parameters<typeof campaign>[0], options: Partial<ShopSheetOptions> = {}): string[] {
  // The spread comes last, so a test that passes its own stock replaces the empty one.
  const table = campaign({ stock: [], ...stores })
  return ShopSheetLayout({ table, shop: table.shops[0] ?? shop(), issued, showDollars: false, ...options })
}

/**
 * The part of a pdf.js text item that the tests use. The last two of the six numbers in transform
 * are x and y, in points from the lower left corner of the page.
 */
interface Piece {
  str: string
  width: number
  transform: number[]
}

/** The pieces of text on each page, as a reader of PDF files finds them. */
async function readBack(file: string): Promise<Piece[][]> {
  // The writer's file is all ASCII, so each character code fits in one byte and the array has the
  // same offsets as the string.
  const loading = getDocument({ data: Uint8Array.from(file, (letter) => letter.charCodeAt(0)), verbosity: 0 })
  const document = await loading.promise
  const pages: Piece[][] = []
  for (let number = 1; number <= document.numPages; number++) {
    // Without this option pdf.js may replace some characters by their normalized forms, and the
    // comparison with the original text would fail.
    const { items } = await (await document.getPage(number)).getTextContent({ disableNormalization: true })
    pages.push((items as Piece[]).filter(({ str }) => str.trim()))
  }
  // Frees what pdf.js holds for the document. The pieces are plain data by now and outlive it.
  await loading.destroy()
  return pages
}

/**
 * Wrapping turns spaces into line breaks, so text is compared with the blanks taken out on both
 * sides.
 */
const withoutBlanks = (text: string) => text.replace(/\s/g, '')
/**
 * Codes 161 to 255, less the soft hyphen at 173.
 */
const latin = String.fromCharCode(...Array.from({ length: 95 }, (_, index) => 161 + index)).replace('\u00AD', '')
const ascii = String.fromCharCode(...Array.from({ length: 94 }, (_, index) => 33 + index))
const writable = ascii + latin + [...winAnsiExtraCodes.keys()].join('')

test('a full shop with long notes comes back whole, on the paper and in reach of the file’s own index', async () => {
  const prose = 'Forged in the café (by “Zoë”) — 5 € \\ pound. '.repeat(50).slice(0, 2000)
  // Four kinds of hard notes: accents with brackets and a backslash, 1,998 wide letters without a
  // space to break at, every writable character, and capitals in ordinary words.
  const notes = [prose, 'WM@'.repeat(666), writable.repeat(10).slice(0, 2000), 'MIGHTY SWORD OF DOOM '.repeat(95)]
  const lines = Array.from({ length: 300 }, (_, index) =>
    stockLine({ id: `${index}`, name: `Épée (${String(index).padStart(3, '0')})`, notes: notes[index % 4] ?? '' }),
  )
  lines.push(stockLine({ id: 'tome', name: 'Tome', notes: prose.repeat(5) }))
  const sold = shop({
    name: 'THE (VERY) FULL SACK OF MÖRK '.repeat(4),
    place: 'Wöm '.repeat(60),
    notes: prose.repeat(8),
  })
  const file = ShopSheetWriter(draw({ shops: [sold], stock: lines }))

  const pages = await readBack(file)
  // Keeps only the body. The footer stands at exactly 36 and the name repeated on later pages lies
  // above the rule at 717; either would otherwise cut through a note that runs across two pages.
  const isText = ({ transform: [, , , , , y = 0] }: Piece) => y > 36 && y < 717
  const text = withoutBlanks(
    pages
      .flat()
      .filter(isText)
      .map(({ str }) => str)
      .join(''),
  )
  expect(text).toContain(withoutBlanks(prose.repeat(8)))
  // Name, price, quantity and note must follow each other in reading order. The 5 gp and 3 on hand
  // are what stockLine fills in when a test gives neither.
  for (const { name, notes: note } of lines) expect(text).toContain(withoutBlanks(`${name}5 gp3 on hand·${note}`))
  for (const { transform, width } of pages.flat()) {
    expect(transform[4]).toBeGreaterThanOrEqual(54)
    // 612 is the width of the page in the writer's MediaBox, so no text may run off the paper.
    expect((transform[4] ?? 0) + width).toBeLessThanOrEqual(612)
    expect(transform[5]).toBeGreaterThanOrEqual(36)
  }

  const index = Number(/startxref\n(\d+)\n%%EOF\n$/.exec(file)?.[1])
  expect(file.slice(index)).toMatch(/^xref\n0 /)
  // Matches only the entries in use, marked n; the free entry that opens the table ends in f.
  const offsets = [...file.slice(index).matchAll(/^(\d{10}) 00000 n $/gm)].map(([, offset]) => Number(offset))
  // Catalog, page tree and two fonts make four objects, and each page adds itself and its stream:
  // three pages would give ten.
  expect(offsets).toHaveLength(4 + 2 * pages.length)
  for (const [at, offset] of offsets.entries()) expect(file.slice(offset)).toMatch(new RegExp(`^${at + 1} 0 obj\n`))
})

test('what fits stands at its place, and a longer list goes on under the shop’s name', () => {
  const [page = '', ...none] = draw({
    shops: [shop({ place: 'Docks', category: 'smith', wealth: 'rich', notes: sampleShopNotes })],
  })
  expect(none).toEqual([])
  // Keeps the lines that draw text, which begin with BT, and the stroked rules, which end in S.
  expect(page.split('\n').filter((line) => /^BT|S$/.test(line))).toEqual([
    'BT /F2 22 Tf 1 0 0 1 54.00 714.00 Tm (The Full Sack) Tj ET',
    '54 704.00 m 558 704.00 l S',
    'BT /F1 11 Tf 1 0 0 1 54 677.00 Tm (Mira  \\267  Docks) Tj ET',
    'BT /F1 11 Tf 1 0 0 1 54 658.00 Tm (Smith  \\267  Rich shop) Tj ET',
    'BT /F1 11 Tf 1 0 0 1 54 635.00 Tm (Asking prices. 10 cp = 1 sp, 10 sp = 1 gp, and 10 gp = 1 pp. The shop pays 50% when buying) Tj ET',
    'BT /F1 11 Tf 1 0 0 1 54 620.00 Tm (from you. Charisma takes 1% off what you pay for each point above 10, up to 20%.) Tj ET',
    'BT /F2 12 Tf 1 0 0 1 54.00 588.00 Tm (For sale) Tj ET',
    'BT /F1 11 Tf 1 0 0 1 54 565.00 Tm (No items.) Tj ET',
    'BT /F1 9 Tf 1 0 0 1 54 36 Tm (19 Dec 2026) Tj ET',
  ])

  const stock = Array.from({ length: 20 }, () => stockLine({ rarity: 'rare', quantity: 0 }))
  // The rate of 1.5 turns the usual 5 gp into 7 gp, 5 sp, as the first page shows.
  const pages = draw({ shops: [shop({ sellRate: 1.5 })], stock }, { showDollars: true })
  expect(pages).toHaveLength(2)
  expect(pages[0]).toContain('BT /F1 11 Tf 1 0 0 1 391.67 565.00 Tm (7 gp, 5 sp  \\(about $1,875 modern\\)) Tj ET')
  expect(pages[0]).toContain('(Rare  \\267  Sold out)')
  expect(pages[1]).toContain('BT /F2 11 Tf 1 0 0 1 54.00 725.00 Tm (The Full Sack) Tj ET')
  expect(pages[1]).toContain('54 717.00 m 558 717.00 l S')
  expect(pages[1]).toMatch(/\(19 Dec 2026 {3}2 \/ 2\) Tj ET$/)
})

test('a list that is copied out of its PDF fills the shelves of another shop', async () => {
  const kinds = [
    { quantity: 12, notes: '' },
    { quantity: 0, notes: 'Worth 5 gp' },
    { quantity: null, notes: '' },
    {
      quantity: null,
      notes: 'Forged in the old tower, as everybody knows who was there that winter. '.repeat(4).trim(),
    },
  ]
  // The names carry commas and numbers on purpose, since a paste could take them for prices or
  // quantities. Each is unique, which the sorting below relies on.
  const stock = kinds.flatMap((kind, at) =>
    Array.from({ length: 8 }, (_, index) =>
      stockLine({
        ...kind,
        id: `${at}${index}`,
        name: `Rope, ${10 + index * 10} ft, ${'abcd'.charAt(at)}`,
        copper: 123_456,
      }),
    ),
  )
  const pages = await readBack(ShopSheetWriter(draw({ stock }, { showDollars: true })))
  const text = pages.flatMap((page) => page.map(({ str }) => str)).join('\n')
  const event = { clipboardData: { getData: () => text }, preventDefault: () => {} } as unknown as ClipboardEvent
  const goods = pastedGoods(event, { notes: '' })
  const byName = (a: { name: string }, b: { name: string }) => (a.name < b.name ? -1 : 1)
  // An endless stock comes back as an empty quantity, but a sold-out one as "0", because ??
  // replaces only null. The dollar amounts must not end up in the price.
  expect(goods?.toSorted(byName)).toEqual(
    stock.toSorted(byName).map(({ name, quantity, notes }) => ({
      name,
      price: '1,234 gp, 5 sp, 6 cp',
      quantity: String(quantity ?? ''),
      notes,
    })),
  )
})

test('a common thing that never runs out has nothing to tell but its price', () => {
  const [page] = draw({ stock: [stockLine({ quantity: null, name: '' })] })
  expect(page).toContain('(Good)')
  expect(page).not.toContain('Always')
})

test.each([
  ['The Rusty Nail', 'the-rusty-nail.pdf'],
  ['(Ünder) & Söhne!', 'ünder-söhne.pdf'],
  ['†††', 'shop.pdf'],
  [`${'a'.repeat(47)} b`, `${'a'.repeat(47)}-.pdf`],
])('the list of %s is saved as %s', (name, file) => expect(shopSheetFileName(name)).toBe(file))

test('goods stand at what the counter asks for them, by their numbers, with the prices in line', async () => {
  // Item 104 goes in first, yet Item 20 must come out first: the numbers in names are compared as
  // numbers, not letter by letter.
  const stock = [104, 20].map((number) => stockLine({ id: `${number}`, name: `Item ${number}`, copper: number * 100 }))
  const table = {
    shops: [shop({ blackMarket: true, blackMarketPremium: 1.5 })],
    stock: [...stock, stockLine({ name: 'Crown', copper: maxCopper })],
    journal: { marketEvents: [marketEvent({ permille: 2000 })] },
  }
  // A premium of 1.5 and an event of 2000 permille triple the price, so 20 gp becomes 60 and 104
  // becomes 312. The Crown, already at maxCopper, must show no price in gp.
  const [page = []] = await readBack(ShopSheetWriter(draw(table)))
  const texts = page.filter(({ str }) => /^(?:Item|Crown|[\d,]+ gp)/.test(str))
  expect(texts.map(({ str }) => str)).toEqual(['Crown', 'Item 20', '60 gp', 'Item 104', '312 gp'])
  // Prices end at the right margin of 558; a precision of 0 allows less than half a point of
  // difference.
  for (const { str, transform, width } of texts)
    if (str.endsWith('gp')) expect((transform[4] ?? 0) + width).toBeCloseTo(558, 0)
})

test.each([
  ['a\\(é’\t\u0085)€', 'a\\\\\\(\\351\\222 \\)\\200'],
  ['Œuvre™ Šimůnek', '\\214uvre\\231 \\212imunek'],
  ['Łódź ≥ −⅓ ﬁn', 'L\\363dz >= -1/3 fin'],
  ['Ωμέγα 🜚 가', '????? ? ?'],
])('%s is printed as %s', (text, escaped) => expect(escapePdfText(text)).toBe(escaped))

test.each([
  ['', ['']],
  [' one\n\ttwo ', ['one two']],
  ['1\u200B2\u200B3\u200B4\u200B5 67≥', ['12345 67>=']],
  ['12345 67890 x', ['12345', '67890 x']],
  ['ab 123456789012345678', ['ab', '1234567890', '12345678']],
])('%j is broken into %j', (text, lines) => expect(wrapSheetText(text, 50, 10)).toEqual(lines))

test('whoever has letters that the PDF prints otherwise is told so, and nobody else', () => {
  // The text stands beside the result so that a failure names it. A letter that merely loses its
  // accent, such as the č of "Louč", counts too.
  for (const text of ['Ром', 'Louč', 'Łódź', 'ılık', 'Mug ☕']) expect([text, lacksLetters(text)]).toEqual([text, true])
  // Signs such as the prime and the arrow are no letters, and an n with a separate combining tilde
  // counts as the writable ñ.
  expect(lacksLetters(`${writable} 10′ – 15\u00A0ft → “Šašek”?\nAn\u0303o`)).toBe(false)
})
