import { beforeEach, expect, test } from 'vitest'
import { emptyDevice } from '../testing/empty-device.ts'
import {
  articleNeighbours,
  listBookArticles,
  removeBook,
  renameBook,
  saveBook,
  searchArticles,
  getBook,
} from './library.ts'

beforeEach(emptyDevice)

const article = (title: string, pageStart: number, text = '') => ({ title, text, pageStart, pageEnd: pageStart })
const titles = (articles: readonly { title: string }[]) => articles.map(({ title }) => title)

test('a book is found by its articles, best matches first, until it is removed with them', async () => {
  await saveBook({ id: 'b', title: 'Bestiary', fileName: 'b.pdf', pageCount: 9, importedAt: 1 }, [
    article('Swamps', 1, 'Home of the old dragon.'),
    article('Young dragon', 2),
    article('Dragon', 3),
  ])
  expect(titles(await searchArticles(' dragon '))).toEqual(['Dragon', 'Young dragon', 'Swamps'])
  expect(await searchArticles('d')).toEqual([])

  const [swamps] = await listBookArticles('b')
  expect(swamps && (await articleNeighbours(swamps))).toMatchObject({ prev: null, next: { title: 'Young dragon' } })

  await renameBook('b', '  ')
  expect(await getBook('b')).toMatchObject({ title: 'Bestiary', articleCount: 3 })
  await removeBook('b')
  expect(await searchArticles('dragon')).toEqual([])
})
