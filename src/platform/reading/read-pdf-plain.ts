import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist'
import { must } from '#model/base/refusal.ts'
import { failureText } from '../failure-text.ts'
import { withPdf } from './open-pdf.ts'
import { cleanText, type PageLine, type PdfTextItem, textItemsToBoxes, textItemsToLines } from './page-lines.ts'
import { orderPageLines } from './page-order.ts'
import { besideWritten, leastText, type Recogniser, recogniser } from './recogniser.ts'
import { placeOn, readTextItems } from './text-items.ts'

/** What somebody wrote into a form, and what is printed around it. */
interface PdfFormReadResult {
  fields: Map<string, string>
  /** Page by page, with a form feed between them. */
  text: string
  /** The same without pictures, in the order of the file: what a browser printed reads there as it did on its page. */
  inFileOrder: string
  /** What of it is no picture, box by box, with its place on its page. */
  boxes: PageLine[]
  /** What the user should compare with the original. */
  warnings: string[]
}

type Progress = (text: string) => void

/** Whoever chose a whole book by mistake would wait for hours. */
const mostPages = 100

export function readPdfPlain(file: Blob, progress?: Progress): Promise<PdfFormReadResult> {
  return withPdf(file, (document) => readFormDocument(document, recogniser(progress), progress))
}

export async function readFormDocument(
  document: PDFDocumentProxy,
  recognise: Recogniser,
  progress?: Progress,
): Promise<PdfFormReadResult> {
  const { numPages } = document
  must(numPages <= mostPages, `This PDF has ${numPages} pages. Choose one that holds only the character sheet.`)
  const fields = new Map<string, string>()
  const warnings: string[] = []
  const texts: string[] = []
  const boxes: PageLine[] = []
  const asWritten: PageLine[] = []
  for (const [name, widgets] of Object.entries((await document.getFieldObjects()) ?? {})) {
    const value = pdfFieldValue(widgets)
    if (value) fields.set(name, value)
  }

  let failure: unknown
  try {
    for (let number = 1; number <= numPages; number += 1) {
      const page = await document.getPage(number)
      const annotations = await readAnnotations(page)
      const written = readWidgets(annotations, fields, warnings)
      const typed = typedOver(annotations).map((line) => ({ ...line, page: number }))
      if (annotations.some(({ subtype }) => subtype === 'Ink' || subtype === 'StrikeOut'))
        warnings.push(`Page ${number}: what was drawn or struck out by hand isn’t read; compare it with the original.`)
      const items = await readTextItems(page)
      const printed = textItemsToLines(items, number)
      boxes.push(...textItemsToBoxes(items, number), ...written.map((line) => ({ ...line, page: number })), ...typed)
      asWritten.push(...sortAsWritten(printed, items))
      progress?.(`Reading page ${number} of ${numPages}`)
      const known = [...printed, ...typed]
      const text = textOf(page, known)
      if (joinLines(printed).replaceAll('\n', '').length >= leastText) texts.push(text)
      else
        try {
          const { text: recognised, lines, confidence, ...read } = await recognise.read(page)
          // Alone, it keeps the gaps that the engine saw.
          if (text) texts.push(textOf(page, [...known, ...besideWritten(lines, known)]))
          else if (recognised.trim()) texts.push(recognised)
          if (printed.length === 0) boxes.push(...besideWritten(read.boxes, typed))
          warnings.push(
            `Page ${number}: scanned text (${Math.round(confidence)}% OCR confidence); compare every imported value with the original.`,
          )
        } catch (error) {
          // What was read so far, above all the form, is worth more than this page.
          failure ??= error
          const missing = `Page ${number} is missing: its text is a picture that could not be read.`
          warnings.push(`${missing} ${failureText(error, '')}`.trim())
          if (text) texts.push(text)
        }
      page.cleanup()
    }
  } finally {
    await recognise.close()
  }
  if (fields.size === 0 && texts.length === 0 && failure) throw failure
  must(
    fields.size > 0 || texts.length > 0,
    'No selectable text or form fields were found. This PDF may need OCR first.',
  )
  return { fields, text: texts.join('\n\f\n'), inFileOrder: joinLines(asWritten), boxes, warnings }
}

const joinLines = (lines: readonly PageLine[]) => lines.map(({ text }) => text).join('\n')

