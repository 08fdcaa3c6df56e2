/*
 * Checks the order of a book's entries, handing them over reversed so that an unsorted list would
 * fail.
 */
import { expect, test } from 'vitest'
import { inBookOrder } from './book.ts'

test('the parts of a long entry follow each other', () => {
  // No place is set and the pages are equal, so the titles alone decide, and "Armor · 2" has to
  // come before "Armor · 10".
  const titles = ['Armor', ...Array.from({ length: 11 }, (_, index) => `Armor · ${index + 2}`)]
  const article = { bookId: 'book', text: '', pageStart: 10, pageEnd: 40, favorite: false }
  const articles = titles.toReversed().map((title) => ({ ...article, id: title, title }))
  expect(inBookOrder(articles).map(({ title }) => title)).toEqual(titles)
})

test('entries of one page are read in the book’s order, not by their names', () => {
  const article = { bookId: 'book', text: '', pageStart: 1, pageEnd: 1, favorite: false }
  const articles = ['Zephyrs', 'Arrows'].map((title, place) => ({ ...article, id: title, title, place }))
  expect(inBookOrder(articles.toReversed())).toEqual(articles)
})
