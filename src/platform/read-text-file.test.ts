/*
 * Checks how a file's bytes become text: valid Unicode is read as such, and anything else by the
 * language of the user, which the tests pass in themselves.
 */
import { expect, test } from 'vitest'
import { readShownText, readTextFile } from './read-text-file.ts'

// The language decides only in the last four rows. The sign U+FFFD in the third was really in the
// file, so the strict second reading accepts it and it stays.
test.each([
  ['UTF-8', 'Älm', [0xc3, 0x84, 0x6c, 0x6d]],
  ['UTF-8 with a mark', 'Älm', [0xef, 0xbb, 0xbf, 0xc3, 0x84, 0x6c, 0x6d]],
  ['UTF-8 with a sign for what somebody lost before', '\uFFFDlm', [0xef, 0xbf, 0xbd, 0x6c, 0x6d]],
  ['UTF-16', 'Älm', [0xff, 0xfe, 0xc4, 0, 0x6c, 0, 0x6d, 0]],
  ['the letters of Western Europe', 'Älm', [0xc4, 0x6c, 0x6d]],
  ['Polish letters', 'Łódź', [0xa3, 0xf3, 0x64, 0x9f], 'pl-PL'],
  ['Russian letters', 'Мир', [0xcc, 0xe8, 0xf0], 'ru'],
  ['Chinese signs', '中', [0xd6, 0xd0], 'zh-CN'],
])('a file in %s is read', async (_, text, bytes, language = 'de-AT') => {
  expect(await readTextFile(new Blob([Uint8Array.from(bytes)]), language)).toBe(text)
})

test('a workbook isn’t shown as if it were text', async () => {
  // The zero bytes survive decoding, and by them readShownText knows that this is no text.
  const workbook = new Blob([Uint8Array.from([0x50, 0x4b, 3, 4, 0x14, 0, 6, 0, 8, 0xd6])])
  await expect(readShownText(workbook, 'CSV files')).rejects.toThrow('Only CSV files can be read here.')
})
