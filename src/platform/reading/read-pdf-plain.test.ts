/*
 * Runs readFormDocument on documents made of plain objects, so no PDF file has to be parsed. The
 * page descriptions become the few calls that the reader makes, and a small recogniser answers, or
 * fails, for pages with too little text of their own. What comes back is compared as fields, page
 * text, boxes and warnings, often with their exact order, because that follows from the order of
 * the reader's steps. The helpers for field values and text pieces are also tried directly.
 */
import { ReadableStream } from 'node:stream/web'
import type { PDFDocumentProxy } from 'pdfjs-dist'
import { expect, test } from 'vitest'
import { pdfTextItem } from './page-lines.ts'
import { pdfFieldValue, readFormDocument } from './read-pdf-plain.ts'

interface Page {
  text?: string
  /** Pieces of text with their places, in the order of the file. */
  pieces?: [str: string, x: number, y: number][]
  widgets?: Record<string, unknown>
  /** Where the last one stands: left, bottom, right, top. Each is a line below the next. */
  rect?: number[]
  /** What somebody laid over the page. */
  over?: object[]
  /** The part of it that is shown. */
  view?: number[]
}

/** A document as the engine gives it, with as much of it as is asked for. */
function pdf(pages: Page[], fields: Record<string, object[]> | null = null): PDFDocumentProxy {
  const document = {
    numPages: pages.length,
    getFieldObjects: () => Promise.resolve(fields),
    getPage: (pageNumber: number) => {
      const {
        text = '',
        pieces = [[text, 0, 700]],
        widgets = {},
        rect = [],
        over = [],
        view = [0, 0, 612, 792],
      } = pages[pageNumber - 1] ?? {}
      return Promise.resolve({
        pageNumber,
        rotate: 0,
        view,
        // Only the odd sides, bottom and top, are shifted, by 24 for each widget that follows.
        // With three widgets and a top of 724, the tops are 676, 700 and 724, so the first in the
        // file stands lowest.
        getAnnotations: () =>
          Promise.resolve([
            ...Object.entries(widgets).map(([fieldName, fieldValue], at, { length }) => ({
              subtype: 'Widget',
              fieldName,
              fieldValue,
              rect: rect.map((edge, side) => edge - (side % 2) * 24 * (length - 1 - at)),
            })),
            ...over,
          ]),
        // The first chunk holds an item without a string, which the reader has to pass over. Each
        // real piece is 10 high and 4 wide per character, so the x values in a test decide which
        // pieces have a gap between them.
        streamTextContent: () =>
          ReadableStream.from([
            { items: [{ type: 'mark' }] },
            { items: pieces.map(([str, x, y]) => ({ str, transform: [1, 0, 0, 10, x, y], width: 4 * str.length })) },
          ]),
        getViewport: () => ({ width: 612 }),
        cleanup: () => true,
      })
    },
  }
  // The cast hides from the compiler that only these members exist: a reader that calls another
  // one fails here at run time until it is added above.
  return document as unknown as PDFDocumentProxy
}

/**
 * Calling read inside then() turns its throw into a rejected promise, as a real failure would
 * arrive. The confidence of 81.6 shows up as 82% in warnings.
 */
const recogniser = (read: (page: number) => string) => ({
  read: (page: { pageNumber: number }) =>
    Promise.resolve().then(() => ({ text: read(page.pageNumber), confidence: 81.6, lines: [], boxes: [] })),
  close: () => Promise.resolve(),
})
const offline = recogniser(() => {
  throw new Error('Connect first.')
})
/**
 * Just long enough to count as a page with its own text; the 99 letters used below are one too few
 * and go to the recogniser.
 */
const page = 'a'.repeat(100)

test('a form keeps its fields, and says which page could not be read', async () => {
  const name = [{ kidIds: ['12'] }, { value: ' Aria ' }]
  const form = pdf([{ text: page }, { text: 'b'.repeat(99) }, { widgets: { Name: 'Ana', STR: 15, Feat: 'Off' } }], {
    Name: name,
  })
  // The document's own record for Name wins over the widget's "Ana", and its first entry, which
  // has no value, is skipped. "Off" counts as empty, so Feat is left out.
  const { fields, text, warnings } = await readFormDocument(form, offline)
  expect(Object.fromEntries(fields)).toEqual({ Name: 'Aria', STR: '15' })
  expect(text).toBe(`${page}\n\f\n${'b'.repeat(99)}`)
  // Widgets are read before the page is recognised, so the conflict on page 3 comes ahead of that
  // page's failure.
  expect(warnings).toEqual([
    'Page 2 is missing: its text is a picture that could not be read. Connect first.',
    'Conflicting PDF values for Name; review this field.',
    'Page 3 is missing: its text is a picture that could not be read. Connect first.',
  ])
})

test('what stands in fields is known by its place, too: their names may not tell', async () => {
  const { boxes } = await readFormDocument(
    pdf([{ text: page, widgets: { Text1: 'Rope\nSoap' }, rect: [40, 700, 90, 724] }]),
    offline,
  )
  expect(boxes.slice(1)).toMatchObject([
    { text: 'Rope', x: 40, width: 50, page: 1 },
    { text: 'Soap', x: 40, width: 50, page: 1 },
  ])
  // Two lines in a box 24 high get the size 0.7 * 24 / 2 = 8.4. The first baseline is 724 - 1.2 *
  // 8.4 = 713.92, the second 10.08 lower.
  expect(boxes.slice(1).map(({ y }) => Math.round(y))).toEqual([714, 704])
})

