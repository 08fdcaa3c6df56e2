/*
 * Encodes one bitmap per message as WebP, away from the page's thread, and posts the file back, or
 * null if that fails.
 */
import encode from '@jsquash/webp/encode.js'

export interface WebpTask {
  picture: ImageBitmap
  /** Between 0 and 1, as canvases have it. */
  quality: number
}

addEventListener('message', ({ data }: MessageEvent<WebpTask>) => {
  write(data).then(
    (file) => postMessage(file, { transfer: [file] }),
    () => postMessage(null),
  )
})
// The listener is in place by now, so a task sent in answer is heard.
postMessage('ready')

async function write({ picture, quality }: WebpTask): Promise<ArrayBuffer> {
  const { width, height } = picture
  const drawing = new OffscreenCanvas(width, height).getContext('2d')
  if (!drawing) throw new Error('There is no memory for this picture.')
  drawing.drawImage(picture, 0, 0)
  picture.close()
  // Canvas quality 0.75 becomes 75 here.
  return encode(drawing.getImageData(0, 0, width, height), { quality: quality * 100 })
}
