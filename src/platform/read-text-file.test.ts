import { expect, test } from 'vitest'
import { readTextFile } from './read-text-file.ts'

test.each([
  ['UTF-8', [0xc3, 0x84, 0x6c, 0x6d]],
  ['Windows’ Latin letters', [0xc4, 0x6c, 0x6d]],
  ['UTF-16', [0xff, 0xfe, 0xc4, 0, 0x6c, 0, 0x6d, 0]],
])('a file in %s is read', async (_, bytes) => {
  expect(await readTextFile(new Blob([Uint8Array.from(bytes)]))).toBe('Älm')
})
