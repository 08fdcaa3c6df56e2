import type { PDFPageProxy } from 'pdfjs-dist'
import { createOcrReader, type OcrReader, type OcrResult } from './ocr-reader.ts'
import { renderPageForOcr } from './open-pdf.ts'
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
      const scale = picture.width / page.getViewport({ scale: 1 }).width
      try {
        const result = await read(picture, page.pageNumber)
        return { ...result, lines: result.lines.map((line) => scaled(line, 1 / scale)) }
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

function scaled(line: PageLine, by: number): PageLine {
  return { ...line, size: line.size * by, x: line.x * by, y: line.y * by, width: line.width * by }
}
