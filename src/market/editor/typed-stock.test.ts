/*
 * Checks that typedPrice asks back when a bare number written over a price below 100 copper could
 * mean a smaller coin, and otherwise gives copper.
 */
import { expect, test } from 'vitest'
import { typedPrice } from './typed-stock.ts'

test.each([
  ['3', 2, '3 can mean 3 cp or 3 gp: write which.'],
  ['3', 20, '3 can mean 3 sp or 3 gp: write which.'],
  ['3 gp', 2, 300],
  ['0,5', 20, 50],
  ['0', 2, 0],
  ['3', 250, 300],
  ['3', 0, 300],
  ['3', '2.5 cp', '3 can mean 3 cp or 3 gp: write which.'],
])('"%s", written over a price of %s, is %s', (text, before, price) => expect(typedPrice(text, before)).toBe(price))
