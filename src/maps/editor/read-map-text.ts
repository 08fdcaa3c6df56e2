import { breathe } from '#contract/breathe.ts'
import { must } from '#model/base/refusal.ts'
import { createOcrReader, type OcrResult } from '#platform/reading/ocr-reader.ts'

/** How bright a picture's letters are, from 0 to 255: on coloured ground they are hard to tell from it otherwise. */
const inks = {
  dark: (brightness: number) => brightness < 64,
  light: (brightness: number) => brightness > 200,
}

/**
 * Reads the names that stand on a map's picture, at its own size: as it is, then only what is nearly black, then only
 * what is nearly white. So a name may come up to three times.
 */
export async function readMapText(
  address: string,
  progress?: (text: string) => void,
): Promise<OcrResult & { width: number; height: number }> {
  const picture = await createImageBitmap(await (await fetch(address)).blob())
  try {
    const canvas = document.createElement('canvas')
    const { width, height } = picture
    canvas.width = width
    canvas.height = height
    const drawing = canvas.getContext('2d', { willReadFrequently: true })
    must(drawing, 'This device could not read the map.')
    const draw = () => {
      // What is transparent would be read as black.
      drawing.fillStyle = 'white'
      drawing.fillRect(0, 0, width, height)
      drawing.drawImage(picture, 0, 0)
    }
    const reader = await createOcrReader(progress, 'scattered')
    try {
      draw()
      const result = await reader.read(canvas)
      for (const isInk of Object.values(inks)) {
        draw()
        await keepInk(drawing, isInk)
        // A picture that takes too long now has been read once.
        const again = await reader.read(canvas).catch(() => undefined)
        if (!again) break
        result.lines.push(...again.lines)
      }
      return { ...result, width, height }
    } finally {
      await reader.close()
    }
  } finally {
    picture.close()
  }
}

/** Leaves only the letters, black on white. */
async function keepInk(drawing: CanvasRenderingContext2D, isInk: (brightness: number) => boolean): Promise<void> {
  const { width, height } = drawing.canvas
  // A large map's pixels would fill a phone's memory, and hold up the page.
  const rows = 64
  for (let top = 0; top < height; top += rows) {
    const strip = drawing.getImageData(0, top, width, Math.min(rows, height - top))
    const { data } = strip
    for (let at = 0; at < data.length; at += 4) {
      const [red = 0, green = 0, blue = 0] = [data[at], data[at + 1], data[at + 2]]
      const shade = isInk(0.299 * red + 0.587 * green + 0.114 * blue) ? 0 : 255
      data[at] = shade
      data[at + 1] = shade
      data[at + 2] = shade
    }
    drawing.putImageData(strip, 0, top)
    await breathe()
  }
}
