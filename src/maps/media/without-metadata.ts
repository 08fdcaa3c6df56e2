/*
 * A photo or film tells where and when it was taken, with what, and sometimes shows more than is on it. Players get a map's
 * file as it is kept, so only the picture itself stays: its pixels, its colours, and which side is up.
 */

type Bytes = Uint8Array<ArrayBuffer>

const pieces = { 'image/jpeg': jpegPieces, 'image/png': pngPieces, 'image/webp': webpPieces, 'video/mp4': mp4Pieces }

/** The same picture, pixel by pixel, without what else its file tells. */
export function withoutMetadata(file: Bytes, type: string): Blob {
  const kept = type in pieces ? [...pieces[type as keyof typeof pieces](file)] : [file]
  // As one piece: Firefox looks only into the first to tell what it is, and a JPEG's has two bytes.
  const whole = new Uint8Array(kept.reduce((sum, piece) => sum + piece.length, 0))
  let at = 0
  for (const piece of kept) {
    whole.set(piece, at)
    at += piece.length
  }
  return new Blob([whole], { type })
}

const view = ({ buffer, byteOffset, length }: Bytes) => new DataView(buffer, byteOffset, length)
const text = (bytes: Bytes, from: number, to: number) => String.fromCharCode(...bytes.subarray(from, to))
const ascii = (letters: string) => Uint8Array.from(letters, (letter) => letter.charCodeAt(0))

/** Ends with the picture: phones put films and other pictures behind it. */
function* jpegPieces(file: Bytes): Generator<Bytes> {
  yield file.subarray(0, 2)
  for (let at = 2; at + 2 <= file.length;) {
    const kind = file[at + 1] ?? 0
    if (file[at] !== 0xff || kind === 0xff || kind === 0) {
      at += 1
      continue
    }
    if (kind === 0xd9) {
      yield file.subarray(at, at + 2)
      return
    }
    // One that is cut off stays so: what is missing is told where it is opened.
    if (at + 4 > file.length) return
    const end = at + 2 + view(file).getUint16(at + 2)
    const next = kind === 0xda ? endOfScan(file, end) : end
    const name = text(file, at + 4, at + 15)
    const exif = kind === 0xe1 && name.startsWith('Exif\0\0') && uprightOnly(file.subarray(at + 10, end))
    if (exif) yield* [Uint8Array.of(0xff, 0xe1, 0, exif.length + 8), ascii('Exif\0\0'), exif]
    if (!(kind >= 0xe1 && kind <= 0xef) || kind === 0xee || name === 'ICC_PROFILE') {
      if (kind !== 0xfe) yield file.subarray(at, next)
    }
    at = next
  }
}

/** Where the next marker stands behind packed pixels. */
function endOfScan(file: Bytes, start: number): number {
  for (let at = file.indexOf(0xff, start); at >= 0; at = file.indexOf(0xff, at + 1)) {
    const kind = file[at + 1] ?? 0
    if (kind !== 0 && kind !== 0xff && !(kind >= 0xd0 && kind <= 0xd7)) return at
  }
  return file.length
}

function* pngPieces(file: Bytes): Generator<Bytes> {
  yield file.subarray(0, 8)
  for (let at = 8; at + 12 <= file.length;) {
    const end = at + 12 + view(file).getUint32(at)
    const name = text(file, at + 4, at + 8)
    const exif = name === 'eXIf' && uprightOnly(file.subarray(at + 8, end - 4))
    if (exif) {
      const content = Uint8Array.of(...ascii(name), ...exif)
      yield* [bigEndian(exif.length), content, bigEndian(checksum(content))]
    }
    if (!['eXIf', 'tEXt', 'zTXt', 'iTXt', 'tIME'].includes(name)) yield file.subarray(at, end)
    if (name === 'IEND') break
    at = end
  }
}

function bigEndian(value: number): Bytes {
  const bytes = new Uint8Array(4)
  view(bytes).setUint32(0, value)
  return bytes
}

/** The CRC-32 with which each part of a PNG ends. */
function checksum(bytes: Bytes): number {
  let rest = -1
  for (const byte of bytes) {
    rest ^= byte
    for (let bit = 0; bit < 8; bit += 1) rest = (rest >>> 1) ^ (rest & 1 ? 0xedb88320 : 0)
  }
  return ~rest >>> 0
}

function* webpPieces(file: Bytes): Generator<Bytes> {
  const kept: Bytes[] = []
  for (let at = 12; at + 8 <= file.length;) {
    const length = view(file).getUint32(at + 4, true)
    const end = at + 8 + length + (length % 2)
    const name = text(file, at, at + 4)
    const exif = name === 'EXIF' && uprightOnly(file.subarray(at + 8, end))
    if (exif) kept.push(ascii(name), Uint8Array.of(exif.length, 0, 0, 0), exif)
    if (name !== 'EXIF' && name !== 'XMP ') kept.push(file.slice(at, end))
    at = end
  }
  const [first] = kept
  // It says what else is in the file.
  const hasExif = kept.some((piece) => text(piece, 0, 4) === 'EXIF')
  if (first && text(first, 0, 4) === 'VP8X') first[8] = ((first[8] ?? 0) & ~0b1100) | (hasExif ? 0b1000 : 0)
  const size = new Uint8Array(4)
  view(size).setUint32(0, 4 + kept.reduce((sum, piece) => sum + piece.length, 0), true)
  yield* [ascii('RIFF'), size, ascii('WEBP'), ...kept]
}

function* mp4Pieces(file: Bytes): Generator<Bytes> {
  const film = file.slice()
  blankNotes(film)
  yield film
}

/** Blanks what boxes tell beside the film, in its place: a film names its own parts by where in the file they lie. */
function blankNotes(boxes: Bytes): void {
  const data = view(boxes)
  for (let at = 0; at + 16 <= boxes.length;) {
    const size = data.getUint32(at)
    const isLong = size === 1
    const end = at + Math.max(8, isLong ? Number(data.getBigUint64(at + 8)) : size || boxes.length)
    const name = text(boxes, at + 4, at + 8)
    const content = boxes.subarray(at + (isLong ? 16 : 8), end)
    if (['udta', 'meta', 'uuid'].includes(name)) {
      boxes.set(ascii('free'), at + 4)
      content.fill(0)
    } else if (['moov', 'trak', 'mdia'].includes(name)) blankNotes(content)
    // When it was made and changed, in four or eight bytes each.
    else if (['mvhd', 'tkhd', 'mdhd'].includes(name)) content.fill(0, 4, content[0] === 1 ? 20 : 12)
    at = end
  }
}

const orientation = 0x0112

/** Of all that a camera notes, only how it was held; nothing where the picture stands upright anyway. */
function uprightOnly(exif: Bytes): Bytes | undefined {
  const start = text(exif, 0, 6) === 'Exif\0\0' ? 6 : 0
  const data = view(exif.subarray(start))
  try {
    const isLittle = data.getUint16(0) === 0x4949
    const list = data.getUint32(4, isLittle)
    for (let entry = 0; entry < data.getUint16(list, isLittle); entry += 1) {
      const at = list + 2 + entry * 12
      if (data.getUint16(at, isLittle) !== orientation) continue
      const turn = data.getUint16(at + 8, isLittle)
      if (turn < 2 || turn > 8) return undefined
      return Uint8Array.of(...ascii('MM\0*\0\0\0\b\0\x01\x01\x12\0\x03\0\0\0\x01\0'), turn, 0, 0, 0, 0, 0, 0)
    }
  } catch {
    // It ends too soon.
  }
  return undefined
}
