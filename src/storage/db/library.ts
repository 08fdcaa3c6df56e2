/*
 * Keeps books and their articles in two stores of a campaign's database, where each article names
 * its book by `bookId`. Saving and removing touch both stores in one transaction, so a book and
 * its articles come and go together. Listing a book's articles also remembers their order in
 * `lastOrder`, which the search for neighbours uses before it reads the book again. Reading the
 * whole library goes in portions instead, and leaves that order alone.
 */
import { must } from '#model/base/refusal.ts'
import { tellTitlesApart } from '#model/base/tell-apart.ts'
import { randomId } from '#contract/cryptography.ts'
import type { ArticleDraft } from '#platform/reading/build-articles.ts'
import { type Article, type Book, inBookOrder } from '../rules/book.ts'
import { campaignDatabaseName } from '../state/active-campaign.ts'
import { openCampaignDb, withCampaignDb } from './campaign-db.ts'
import { readRecord, readRecords } from './device-records.ts'
import { idbRequest } from './idb.ts'
import { writeInto, writeTransaction } from './write-transaction.ts'

/** The device's private library of PDF books. */

export async function listBooks(): Promise<Book[]> {
  // The latest import comes first.
  return tellTitlesApart((await readRecords('books')).toSorted((a, b) => b.importedAt - a.importedAt))
}

export async function getBook(id: string): Promise<Book | null> {
  return (await readRecord('books', id)) ?? null
}

/** Those of the book that was read last, in its order: a whole book takes a tenth of a second each time. */
let lastOrder: readonly ArticleLink[] = []

export type ArticleLink = Pick<Article, 'id' | 'title'>

/**
 * Gives the articles of one book in its order, or an empty list for an unknown id, and replaces
 * `lastOrder` either way.
 */
export async function listBookArticles(bookId: string): Promise<Article[]> {
  const db = await openCampaignDb()
  const index = db.transaction('articles').objectStore('articles').index('bookId')
  // The index yields articles of one book by their random ids, so they have to be sorted.
  const articles = inBookOrder(await idbRequest<Article[]>(index.getAll(bookId)))
  // Only ids and titles are kept, so that the texts needn't stay in memory.
  lastOrder = articles.map(({ id, title }) => ({ id, title }))
  return articles
}

export async function getArticle(id: string): Promise<Article | null> {
  return (await readRecord('articles', id)) ?? null
}

/** The articles before and after this one in its book. */
export async function articleNeighbours({ id, bookId }: Pick<Article, 'id' | 'bookId'>): Promise<{
  prev: ArticleLink | null
  next: ArticleLink | null
}> {
  const isHere = (article: ArticleLink) => article.id === id
  // Ids are random, so finding this one in `lastOrder` is enough to know that it is the right
  // book.
  const order = lastOrder.some(isHere) ? lastOrder : await listBookArticles(bookId)
  const place = order.findIndex(isHere)
  if (place < 0) return { prev: null, next: null }
  // At the first article `order[-1]` is undefined and becomes null, as does the place after the
  // last one.
  return { prev: order[place - 1] ?? null, next: order[place + 1] ?? null }
}

/** How many articles are read at once: the page draws and answers in between. */
const portion = 500

/** Makes something of every article of the library. */
export async function readAllArticles<T>(read: (article: Article) => T): Promise<T[]> {
  // All portions share one transaction, which stays open only while requests follow each other:
  // awaiting anything else in the loop would end it.
  const store = (await openCampaignDb()).transaction('articles').objectStore('articles')
  const all: T[] = []
  let articles: Article[]
  let last: string | undefined
  do {
    // The `true` leaves out the last article already read, which would otherwise come twice.
    const rest = last === undefined ? null : IDBKeyRange.lowerBound(last, true)
    articles = await idbRequest<Article[]>(store.getAll(rest, portion))
    last = articles.at(-1)?.id
    for (const article of articles) all.push(read(article))
  } while (articles.length === portion)
  // With 1200 articles the loop reads 500, 500 and 200, and stops at the short portion.
  return all
}

/** Keeps a book in the campaign whose database is named, once: a later edition has other words. */
export function saveBook(
  book: Omit<Book, 'articleCount'>,
  drafts: readonly ArticleDraft[],
  campaign = campaignDatabaseName(),
): Promise<void> {
  const write = async (transaction: IDBTransaction) => {
    const [books, articles] = [transaction.objectStore('books'), transaction.objectStore('articles')]
    // A book counts as known when file name, number of articles and every text in its place agree;
    // titles aren't compared. One differing text is enough to let it in. The check shares the
    // transaction with the writing, so no other save can slip in between.
    for (const other of await idbRequest<Book[]>(books.getAll())) {
      const isAlike = other.fileName === book.fileName && other.articleCount === drafts.length
      if (!isAlike) continue
      const known = inBookOrder(await idbRequest<Article[]>(articles.index('bookId').getAll(other.id)))
      must(
        known.some(({ text }, place) => text !== drafts[place]?.text),
        `This PDF is among your books already, as “${other.title}”.`,
      )
    }
    books.put({ ...book, articleCount: drafts.length })
    // Places count from 0, so the puts at 49, 99 and so on are awaited, and the rest are only
    // queued. `place` is what keeps the book's order, as the ids say nothing of it.
    for (const [place, draft] of drafts.entries()) {
      const article: Article = { ...draft, id: randomId(), bookId: book.id, favorite: false, place }
      const put = articles.put(article)
      // A long book has thousands: the page draws and answers in between.
      if (place % 50 === 49) await idbRequest(put)
    }
  }
  return withCampaignDb(campaign, (db) => writeInto(db, ['books', 'articles'], write, 'Could not save this PDF.'))
}

/**
 * Leaves the title as it was when the new one is blank, and does nothing for an unknown id.
 */
export function renameBook(id: string, title: string): Promise<void> {
  return writeTransaction(['books'], async (transaction) => {
    const books = transaction.objectStore('books')
    const book = await idbRequest<Book | undefined>(books.get(id))
    if (book) books.put({ ...book, title: title.trim() || book.title })
  })
}

/**
 * Returns the article as stored with its new mark, or null where it is gone.
 */
export function setArticleFavorite(id: string, favorite: boolean): Promise<Article | null> {
  return writeTransaction(['articles'], async (transaction) => {
    const articles = transaction.objectStore('articles')
    const article = await idbRequest<Article | undefined>(articles.get(id))
    if (!article) return null
    const updated = { ...article, favorite }
    articles.put(updated)
    return updated
  })
}

export function removeBook(id: string): Promise<void> {
  return writeTransaction(
    ['books', 'articles'],
    async (transaction) => {
      transaction.objectStore('books').delete(id)
      const articles = transaction.objectStore('articles')
      // Only the keys are fetched, so that no article's text is loaded just to be deleted.
      for (const key of await idbRequest(articles.index('bookId').getAllKeys(id))) articles.delete(key)
    },
    'Could not remove this PDF.',
  )
}
