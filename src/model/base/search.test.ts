/*
 * Runs whole searches through `matcher`, so that the folding of letters, the splitting into terms
 * and the ranking are tested together. Scores are compared with 0 alone: the ranks may be tuned
 * without touching these cases.
 */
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
  ["ג'ון", 'ג׳ון'],
  ['בת־חן', 'בת-חן'],
  ['चांद ज़हर', 'चाँद जहर'],
])('who types "%s" in a hurry finds %s', (typed, name) => {
  expect(matcher(typed)(name)).toBeGreaterThan(0)
  // Both sides are folded by the same `plainText`, so a carefully typed search has to find a
  // hastily written name too.
  expect(matcher(name)(typed)).toBeGreaterThan(0)
})

test.each([
  ['मीना', 'मोना'],
  ['พี', 'พา'],
  ['たいき', 'だいき'],
])('more than accents tells names apart: %s is not %s', (typed, name) => {
  expect(matcher(typed)(name)).toBe(0)
})

test.each([
  ['torches', 'Torch'],
  ['rubies', 'Ruby'],
  ['knives', 'Belt knife'],
  ['axes', 'Battleaxe'],
  ['plate armour', 'Plate armor'],
  ['chainmail', 'Chain mail'],
  ['sword+1', 'Long sword +1'],
])('"%s" finds the one that is called %s', (typed, name) => expect(matcher(typed)(name)).toBeGreaterThan(0))

// Without its blank, "redress" would contain it, but words are sought across blanks from six
// letters on, and this one has five.
test('a short word isn’t found across two others', () => expect(matcher('dress')('Red ress')).toBe(0))

// In "드랙", the final ㄱ has to count as the first letter of "곤".
test('a Korean name is found with each key that leads to it', () => {
  for (const typed of ['ㄷ', '드', '들', '드래', '드랙', '드래고', '드래곤'])
    expect(matcher(typed)('드래곤')).toBeGreaterThan(0)
})

test.each(['“green wax”', '"Wax', 'Who sealed it with green wax?', '«wax» (green)', 'Green wax. ', 'wax—green…'])(
  'marks around the words of a search don’t matter: %s',
  (typed) => {
    expect(matcher(typed)('The casks', 'Who sealed it? Milica, with green wax.')).toBeGreaterThan(0)
  },
)
