/** What was read out of a book. */
export interface PdfReadResult {
  title: string
  pageCount: number
  articles: { title: string; text: string; pageStart: number; pageEnd: number }[]
  skippedPages: number[]
  ocrPages: number[]
}

export function readPdf(_file: File, _progress: (page: number, total: number) => void): Promise<PdfReadResult> {
  return Promise.reject(new Error('That PDF could not be read.'))
}
