import { toBase64 } from '#contract/base64.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { encodeCanvas } from './encode-canvas.ts'

type Drawable = ImageBitmap | HTMLVideoElement | HTMLCanvasElement

/** How large a picture may be as text, and how it gets there. */
interface Bounds {
  longestSide: number
  mostCharacters: number
  quality: number
  /** Of what has to shrink further. */
  laterQuality: number
  undrawable: string
  tooLarge: string
  /** What shows through the picture. */
  ground?: string | undefined
}

/** A small picture of a map, which its record carries. */
export function mapPreview(picture: Drawable, width: number, height: number, ground?: string): Promise<string> {
  return boundedPicture(picture, width, height, {
    longestSide: 640,
    mostCharacters: 65_000,
    quality: 0.75,
    laterQuality: 0.7,
    undrawable: 'This device could not prepare the map preview.',
    tooLarge: 'This device could not make a bounded map preview.',
    ground,
  })
}

/** A map's picture as the players' display gets it. What players don't see has no ground. */
export async function mapPresentationRaster(file: Blob, ground?: string): Promise<string> {
  const picture = await createImageBitmap(file)
  try {
    return await boundedPicture(picture, picture.width, picture.height, {
      longestSide: 2048,
      mostCharacters: 490_000,
      quality: 0.85,
      // A city's small names are read for as long as there are pixels for them; what is lost in them hardly shows.
      laterQuality: 0.65,
      undrawable: 'This device cannot prepare the player display.',
      tooLarge: 'The player display image exceeds its safe frame size.',
      ground,
    })
  } finally {
    picture.close()
  }
}

/** Below this, a picture shows nothing any more. */
const shortestSide = 40

async function boundedPicture(picture: Drawable, width: number, height: number, bounds: Bounds): Promise<string> {
  const { longestSide, mostCharacters, quality, laterQuality, undrawable, tooLarge, ground } = bounds
  const scale = Math.min(1, longestSide / Math.max(width, height))
  const draw = (from: Drawable, toWidth: number, toHeight: number) => {
    const canvas = document.createElement('canvas')
    canvas.width = Math.max(1, toWidth)
    canvas.height = Math.max(1, toHeight)
    const drawing = canvas.getContext('2d') ?? refuse(undrawable)
    drawing.imageSmoothingQuality = 'high'
    if (ground) {
      drawing.fillStyle = ground
      drawing.fillRect(0, 0, canvas.width, canvas.height)
    }
    drawing.drawImage(from, 0, 0, canvas.width, canvas.height)
    return canvas
  }
  let canvas = draw(picture, Math.round(width * scale), Math.round(height * scale))
  let text = await dataUrl(canvas, quality)
  while (text.length > mostCharacters && Math.min(canvas.width, canvas.height) > shortestSide) {
    canvas = draw(canvas, Math.floor(canvas.width * 0.75), Math.floor(canvas.height * 0.75))
    text = await dataUrl(canvas, laterQuality)
  }
  must(text.length <= mostCharacters, tooLarge)
  return text
}

async function dataUrl(canvas: HTMLCanvasElement, quality: number): Promise<string> {
  const file = await encodeCanvas(canvas, 'image/webp', quality)
  return `data:image/webp;base64,${await toBase64(new Uint8Array(await file.arrayBuffer()))}`
}
