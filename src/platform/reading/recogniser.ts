import type { PDFPageProxy } from 'pdfjs-dist'
import { createOcrReader, type OcrReader, type OcrResult } from './ocr-reader.ts'
import { renderPageForOcr } from './open-pdf.ts'
import { endOf } from './page-columns.ts'
import type { PageLine } from './page-lines.ts'

/** With less text than this, a page is a picture. */
export const leastText = 100

/** Recognises the text of whole pages; what it needs is loaded for the first one. */
export interface Recogniser {
  /** The lines are measured in the page's own units, as its printed text is. */
  read: (page: PDFPageProxy) => Promise<OcrResult>
  close: () => Promise<void>
}

export function recogniser(progress?: (text: string) => void): Recogniser {
  let reader: Promise<OcrReader> | undefined
  return {
    read: async (page) => {
      // One that failed to start isn't tried again for the next page, which would wait as long.
      reader ??= createOcrReader(progress)
      const { read, close } = await reader
      const picture = await renderPageForOcr(page)
      const { width, height } = page.getViewport({ scale: 1 })
      const scale = picture.width / width
      try {
        const result = await read(picture, page.pageNumber)
        return { ...result, lines: result.lines.map((line) => onPage(line, scale, height)) }
      } catch (error) {
        // It may have ended with this page: the next one gets another.
        reader = undefined
        await close().catch(() => {})
        throw error
      } finally {
        // Phones allow pages little memory for pictures, and are slow to take it back.
        picture.width = 0
      }
    },
    close: async () => {
      const started = await reader?.catch(() => undefined)
      await started?.close()
    },
  }
}

/** As printed text is measured: from the foot of the page up, to the line on which the letters stand. */
function onPage(line: PageLine, scale: number, pageHeight: number): PageLine {
  const { up, down } = reachOf(line.text)
  const height = line.size / scale
  return {
    ...line,
    size: height * wholeLetters(line.text),
    x: line.x / scale,
    y: pageHeight + line.y / scale - (height * up) / (up + down),
    width: line.width / scale,
  }
}

/**
 * A recognised line is as high as its own letters. Without one that reaches up or down, a heading would seem no larger
 * than the text below it.
 */
export function wholeLetters(text: string): number {
  const { up, down } = reachOf(text)
  return 0.89 / (up + down)
}

function reachOf(text: string): { up: number; down: number } {
  return { up: /[^acegm-suv-z\s.,:;•-]/.test(text) ? 0.68 : 0.46, down: /[gjpqy,;()]/.test(text) ? 0.21 : 0 }
}

/** What was recognised around the text that the page has written, which no recogniser reads as well. */
export function besideWritten(recognised: readonly PageLine[], written: readonly PageLine[]): PageLine[] {
  return recognised.filter((line) => {
    const covered = written
      .filter((other) => Math.abs(other.y - line.y) < Math.max(other.size, line.size) / 2)
      .map((other) => Math.min(endOf(other), endOf(line)) - Math.max(other.x, line.x))
    return covered.reduce((sum, width) => sum + Math.max(0, width), 0) < line.width / 2
  })
}
