import { compareNames } from '#model/base/compare-names.ts'
import { answers, bestFirst, plainMatcher, plainText } from '#model/base/search.ts'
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
  /** Which of its book's entries it is, counted from 0. Books of earlier versions don't tell. */
  place?: number
}

/** As a reader goes through the book. */
export function inBookOrder(articles: readonly Article[]): Article[] {
  return articles.toSorted(
    (a, b) =>
      (a.place ?? 0) - (b.place ?? 0) ||
      a.pageStart - b.pageStart ||
      a.pageEnd - b.pageEnd ||
      compareNames(a.title, b.title),
  )
}

/** An article with its words as searches compare them. */
export interface SearchedArticle {
  article: Article
  title: string
  text: string
}

export function searchedArticle(article: Article): SearchedArticle {
  return { article, title: plainText(article.title), text: plainText(article.text) }
}

/** As they are found: the first pages first, and each from its top. */
export function inPageOrder(library: readonly SearchedArticle[]): SearchedArticle[] {
  return library.toSorted(
    ({ article: a }, { article: b }) => a.pageStart - b.pageStart || (a.place ?? 0) - (b.place ?? 0),
  )
}

/** Fewer letters find nearly everything. */
export const leastQuery = 2
const mostFound = 40

/**
 * The best matches first: titles, then texts that have the words as they were typed, then those that have each of them.
 * The library is in the order of its pages, so that common words are found without reading it to its end.
 */
export function findArticles(library: readonly SearchedArticle[], query: string): Article[] {
  if (query.trim().length < leastQuery) return []
  const match = plainMatcher(query)
  const titled = bestFirst(library, ({ title }) => match(title)).slice(0, mostFound)
  const [said, mentioned]: [SearchedArticle[], SearchedArticle[]] = [[], []]
  for (const entry of library) {
    if (titled.length + said.length >= mostFound) break
    const rank = match(entry.title, entry.text)
    if (rank === answers.said) said.push(entry)
    else if (rank === answers.mentioned) mentioned.push(entry)
  }
  return [...titled, ...said, ...mentioned].slice(0, mostFound).map(({ article }) => article)
}
