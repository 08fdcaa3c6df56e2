import { must, refuse } from '#model/base/refusal.ts'
import { assertTruePixels } from './true-pixels.ts'

const largestFile = 10_000_000

/** As long as a picture may be that a command brings along. */
const longestPicture = 100_000

/** Refuses a picture in the words of whoever asked for it, but says what to do with a photo as iPhones keep them. */
export async function refusePicture(file: Blob, sentence: string): Promise<never> {
  const kind = await file
    .slice(4, 12)
    .text()
    .catch(() => '')
  return refuse(
    /^ftyp(?:he[iv][cmsx]|mif1|msf1)/.test(kind)
      ? 'This is a HEIC photo, as iPhones take them, which can’t be used here. Save it as JPEG, then choose that file.'
      : sentence,
  )
}

interface Size {
  width: number
  height: number
}

interface Drawing extends Size {
  /** The part of the picture that is kept; all of it unless told. */
  part?: Size & { left: number; top: number }
}

/** Makes any picture small enough for a campaign to carry. The qualities are tried in turn, until one is short enough. */
export async function pictureFromFile(
  file: File,
  draw: (picture: Size) => Drawing,
  qualities: readonly number[],
): Promise<string> {
  must(file.size <= largestFile, 'Choose an image smaller than 10 MB.')
  assertTruePixels()
  const bitmap = await createImageBitmap(file).catch(() => refusePicture(file, 'The image could not be read.'))
  try {
    const canvas = document.createElement('canvas')
    const { width, height, part = { left: 0, top: 0, width: bitmap.width, height: bitmap.height } } = draw(bitmap)
    canvas.width = width
    canvas.height = height
    const drawing = canvas.getContext('2d') ?? refuse('This device could not prepare the image.')
    drawing.drawImage(bitmap, part.left, part.top, part.width, part.height, 0, 0, width, height)
    for (const quality of qualities) {
      const picture = encode(canvas, drawing, quality)
      if (picture.length <= longestPicture) return picture
    }
    return refuse('This image is too detailed. Choose a smaller image.')
  } finally {
    bitmap.close()
  }
}

function encode(canvas: HTMLCanvasElement, drawing: CanvasRenderingContext2D, quality: number): string {
  const picture = canvas.toDataURL('image/webp', quality)
  if (picture.startsWith('data:image/webp')) return picture
  // Some browsers can't write WebP and quietly give a PNG, which would be too large. A JPEG shows as black what can be
  // seen through.
  drawing.globalCompositeOperation = 'destination-over'
  drawing.fillStyle = 'white'
  drawing.fillRect(0, 0, canvas.width, canvas.height)
  return canvas.toDataURL('image/jpeg', quality)
}

/** As wide and high as a portrait is ever shown. */
const side = 256

/** Somebody's face, as small as it is ever shown. */
export function portraitFromFile(file: File): Promise<string> {
  return pictureFromFile(file, square, [0.75])
}

/** The middle of a wide picture. A high one often shows the whole figure, with the head near its top. */
function square({ width, height }: { width: number; height: number }) {
  const edge = Math.min(width, height)
  const part = { left: (width - edge) / 2, top: (height - edge) / 8, width: edge, height: edge }
  return { width: side, height: side, part }
}
