import type { ArticleDraft } from '#platform/reading/build-articles.ts'

/** A PDF that was read into this device's private library. */
export interface Book {
  id: string
  title: string
  fileName: string
  pageCount: number
  articleCount: number
  importedAt: number
}

export interface Article extends ArticleDraft {
  id: string
  bookId: string
  favorite: boolean
}

/** As a reader goes through the book. */
export function inBookOrder(articles: readonly Article[]): Article[] {
  return articles.toSorted(
    (a, b) => a.pageStart - b.pageStart || a.pageEnd - b.pageEnd || a.title.localeCompare(b.title),
  )
}

/** The best matches first: titles that begin with the words, titles that have them, then texts. */
export function findArticles(articles: readonly Article[], query: string): Article[] {
  const words = query.trim().toLowerCase()
  return articles
    .map((article) => ({ article, rank: rankOf(article, words) }))
    .filter(({ rank }) => rank < noMatch)
    .toSorted((a, b) => a.rank - b.rank || a.article.pageStart - b.article.pageStart)
    .slice(0, 40)
    .map(({ article }) => article)
}

const noMatch = 3

function rankOf({ title, text }: Article, words: string): number {
  const place = title.toLowerCase().indexOf(words)
  if (place >= 0) return place === 0 ? 0 : 1
  return text.toLowerCase().includes(words) ? 2 : noMatch
}
