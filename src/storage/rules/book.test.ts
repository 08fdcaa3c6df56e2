import { expect, test } from 'vitest'
import { inBookOrder } from './book.ts'

test('the parts of a long entry follow each other', () => {
  const titles = ['Armor', ...Array.from({ length: 11 }, (_, index) => `Armor · ${index + 2}`)]
  const article = { bookId: 'book', text: '', pageStart: 10, pageEnd: 40, favorite: false }
  const articles = titles.toReversed().map((title) => ({ ...article, id: title, title }))
  expect(inBookOrder(articles).map(({ title }) => title)).toEqual(titles)
})
