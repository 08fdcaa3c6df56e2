import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, test } from 'vitest'
import type { ArticleDraft } from './build-articles.ts'
import { readBook } from './read-pdf.ts'
import type { Recogniser } from './recogniser.ts'
import { randomBook } from './testing/random-book.ts'

async function read(bytes: Uint8Array, recognise: Recogniser['read'], name = 'book.pdf') {
  const reports: string[] = []
  const loading = getDocument({ data: bytes, verbosity: 0 })
  const recogniser = { read: recognise, close: () => Promise.resolve() }
  const progress = (page: number, pageCount: number) => reports.push(`${page}/${pageCount}`)
  try {
    return { ...(await readBook(await loading.promise, name, recogniser, progress)), reports }
  } finally {
    await loading.destroy()
  }
}

const offline = () => Promise.reject(new Error('Connect first.'))

function wordsOf(articles: readonly ArticleDraft[]): string[] {
  const text = articles.map((article) => `${article.title.replace(/ · \d+$/, '')} ${article.text}`).join(' ')
  return text.toLowerCase().match(/[a-z-]+/g) ?? []
}

test('every word of a book is in its entries once, in the order of reading', async () => {
  for (let seed = 0; seed < 40; seed += 1) {
    const { bytes, words } = await randomBook(seed)
    const { articles } = await read(bytes, offline)
    expect(wordsOf(articles), `book ${seed}`).toEqual(words)
  }
})
