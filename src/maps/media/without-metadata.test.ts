/*
 * Builds small JPEG, PNG, WebP and MP4 files with private notes in them, and for each the exact
 * bytes that should be left. The helpers write real lengths and checksums, because the comparison
 * covers the whole file and not just the absence of the notes. Pixels and colour profiles are
 * plain words, as nothing decodes them.
 */
import { crc32 } from 'node:zlib'
import { expect, test } from 'vitest'
import { withoutMetadata } from './without-metadata.ts'

/**
 * Latin-1 turns each character into one byte, so '\x89' stays a single byte, which UTF-8 would
 * make two.
 */
const bytes = (...parts: (string | number[] | Buffer)[]) =>
  Buffer.concat(parts.map((part) => (typeof part === 'string' ? Buffer.from(part, 'latin1') : Buffer.from(part))))
const number = (value: number, isLittle = false) => {
  const four = Buffer.alloc(4)
  return isLittle ? (four.writeUInt32LE(value), four) : (four.writeUInt32BE(value), four)
}

/** What a camera notes: how it was held, and where. */
const noted = (turn: number) =>
  bytes('II*\0', [8, 0, 0, 0, 2, 0], [0x12, 1, 3, 0, 1, 0, 0, 0, turn, 0, 0, 0], 'at home, 12 High Street')
/**
 * The only Exif data that may remain: one entry with the orientation, in big-endian order,
 * whatever order the camera used.
 */
const kept = (turn: number) => bytes('MM\0*\0\0\0\b\0\x01\x01\x12\0\x03\0\0\0\x01\0', [turn, 0, 0, 0, 0, 0, 0])

/**
 * The length counts its own two bytes. Its high byte is fixed at 0, so a content may have at most
 * 253 bytes.
 */
const segment = (kind: number, ...content: Parameters<typeof bytes>) => {
  const whole = bytes(...content)
  return bytes([0xff, kind, 0, whole.length + 2], whole)
}
const profile = segment(0xe2, 'ICC_PROFILE\0colours')
/**
 * Within the scan, 0xff 0 is an escaped data byte and 0xff 0xd0 a restart marker. Neither ends the
 * scan.
 */
const scan = bytes(segment(0xda, 'scan'), [1, 0xff, 0, 2, 0xff, 0xd0, 3])
const jpeg = (...told: Buffer[]) => bytes([0xff, 0xd8], ...told, profile, scan, scan, [0xff, 0xd9])

/**
 * The checksum covers the name and the content but not the length.
 */
const chunk = (name: string, content: Buffer) => {
  const named = bytes(name, content)
  return bytes(number(content.length), named, number(crc32(named)))
}
const png = (...told: Buffer[]) =>
  bytes(
    '\x89PNG\r\n\x1a\n',
    chunk('IHDR', bytes('size')),
    ...told,
    chunk('IDAT', bytes('pixels')),
    chunk('IEND', bytes()),
  )

/**
 * The filler byte after an odd content is not part of the length.
 */
const part = (name: string, content: Buffer) =>
  bytes(name, number(content.length, true), content, content.length % 2 ? [0] : [])
/**
 * In the flags, 0x08 stands for Exif and 0x04 for XMP. So 0x3c becomes 0x38 if the orientation
 * stays, and 0x2c becomes 0x20 if both go.
 */
const webp = (flags: number, ...told: Buffer[]) => {
  const parts = bytes(part('VP8X', bytes([flags], 'wide high')), part('VP8 ', bytes('pixel')), ...told)
  return bytes('RIFF', number(parts.length + 4, true), 'WEBP', parts)
}

const box = (name: string, ...content: Parameters<typeof bytes>) => {
  const whole = bytes(...content)
  return bytes(number(whole.length + 8), name, whole)
}
/**
 * The pixels sit in a box whose size is 1, which means that the real one follows in eight bytes:
 * 16 of header and 6 of content make 22. The dates take 4 bytes each in `mvhd` and 8 each in
 * `tkhd`, whose version is 1. Notes turn into `free` boxes of the same length, so nothing in the
 * film moves and offsets to its pixels stay right.
 */
const mp4 = (dates: string, notes: (name: string) => Buffer) =>
  bytes(
    box('ftyp', 'isomiso2'),
    [0, 0, 0, 1],
    'mdat',
    [0, 0, 0, 0, 0, 0, 0, 22],
    'pixels',
    box(
      'moov',
      box('mvhd', [0, 0, 0, 0], dates, 'speed and length'),
      notes('udta'),
      box('trak', box('tkhd', [1, 0, 0, 0], dates, dates, 'side that is up'), notes('meta')),
    ),
    notes('uuid'),
  )

const xmp = bytes('http://ns.adobe.com/xap/1.0/\0 at home')
// Orientation 1 is upright and needs no note, so there the Exif data goes altogether. The JPEG
// that is cut off within its last scan has to come through unchanged.
test.each<[string, string, Buffer, Buffer]>([
  [
    'a JPEG that lies on its side, with a film behind it',
    'image/jpeg',
    bytes(jpeg(segment(0xe1, 'Exif\0\0', noted(6)), segment(0xe1, xmp), segment(0xfe, 'at home')), 'film at home'),
    jpeg(segment(0xe1, 'Exif\0\0', kept(6))),
  ],
  ['a JPEG that is cut off', 'image/jpeg', jpeg().subarray(0, -6), jpeg().subarray(0, -6)],
  ['an upright JPEG', 'image/jpeg', jpeg(segment(0xe1, 'Exif\0\0', noted(1))), jpeg()],
  ['a PNG', 'image/png', png(chunk('eXIf', noted(8)), chunk('iTXt', xmp)), png(chunk('eXIf', kept(8)))],
  ['a WebP', 'image/webp', webp(0x3c, part('EXIF', noted(3)), part('XMP ', xmp)), webp(0x38, part('EXIF', kept(3)))],
  [
    'a film',
    'video/mp4',
    mp4('at three', (name) => box(name, '+48.2085+016.3721/')),
    mp4('\0'.repeat(8), () => box('free', '\0'.repeat(18))),
  ],
  ['an upright WebP', 'image/webp', webp(0x2c, part('EXIF', noted(1)), part('XMP ', xmp)), webp(0x20)],
])('%s keeps its pixels, its colours and which side is up, and tells no more', async (_, type, photo, left) => {
  const clean = withoutMetadata(new Uint8Array(photo), type)
  // As Latin-1 text, each byte is one character, so nothing is lost in the comparison and a
  // failure can be read.
  expect(Buffer.from(await clean.arrayBuffer()).toString('latin1')).toBe(left.toString('latin1'))
  expect(clean.type).toBe(type)
})
