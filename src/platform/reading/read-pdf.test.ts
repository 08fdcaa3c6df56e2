/*
 * Writes real PDF files with pdf-lib, opens them with pdf.js and checks the articles that readBook
 * makes of them. Each test brings its own recogniser, which stands in the place of text
 * recognition for pages with little or no writing, so results don't depend on an engine. Random
 * books check that no word is lost, doubled or moved; the small printed ones check headings,
 * titles, page numbers and errors.
 */
import { degrees, PDFDocument } from 'pdf-lib'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, test } from 'vitest'
import type { ArticleDraft } from './build-articles.ts'
import { readBook } from './read-pdf.ts'
import { type Recogniser, wholeLetters } from './recogniser.ts'
import { randomBook } from './testing/random-book.ts'

async function read(bytes: Uint8Array, recognise: Recogniser['read'], name = 'book.pdf') {
  const reports: string[] = []
  const loading = getDocument({ data: bytes, verbosity: 0 })
  const recogniser = { read: recognise, close: () => Promise.resolve() }
  const progress = (page: number, pageCount: number) => reports.push(`${page}/${pageCount}`)
  try {
    // The await has to stay inside the try: otherwise the document would be destroyed while its
    // pages are still being read.
    return { ...(await readBook(await loading.promise, name, recogniser, progress)), reports }
  } finally {
    await loading.destroy()
  }
}

const offline = () => Promise.reject(new Error('Connect first.'))

/**
 * Drops the number that ends the title of a continued article, such as " · 2", which the book
 * itself doesn't contain. Only letters and hyphens count, so case, digits and punctuation can't
 * make a difference.
 */
function wordsOf(articles: readonly ArticleDraft[]): string[] {
  const text = articles.map((article) => `${article.title.replace(/ · \d+$/, '')} ${article.text}`).join(' ')
  return text.toLowerCase().match(/[a-z-]+/g) ?? []
}

test('every word of a book is in its entries once, in the order of reading', async () => {
  for (let seed = 0; seed < 25; seed += 1) {
    const { bytes, words } = await randomBook(seed)
    const { articles } = await read(bytes, offline)
    // Comparing whole lists finds missing, repeated and misplaced words alike, and the message
    // names the seed that builds the failing book again.
    expect(wordsOf(articles), `book ${seed}`).toEqual(words)
  }
})

test('a page that lies on its side in the file is read as it is shown', async () => {
  const { bytes, words } = await randomBook(2)
  const turned = await PDFDocument.create()
  for (const drawn of await turned.embedPdf(bytes, [0, 1, 2])) {
    const page = turned.addPage([drawn.height, drawn.width])
    // A quarter turn about the origin sends (x, y) to (-y, x), left of the sheet; moving it by the
    // old height brings it back on. The page's own rotation then shows it upright.
    page.drawPage(drawn, { x: drawn.height, y: 0, rotate: degrees(90) })
    page.setRotation(degrees(90))
  }
  const { articles } = await read(await turned.save(), offline)
  const found = wordsOf(articles)
  // Only three pages were embedded, so the words are compared with the beginning of the book. This
  // minimum keeps an empty result from passing.
  expect(found.length).toBeGreaterThan(100)
  expect(found).toEqual(words.slice(0, found.length))
})

const prose =
  'The toll keeper asks for two coppers at dusk and nothing at dawn,\nand whoever comes at noon waits for his soup.'

/** A page for each text, in the lines it has; an empty one stands for a picture. */
async function printed(pages: readonly string[], title?: string): Promise<Uint8Array> {
  const document = await PDFDocument.create()
  // Without a title the entry stays unset, which is a different case from a title of blanks.
  if (title !== undefined) document.setTitle(title)
  for (const text of pages) document.addPage([612, 792]).drawText(text, { x: 54, y: 700, size: 10, lineHeight: 12 })
  return document.save()
}

