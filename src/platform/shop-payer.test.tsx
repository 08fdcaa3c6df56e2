/*
 * Checks that the 200 shops written last keep their payers, that the fallback stays within its
 * campaign, and that spoilt storage reads as nobody.
 */
import { afterEach, expect, test } from 'vitest'
import { readShopPayer, writeShopPayer } from './shop-payer.ts'

afterEach(() => localStorage.clear())

test('the latest shops remember who paid', () => {
  for (let shop = 0; shop <= 200; shop += 1) writeShopPayer('main', `shop-${shop}`, 'ana')
  // Shop-0 is already out; shop-1 moves to the end, so `new` pushes out shop-2.
  writeShopPayer('main', 'shop-1', 'ben')
  writeShopPayer('main', 'new', 'ana')
  expect(['shop-0', 'shop-1', 'shop-2', 'shop-3'].map((shop) => readShopPayer('main', shop))).toEqual([
    '',
    'ben',
    '',
    'ana',
  ])
  writeShopPayer('other', 'new', 'ben')
  expect(['shop-1', 'unknown'].map((shop) => readShopPayer('main', shop, true))).toEqual(['ben', 'ana'])
  localStorage.setItem('coinreckon.shop-payer.v1', '["spoilt"]')
  expect(readShopPayer('main', 'shop-1')).toBe('')
})
