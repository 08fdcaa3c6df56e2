const digits = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/'

/** So many pixels take 64 MB wherever they are shown. */
const most = 16_000_000

/**
 * Whether a picture has a size that a page can show. A plain one of 500 megapixels takes 80 kB, and then all the memory of
 * whoever sees it.
 */
export function isShowable(dataAddress: string): boolean {
  if (!dataAddress.startsWith('data:')) return true
  const data = dataAddress.slice(dataAddress.indexOf(',') + 1)
  const byteAt = (place: number) => {
    const group = Math.floor(place / 3) * 4
    const bits = [0, 1, 2, 3].reduce((sum, next) => sum * 64 + Math.max(0, digits.indexOf(data[group + next] ?? '')), 0)
    return (bits >> (16 - (place % 3) * 8)) & 255
  }
  const number = (...places: number[]) => places.reduce((sum, place) => sum * 256 + byteAt(place), 0)
  const [width, height] = sizeOf(number, data.length)
  return width * height <= most
}

/** The bytes at these places as one number, the highest first. */
type ReadNumber = (...places: number[]) => number
type Size = readonly [width: number, height: number]

const tooLarge: Size = [Infinity, Infinity]

/** Browsers go by how a file begins, whatever its address calls it, and each knows other kinds than the three. */
function sizeOf(number: ReadNumber, length: number): Size {
  const textAt = (from: number) => String.fromCharCode(...[0, 1, 2, 3].map((next) => number(from + next)))
  const begin = textAt(0)
  if (begin === '\x89PNG') return [number(16, 17, 18, 19), number(20, 21, 22, 23)]
  if (begin === 'RIFF') return webpSize(number, textAt(12))
  return number(0, 1) === 0xffd8 ? jpegSize(number, length) : tooLarge
}

function webpSize(number: ReadNumber, kind: string): Size {
  if (kind === 'VP8X') return [number(26, 25, 24) + 1, number(29, 28, 27) + 1]
  if (kind === 'VP8 ') return [number(27, 26) & 0x3fff, number(29, 28) & 0x3fff]
  if (kind !== 'VP8L') return tooLarge
  const bits = number(24, 23, 22, 21)
  return [(bits & 0x3fff) + 1, ((bits >>> 14) & 0x3fff) + 1]
}

/** A JPEG tells its size in the first segment of those from C0 to CF that is no table. */
function jpegSize(number: ReadNumber, length: number): Size {
  for (let at = 2; at < length && number(at) === 0xff; at += 2 + number(at + 2, at + 3)) {
    const kind = number(at + 1)
    if (kind >= 0xc0 && kind <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(kind))
      return [number(at + 7, at + 8), number(at + 5, at + 6)]
    // What follows these is no length, and a jump by it leads past the size that browsers read.
    if (kind < 0xc0 || kind === 0xff || (kind >= 0xd0 && kind <= 0xd9)) break
  }
  return tooLarge
}