test('scanned pages join the others, and one that can’t be recognised is told', async () => {
  const line = (text: string, y: number, size: number) => ({ text, x: 54, y, size, width: 300, page: 0 })
  const pages = [prose, '', 'Only a caption', '', prose]
  const book = await read(await printed(pages), async ({ pageNumber: page }) => {
    if (page === 3) throw new Error('Text recognition timed out.')
    const lines = [line('The Salt Road', -60, 20), line(`It is scanned on page ${page}.`, -90, 9)]
    return {
      text: 'It is scanned.',
      confidence: page === 2 ? 75 : 74.9,
      lines: lines.map((at) => ({ ...at, page })),
      boxes: [],
    }
  })
  // Confidence 75 is just enough, while 74.9 puts page 4 among the skipped ones although its text
  // is used. Page 3 is skipped because recognition failed, but its caption is kept.
  expect(book).toMatchObject({ pageCount: 5, ocrPages: [2, 4], skippedPages: [3, 4] })
  expect(book.reports).toEqual(['1/5', '2/5', '3/5', '4/5', '5/5'])
  const paragraph = prose.replace('\n', ' ')
  // Text without a heading joins the article before it: the caption goes to page 2's, the last
  // prose to page 4's. The second heading of the same name gets its page number to tell them
  // apart.
  expect(book.articles.map(({ title, text, pageStart }) => [title, text, pageStart])).toEqual([
    [expect.stringMatching(/^The toll keeper/), paragraph, 1],
    ['The Salt Road', 'It is scanned on page 2.\n\nOnly a caption', 2],
    ['The Salt Road · p. 4', `It is scanned on page 4.\n\n${paragraph}`, 4],
  ])
})

test('a title page keeps what it has in writing, and names no price list', async () => {
  // Repeated so that the page has enough writing of its own; if it were recognised too, the low
  // confidence would add it to the skipped pages.
  const list = 'Rope 1 gp\nSalted herring 2 sp\nShip lantern 3 gp\nFish hook 4 cp\n'.repeat(3)
  const line = (text: string, y: number) => ({ text, x: 54, y, size: 36, width: 300, page: 1 })
  const title = await PDFDocument.load(await printed(['', list]))
  title.getPage(0).drawText('The Tide-Merchant', { x: 54, y: 600, size: 36 })
  const { articles, skippedPages } = await read(await title.save(), () =>
    Promise.resolve({
      text: '',
      confidence: 50,
      lines: [line('The Tide-Mearchant', 604), line('A PRICE BOOK', 500)],
      boxes: [],
    }),
  )
  expect(skippedPages).toEqual([1])
  expect(articles).toMatchObject([
    { title: 'The Tide-Merchant A PRICE BOOK', pageEnd: 1 },
    { title: 'Rope 1 gp', pageStart: 2 },
  ])
})

// A title in the document comes first, trimmed. If it is missing or blank, the file name serves
// without its ending, in capitals or not, and if that leaves nothing, a fixed title does.
test.each([
  ['Bestiary.PDF', undefined, 'Bestiary'],
  ['.pdf', '  ', 'Untitled PDF'],
  ['scan-12.pdf', ' The Salt Road ', 'The Salt Road'],
])('the file %s with the title %j is called "%s"', async (name, title, expected) => {
  expect(await read(await printed([prose], title), offline, name)).toMatchObject({ title: expected })
})

test('a book without any text says why', async () => {
  // A failed recognition is reported in its own words; one that worked but found only blanks gets
  // the advice about the scan.
  await expect(read(await printed(['']), offline)).rejects.toThrow('Connect first.')
  const blank = () => Promise.resolve({ text: ' ', confidence: 0, lines: [], boxes: [] })
  await expect(read(await printed(['']), blank)).rejects.toThrow('No selectable text was found. Try a clearer scan.')
})

test.each(['Golden Tower', 'SALT', 'amen'])('the recognised heading "%s" is as large as it was set', (text) => {
  // The height of its letters, in a heading one and a half times as large as the text.
  const box = { 'Golden Tower': 23, SALT: 23, amen: 15.6 }[text] ?? 0
  // A box is only as high as the letters in it: "amen" has no tall ones and measures 15.6 where
  // "SALT" measures 23. Once scaled by wholeLetters, each must come within 0.05 of 1.5 times the
  // text, whose box is 20.
  expect((box * wholeLetters(text)) / (20 * wholeLetters('every cart passes'))).toBeCloseTo(1.5, 1)
})
