import { must, refuse } from '#model/base/refusal.ts'

const largestFile = 10_000_000
const side = 256

/** Cuts any picture to a small square that a campaign can carry. */
export async function portraitFromFile(file: File): Promise<string> {
  must(file.size <= largestFile, 'Choose an image smaller than 10 MB.')
  const bitmap = await createImageBitmap(file)
  try {
    const square = Math.min(bitmap.width, bitmap.height)
    const canvas = document.createElement('canvas')
    canvas.width = side
    canvas.height = side
    const drawing = canvas.getContext('2d') ?? refuse('This browser can’t draw pictures.')
    const [left, top] = [(bitmap.width - square) / 2, (bitmap.height - square) / 2]
    drawing.drawImage(bitmap, left, top, square, square, 0, 0, side, side)
    const picture = canvas.toDataURL('image/webp', 0.75)
    // Some browsers can't write WebP and quietly give a PNG, which would be too large.
    return picture.startsWith('data:image/webp') ? picture : canvas.toDataURL('image/jpeg', 0.75)
  } finally {
    bitmap.close()
  }
}
