/*
 * Runs the library's storage functions against the database, with emptyDevice called before each
 * test. The first test takes one book from saving through search, neighbours and renaming to
 * removal, so its steps depend on their order. The second checks that reading in portions loses
 * nothing.
 */
import { beforeEach, expect, test } from 'vitest'
import { findArticles, inPageOrder, searchedArticle } from '../rules/book.ts'
import { emptyDevice } from '../testing/empty-device.ts'
import {
  articleNeighbours,
  getBook,
  listBookArticles,
  readAllArticles,
  removeBook,
  renameBook,
  saveBook,
} from './library.ts'

beforeEach(emptyDevice)

const article = (title: string, pageStart: number, text = '') => ({ title, text, pageStart, pageEnd: pageStart })

/**
 * Searches as the tests need it: reads the articles in portions, sorts them by page, then keeps
 * the titles in the order found.
 */
async function search(query: string) {
  return findArticles(inPageOrder(await readAllArticles(searchedArticle)), query).map(({ title }) => title)
}

test('a book is found by its articles, best matches first, until it is removed with them', async () => {
  await saveBook({ id: 'b', title: 'Bestiary', fileName: 'b.pdf', pageCount: 9, importedAt: 1 }, [
    article('Swamps', 1, 'Home of the old dragon.'),
    article('Young dragon', 2),
    article('Dragon', 3),
    article('Dragon lairs', 3),
    article('Dragon eggs', 3),
  ])
  expect(await search(' dragon ')).toEqual(['Dragon', 'Dragon lairs', 'Dragon eggs', 'Young dragon', 'Swamps'])
  // One letter finds nothing, though several titles contain it.
  expect(await search('d')).toEqual([])

  const [swamps] = await listBookArticles('b')
  expect(swamps && (await articleNeighbours(swamps))).toMatchObject({ prev: null, next: { title: 'Young dragon' } })

  // A title of blanks trims to an empty string, so the old one stays.
  await renameBook('b', '  ')
  expect(await getBook('b')).toMatchObject({ title: 'Bestiary', articleCount: 5 })
  await removeBook('b')
  expect(await search('dragon')).toEqual([])
})

test('a library of any size is read whole', async () => {
  // Exactly two portions of 500: only a third, empty read ends the loop.
  const articles = Array.from({ length: 1000 }, (_, index) => article(`Rule ${index}`, index))
  await saveBook({ id: 'b', title: 'Rules', fileName: 'b.pdf', pageCount: 1000, importedAt: 1 }, articles)
  const read = await readAllArticles(({ title }) => title)
  // Ids are random, so articles come back in no useful order and both sides are sorted.
  expect(read.toSorted()).toEqual(articles.map(({ title }) => title).toSorted())
})
