/*
 * Reads a PDF page by page and turns it into article drafts. Each page's text items become lines;
 * where they hold little text, the recogniser reads the page as well and adds what the written
 * lines don't cover. Articles are built once the last page is through, from all pages together.
 * The recogniser is shared by the pages and closed after them.
 */
import type { PDFDocumentProxy } from 'pdfjs-dist'
import { must } from '#model/base/refusal.ts'
import { type ArticleDraft, buildArticles, type PageText } from './build-articles.ts'
import { withPdf } from './open-pdf.ts'
import { textItemsToLines } from './page-lines.ts'
import { besideWritten, leastText, type Recogniser, recogniser } from './recogniser.ts'
import { readTextItems } from './text-items.ts'

interface PdfReadResult {
  title: string
  pageCount: number
  articles: ArticleDraft[]
  /** Pages to compare with the original: their text was hard to recognise, or could not be. */
  skippedPages: number[]
  /** Pages whose text was recognised in a picture. */
  ocrPages: number[]
}

type Progress = (page: number, pageCount: number) => void

/** Below this, what was recognised deserves a look at the original. */
const leastConfidence = 75

/** Reads a book for this device's library. */
export function readPdf(file: File, progress: Progress): Promise<PdfReadResult> {
  return withPdf(file, (document) => readBook(document, file.name, recogniser(), progress))
}

export async function readBook(
  document: PDFDocumentProxy,
  fileName: string,
  recognise: Recogniser,
  progress: Progress,
): Promise<PdfReadResult> {
  const { numPages: pageCount } = document
  // An empty title falls through, too: `Old Keep.PDF` without one gives "Old Keep", and a file
  // named just `.pdf` gives "Untitled PDF".
  const title = (await titleOf(document)) || fileName.replace(/\.pdf$/i, '').trim() || 'Untitled PDF'
  const pages: PageText[] = []
  const skippedPages: number[] = []
  const ocrPages: number[] = []
  let failure: unknown
  try {
    for (let number = 1; number <= pageCount; number += 1) {
      const page = await document.getPage(number)
      const items = await readTextItems(page)
      let lines = textItemsToLines(items, number)
      const letters = items.map(({ str }) => str).join('')
      if (letters.trim().length < leastText)
        try {
          const recognised = await recognise.read(page)
          const added = besideWritten(recognised.lines, lines)
          ocrPages.push(number)
          // Low confidence doesn't matter where the page has written lines and the recogniser
          // found nothing beside them: the text that is kept is the written one.
          const isWritten = lines.length > 0 && added.length === 0
          if (recognised.confidence < leastConfidence && !isWritten) skippedPages.push(number)
          lines = [...lines, ...added]
        } catch (error) {
          // The rest of the book is worth more than this page.
          failure ??= error
          // Such a page keeps its written lines and isn't listed in `ocrPages`.
          skippedPages.push(number)
        }
      pages.push({ width: page.getViewport({ scale: 1 }).width, lines })
      progress(number, pageCount)
      page.cleanup()
    }
  } finally {
    // Runs also when a page can't be opened or `progress` throws, so that the reader doesn't
    // outlive the book.
    await recognise.close()
  }
  const articles = await buildArticles(pages)
  // The first failure is thrown only if the whole book gave no article; otherwise `skippedPages`
  // is what tells of it.
  if (articles.length === 0 && failure) throw failure
  must(articles.length > 0, 'No selectable text was found. Try a clearer scan.')
  return { title, pageCount, articles, skippedPages, ocrPages }
}

async function titleOf(document: PDFDocumentProxy): Promise<string> {
  const { info } = await document.getMetadata().catch(() => ({ info: {} }))
  return 'Title' in info && typeof info.Title === 'string' ? info.Title.trim() : ''
}
