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

test.each(['“green wax”', '"Wax', 'Who sealed it with green wax?', '«wax» (green)'])(
  'marks around the words of a search don’t matter: %s',
  (typed) => {
    expect(matcher(typed)('The casks', 'Who sealed it? Milica, with green wax.')).toBeGreaterThan(0)
  },
)
