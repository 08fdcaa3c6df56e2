import { must } from '#model/base/refusal.ts'
import { createOcrReader, type OcrResult } from '#platform/reading/ocr-reader.ts'

/** Reads the names that stand on a map's picture, at its own size. */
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
    const drawing = canvas.getContext('2d')
    must(drawing, 'This device could not read the map.')
    // What is transparent would be read as black.
    drawing.fillStyle = 'white'
    drawing.fillRect(0, 0, width, height)
    drawing.drawImage(picture, 0, 0)
    const reader = await createOcrReader(progress)
    try {
      return { ...(await reader.read(canvas)), width, height }
    } finally {
      await reader.close()
    }
  } finally {
    picture.close()
  }
}
