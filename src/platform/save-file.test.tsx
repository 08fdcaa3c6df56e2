/*
 * Checks how files are handed to a phone, with the native plugins replaced by mocks. `SaveFile` is
 * asked first, and its `action` decides the result; if it names none, the file is written to the
 * cache and shared from there.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { saveBinaryFile, saveTextFile } from './save-file.ts'

const save = vi.fn<(file: object) => Promise<{ action?: string }>>()
const writeFile = vi.fn(() => Promise.resolve({ uri: 'file:///cache/it' }))
const share = vi.fn<(file: object) => Promise<unknown>>()

beforeEach(() => {
  // The reset also removes what `writeFile` resolves to, so that is set again for each test.
  vi.resetAllMocks()
  writeFile.mockResolvedValue({ uri: 'file:///cache/it' })
  const Plugins = { SaveFile: { save }, Filesystem: { writeFile }, Share: { share } }
  vi.stubGlobal('Capacitor', { isNativePlatform: () => true, Plugins })
})

// A run of other characters becomes one underscore, while letters of any script stay. The type
// follows the name as given: `«»` has no ending, so it stays general although the stored name ends
// in `.json`.
test.each([
  ['My Campaign (2).json', 'My_Campaign_2_.json', 'application/json'],
  ['Café.JSON', 'Café.JSON', 'application/octet-stream'],
  ['Лавка.pdf', 'Лавка.pdf', 'application/pdf'],
  ['«»', 'coinreckon.json', 'application/octet-stream'],
])('the phone keeps %s as %s', async (name, filename, mime) => {
  save.mockResolvedValue({ action: 'saved' })
  expect(await saveTextFile(name, 'Größe')).toBe(true)
  expect(save).toHaveBeenCalledWith({ filename, data: 'Größe', base64: false, mime })
})

test('bytes reach the phone as they are', async () => {
  save.mockResolvedValue({ action: 'cancelled' })
  const bytes = Array.from({ length: 100_000 }, (_, index) => String.fromCharCode(index % 700)).join('')
  expect(await saveBinaryFile('sheet.pdf', bytes)).toBe(false)
  // Only the low byte of each character counts: code 300 becomes 44. `btoa` would throw on codes
  // above 255.
  const plain = Array.from(bytes, (letter) => String.fromCharCode(letter.charCodeAt(0) & 255)).join('')
  expect(save).toHaveBeenCalledWith(expect.objectContaining({ data: btoa(plain), base64: true }))
  expect(writeFile).not.toHaveBeenCalled()
})

test('a file that the phone leaves to the page is shared', async () => {
  save.mockResolvedValue({})
  expect(await saveTextFile('My ledger.csv', 'a,b')).toBe(true)
  expect(writeFile).toHaveBeenCalledWith({ path: 'My_ledger.csv', data: 'a,b', directory: 'CACHE', encoding: 'utf8' })
  expect(share).toHaveBeenCalledWith({ title: 'My ledger.csv', dialogTitle: 'My ledger.csv', url: 'file:///cache/it' })

  // A dismissed share sheet gives `false`, whether it comes as an `Error` or as a plain string;
  // other failures reach the caller.
  share.mockRejectedValueOnce(new Error('Share Canceled'))
  expect(await saveTextFile('a.csv', '')).toBe(false)
  share.mockRejectedValueOnce('dismissed by the user')
  expect(await saveTextFile('a.csv', '')).toBe(false)
  share.mockRejectedValueOnce(new Error('No app can take this file'))
  await expect(saveTextFile('a.csv', '')).rejects.toThrow('No app can take this file')
})
