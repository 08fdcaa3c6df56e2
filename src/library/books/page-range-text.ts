import type { Article } from '#storage/rules/book.ts'

/** Where an article stands in its book. */
export function pageRangeText({ pageStart, pageEnd }: Pick<Article, 'pageStart' | 'pageEnd'>): string {
  if (!pageStart) return 'Page unknown'
  return !pageEnd || pageEnd === pageStart ? `Page ${pageStart}` : `Pages ${pageStart}–${pageEnd}`
}
