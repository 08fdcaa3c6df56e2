import type { PDFPageProxy } from 'pdfjs-dist'
import type { TextContent } from 'pdfjs-dist/types/src/display/api.js'
import { type PdfTextItem, pdfTextItem } from './page-lines.ts'

/** A page's text where a reader sees it: what lies on its side in the file is shown turned. */
export async function readTextItems(page: PDFPageProxy): Promise<PdfTextItem[]> {
  // The engine's own way to all of it fails in Safari, which can't iterate over a stream.
  const stream: ReadableStream<TextContent> = page.streamTextContent()
  const reader = stream.getReader()
  const items: PdfTextItem[] = []
  for (let part = await reader.read(); !part.done; part = await reader.read())
    items.push(...part.value.items.flatMap(pdfTextItem))
  const place = placeOn(page)
  return items.map((item) => ({ ...item, ...place(item) }))
}

interface Point {
  x: number
  y: number
}

/** Where a point of a page's file is on the page that a reader sees. */
export function placeOn(page: PDFPageProxy): (point: Point) => Point {
  // Pages that were cut to size begin elsewhere.
  const [left = 0, bottom = 0] = page.view
  if (page.rotate === 0) return ({ x, y }) => ({ x: x - left, y: y - bottom })
  const viewport = page.getViewport({ scale: 1 })
  return (point) => {
    const [x = 0, fromTop = 0]: number[] = viewport.convertToViewportPoint(point.x, point.y)
    return { x, y: viewport.height - fromTop }
  }
}