test('what a tablet laid over the page is read where it stands, and a drawing is named', async () => {
  const over = [{ subtype: 'FreeText', contentsObj: { str: 'Ana' }, rect: [40, 700, 190, 712] }, { subtype: 'Ink' }]
  const { boxes, text, warnings } = await readFormDocument(pdf([{ text: page, over }]), offline)
  expect(boxes.at(-1)).toMatchObject({ text: 'Ana', x: 40, page: 1 })
  // The frame is 150 wide, but three letters of size 8.4 are estimated at 0.55 * 8.4 * 3 = 13.86,
  // and the smaller width is kept.
  expect(boxes.at(-1)?.width).toBeLessThan(20)
  expect(text).toContain('Ana')
  expect(warnings).toEqual(['Page 1: what was drawn or struck out by hand isn’t read; compare it with the original.'])
})

test('on a page that was cut to size, fields stand where their labels do', async () => {
  const cut = { text: page, widgets: { Text1: 'Ana' }, rect: [40, 700, 90, 710], view: [30, 180, 570, 780] }
  const [label, field] = (await readFormDocument(pdf([cut]), offline)).boxes
  // Places count from the corner of the shown part: the label is at 700 - 180 = 520. The field
  // then spans 520 to 530 with size 7, so its baseline is (530 + 520 - 4.9) / 2 = 522.55.
  expect([label?.y, Math.round(field?.y ?? 0)]).toEqual([520, 523])
  expect(field).toMatchObject({ text: 'Ana', x: 10 })
})

test('fields come from top to bottom, whatever their order in the file: a heading tells of those below it', async () => {
  // Listed from the bottom up. Light is already in the map from the document's records, so it must
  // be taken out and set again, or it would stay ahead of its heading.
  const widgets = { spellName1: 'Bless', spellName0: 'Light', spellHeader0: 'Cantrips' }
  const { fields } = await readFormDocument(
    pdf([{ text: page, widgets, rect: [40, 700, 90, 724] }], { spellName0: [{ value: 'Light' }] }),
    offline,
  )
  expect([...fields.values()]).toEqual(['Cantrips', 'Light', 'Bless'])
})

test('pages that are pictures are recognised, and blank ones leave no gap', async () => {
  const reading = await readFormDocument(
    pdf([{}, {}, { text: page }]),
    recogniser((number) => (number === 1 ? 'Name: Ana\n' : ' ')),
  )
  // The recognised text keeps its own line break, hence two before the form feed. The blank second
  // page adds no text and no separator, yet still gets a warning.
  expect(reading.text).toBe(`Name: Ana\n\n\f\n${page}`)
  expect(reading.warnings[1]).toBe(
    'Page 2: scanned text (82% OCR confidence); compare every imported value with the original.',
  )
})

// With nothing to return, the recogniser's own error is passed on if there was one; the general
// sentence is for pages that were read and found blank. The page limit is checked before any page
// is loaded.
test.each([
  ['nothing in it', pdf([{}]), recogniser(() => ''), 'No selectable text or form fields were found.'],
  ['only pictures that can’t be read', pdf([{}]), offline, 'Connect first.'],
  ['a whole book in it', pdf(Array.from({ length: 101 }, () => ({}))), offline, 'This PDF has 101 pages.'],
])('a document with %s is refused', async (_, document, recognise, sentence) => {
  await expect(readFormDocument(document, recognise)).rejects.toThrow(sentence)
})

// The first record that says something wins. An empty string does not fall through to fieldValue
// within the same record, but the search goes on to the next; anything but an array gives an empty
// string.
test.each([
  [[{ value: '' }, { value: 'Off' }, { fieldValue: ' Aria ' }], 'Aria'],
  [[{ value: 'false' }, { value: 'OFF' }, null], ''],
  [[{ value: 12 }], '12'],
  ['Aria', ''],
])('the records %j of a field say "%s"', (records, value) => expect(pdfFieldValue(records)).toBe(value))

test('a piece of text has a height even where the document tells none', () => {
  // The height is the length of the vector (3, 4), which is 5.
  expect(pdfTextItem({ str: 'Ana', transform: [1, 0, 3, 4, 50, 60] })).toEqual([
    { str: 'Ana', x: 50, y: 60, width: 0, height: 5 },
  ])
  expect(pdfTextItem({ str: 'Ana' })).toMatchObject([{ x: 0, height: 10 }])
})

test('what a browser printed in columns can be read in the order of its page', async () => {
  // Equipment, at 699, lies between Skills at 700 and Stealth at 688, so sorting by height alone
  // would mix the two columns.
  const pieces: Page['pieces'] = [
    ['Skills', 0, 700],
    ['Stealth', 0, 688],
    ['+4', 150, 688],
    ['Survival', 0, 676],
    ['+0', 150, 676],
    ['Equipment', 200, 699],
    ['Hempen rope', 200, 686],
  ]
  const { inFileOrder } = await readFormDocument(
    pdf([{ pieces }]),
    recogniser(() => ''),
  )
  expect(inFileOrder.split('\n')).toEqual(pieces.map(([str]) => str))
})
