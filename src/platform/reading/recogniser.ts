import type { PDFPageProxy } from 'pdfjs-dist'
import { createOcrReader, type OcrReader, type OcrResult } from './ocr-reader.ts'
import { renderPageForOcr } from './open-pdf.ts'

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
      const { read } = await reader
      const picture = await renderPageForOcr(page)
      const scale = picture.width / page.getViewport({ scale: 1 }).width
      const result = await read(picture, page.pageNumber)
      return {
        ...result,
        lines: result.lines.map((line) => ({
          ...line,
          size: line.size / scale,
          x: line.x / scale,
          y: line.y / scale,
          width: line.width / scale,
        })),
      }
    },
    close: async () => {
      const started = await reader?.catch(() => undefined)
      await started?.close()
    },
  }
}
