import { expect, test } from 'vitest'
import { matcher } from './search.ts'

test.each([
  ['lodz', 'Łódź'],
  ['da nang', 'Đà Nẵng'],
  ['strasse', 'Straße'],
  ['Kobenhavn', 'København'],
  ['isik', 'Işık'],
  ['احمد القاهره', 'أحمد القاهرة'],
  ['میخواهم', 'می\u200Cخواهم'],
  ['ｔｏｋｙｏ', 'Tokyo'],
  ["Ka'lesh", 'Kaʼlesh'],
])('who types "%s" in a hurry finds %s', (typed, name) => {
  expect(matcher(typed)(name)).toBeGreaterThan(0)
  expect(matcher(name)(typed)).toBeGreaterThan(0)
})