function sortAsWritten(lines: readonly PageLine[], items: readonly PdfTextItem[]): PageLine[] {
  const places = new Map(
    lines.map((line) => [line, items.findIndex(({ x, y }) => x === line.x && Math.abs(y - line.y) < line.size / 2)]),
  )
  return lines.toSorted((a, b) => (places.get(a) ?? 0) - (places.get(b) ?? 0))
}

/**
 * Adds what stands in a page's fields by their names, from top to bottom: what heads a list tells of what is below it. It is
 * given by its place, too: many forms call them "Text1", "Text2" …
 */
function readWidgets(annotations: readonly Annotation[], fields: Map<string, string>, warnings: string[]): Line[] {
  const topOf = ({ rect }: Annotation) => rect?.[3] ?? 0
  const downwards = annotations.toSorted((one, other) => topOf(other) - topOf(one))
  return downwards.flatMap((annotation) => {
    const { subtype, fieldName, fieldType } = annotation
    const value = subtype === 'Widget' && pdfFieldValue([annotation])
    if (!value || typeof fieldName !== 'string' || !fieldName) return []
    const held = fields.get(fieldName) ?? value
    fields.delete(fieldName)
    fields.set(fieldName, held)
    if (held !== value) warnings.push(`Conflicting PDF values for ${fieldName}; review this field.`)
    return fieldType === 'Btn' ? [] : linesIn(annotation, value)
  })
}

async function readAnnotations(page: PDFPageProxy): Promise<Annotation[]> {
  const annotations: Annotation[] = await page.getAnnotations()
  const place = placeOn(page)
  return annotations.map((annotation) => {
    const [left = 0, bottom = 0, right = 0, top = 0] = annotation.rect ?? []
    const corners = [place({ x: left, y: bottom }), place({ x: right, y: top })]
    const [xs, ys] = [corners.map(({ x }) => x), corners.map(({ y }) => y)]
    return { ...annotation, rect: [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)] }
  })
}

/** Tablets and most readers lay a text over the page, whether it has fields or not. */
function typedOver(annotations: readonly Annotation[]): Line[] {
  return annotations.flatMap((annotation) => {
    const { subtype, contentsObj } = annotation
    const lines = subtype === 'FreeText' && contentsObj?.str ? linesIn(annotation, contentsObj.str) : []
    // Its frame may reach far beyond it, over what stands beside.
    return lines.map((line) => ({ ...line, width: Math.min(line.width, 0.55 * line.size * line.text.length) }))
  })
}

type Line = Omit<PageLine, 'page'>

interface Annotation {
  subtype?: unknown
  contentsObj?: { str: string }
  fieldName?: unknown
  fieldType?: unknown
  rect?: readonly number[]
  defaultAppearanceData?: { fontSize?: number }
}

/** The lines of a field, about where they are shown. */
function linesIn({ rect = [], defaultAppearanceData }: Annotation, value: string): Line[] {
  const [x = 0, bottom = 0, right = 0, top = 0] = rect
  const texts = value.split(/\r\n?|\n/)
  const size = defaultAppearanceData?.fontSize || Math.min(10, (0.7 * (top - bottom)) / texts.length)
  const first = texts.length > 1 ? top - 1.2 * size : (top + bottom - 0.7 * size) / 2
  return texts
    .map((text, at) => ({ text: cleanText(text), size, x, y: first - 1.2 * size * at, width: right - x }))
    .filter(({ text }) => text)
}

function textOf(page: PDFPageProxy, lines: readonly PageLine[]): string {
  const ordered = orderPageLines(lines, page.getViewport({ scale: 1 }).width)
  return joinLines(ordered)
}

/** The first of a field's records that says something: one that the form only groups by has no value. */
export function pdfFieldValue(records: unknown): string {
  for (const record of Array.isArray(records) ? records : []) {
    const { value, fieldValue } = (record ?? {}) as Partial<Record<string, unknown>>
    const said = value ?? fieldValue
    if (typeof said === 'number' && Number.isFinite(said)) return String(said)
    // Boxes that aren't ticked say these.
    if (typeof said === 'string' && said.trim() && !/^(?:off|false)$/i.test(said.trim())) return said.trim()
  }
  return ''
}
