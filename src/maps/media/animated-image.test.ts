/*
 * Builds tiny PNG and WebP files out of chunks and checks that only a whole, reachable animation
 * chunk counts as movement. The chunks have the right names and lengths but empty contents, since
 * nothing is decoded.
 */
import { expect, test } from 'vitest'
import { isAnimatedImage } from './animated-image.ts'

const number = (value: number, isLittle = false) => {
  const bytes = Buffer.alloc(4)
  return isLittle ? (bytes.writeUInt32LE(value), bytes) : (bytes.writeUInt32BE(value), bytes)
}

/** A chunk with a content of so many bytes; `told` is what it says of them. */
const png = (name: string, length: number, told = length) =>
  Buffer.concat([number(told), Buffer.from(name), Buffer.alloc(length + 4)])
/**
 * WebP puts the name first, writes the length in little-endian order and pads odd contents with a
 * byte that the length leaves out: 7 bytes take up 8.
 */
const webp = (name: string, length: number, told = length) =>
  Buffer.concat([Buffer.from(name), number(told, true), Buffer.alloc(length + (length % 2))])

/**
 * The eight bytes of the signature stay zero, as the reader skips them and goes by the type it is
 * told.
 */
const asPng = (...chunks: Buffer[]) => Buffer.concat([Buffer.alloc(8), ...chunks])
const asWebp = (...chunks: Buffer[]) => Buffer.concat([Buffer.from('RIFF....WEBP'), ...chunks])

// In the cut-off files the first chunk claims 9000 bytes, far more than there are, so the search
// has to stop before the animation chunk behind it.
test.each<[string, boolean, string, Buffer]>([
  ['a PNG that moves', true, 'image/png', asPng(png('IHDR', 13), png('acTL', 8), png('IDAT', 9))],
  ['one that doesn’t', false, 'image/png', asPng(png('IHDR', 13), png('IDAT', 9), png('IEND', 0))],
  ['one that is cut off before', false, 'image/png', asPng(png('IHDR', 13, 9000), png('acTL', 8))],
  ['a WebP that moves', true, 'image/webp', asWebp(webp('VP8X', 10), webp('ANIM', 6))],
  ['one with an odd chunk before', true, 'image/webp', asWebp(webp('ICCP', 7), webp('ANMF', 16))],
  ['one that doesn’t', false, 'image/webp', asWebp(webp('VP8 ', 30))],
  ['one that is cut off before', false, 'image/webp', asWebp(webp('ICCP', 7, 9000), webp('ANIM', 6))],
  ['something else', false, 'image/webp', Buffer.concat([Buffer.from('RIFF....WAVE'), webp('ANIM', 6)])],
  ['another type', false, 'image/jpeg', asPng(png('acTL', 8))],
])('%s: %s', (_, moves, type, bytes) => {
  expect(isAnimatedImage(bytes, type)).toBe(moves)
})
