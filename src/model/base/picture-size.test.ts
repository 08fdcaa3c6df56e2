/*
 * Hand-built beginnings of picture files, packed into data addresses, check that `isShowable` goes
 * by the size written in the bytes. A side of 4000 still passes and 4001 doesn't, whatever the
 * kind of file.
 */
import { expect, test } from 'vitest'
import { isShowable } from './picture-size.ts'

/**
 * A side as two bytes, high one first: 4001 is 15 and 161. Formats that put the low byte first
 * reverse the pair.
 */
const two = (side: number) => [side >> 8, side & 255]
/**
 * The dashes only hold the place of lengths, and `kind` must have four characters, hence the blank
 * in `VP8 `.
 */
const riff = (kind: string, ...rest: number[]) => [...Buffer.from(`RIFF----WEBP${kind}----`), ...rest]

/** How a file of each kind begins whose picture is a square. */
test.each<[string, (side: number) => number[]]>([
  ['PNG', (side) => [...Buffer.from('\x89PNG\r\n\x1a\n----IHDR', 'latin1'), 0, 0, ...two(side), 0, 0, ...two(side)]],
  ['JPEG', (side) => [255, 0xd8, 255, 0xc4, 0, 3, 9, 255, 0xc2, 0, 17, 8, ...two(side), ...two(side)]],
  ['WebP', (side) => riff('VP8 ', 0, 0, 0, 0x9d, 1, 0x2a, ...two(side).toReversed(), ...two(side).toReversed())],
  ['lossless WebP', (side) => riff('VP8L', 0x2f, ...Buffer.from(Uint32Array.of((side - 1) * 0x4001).buffer))],
  ['extended WebP', (side) => riff('VP8X', 0, 0, 0, 0, ...[1, 2].flatMap(() => [...two(side - 1).toReversed(), 0]))],
])('a %s of a few bytes that unfold to gigabytes is none to show', (_, file) => {
  // Every kind is labelled as PNG here, so the label can't help to tell them apart.
  const isShown = (side: number) => isShowable(`data:image/png;base64,${Buffer.from(file(side)).toString('base64')}`)
  expect([256, 4000, 4001, 16_000].map(isShown)).toEqual([true, true, false, false])
})

test('browsers read what a file is, whatever its address says', () => {
  expect(['', '/art/elf.webp', 'data:image/png;base64,R0lGODlh'].map(isShowable)).toEqual([true, true, false])
})

test.each([
  ['a filling byte', [255]],
  ['a sign without a length', [255, 1]],
])('%s in a JPEG doesn’t lead past its size', (_, filling) => {
  const frame = (side: number) => [255, 0xc0, 0, 11, 8, ...two(side), ...two(side), 1, 1, 17, 0]
  // The true frame, too large to show, comes right after the filling.
  const begin = [255, 0xd8, ...filling, ...frame(16_000)]
  // Where somebody arrives who takes the frame's own bytes for a length, another one stands.
  const end = 4 + ((begin[4] ?? 0) << 8) + (begin[5] ?? 0)
  // For the filling byte, the misread length leads to 4 + 192 × 256 = 49,156. The noughts reach
  // exactly that far, so a reader gone astray would find a side of 16 and let the picture pass.
  const file = [...begin, ...Array.from({ length: end - begin.length }, () => 0), ...frame(16)]
  expect(isShowable(`data:image/jpeg;base64,${Buffer.from(file).toString('base64')}`)).toBe(false)
})
