import { refuse } from '#model/base/refusal.ts'
import { loadEngineFiles } from '#platform/reading/load-engine-files.ts'
import { assertTruePixels } from '#platform/true-pixels.ts'
import type { WebpTask } from './webp-worker.ts'
// oxlint-disable-next-line import/default -- the build answers with the file's address
import writerUrl from './webp-worker.ts?worker&url'

/** A drawn picture as a file. */
export async function encodeCanvas(canvas: HTMLCanvasElement, type = 'image/webp', quality = 0.9): Promise<Blob> {
  assertTruePixels()
  const file = await new Promise<Blob | null>((done) => canvas.toBlob(done, type, quality))
  if (file?.type === type) return file
  // Some browsers can't write WebP and quietly give a PNG, which would be too large.
  return (
    (type === 'image/webp' && (await writeWebp(canvas, quality))) || refuse('This device could not encode the map.')
  )
}

async function writeWebp(canvas: HTMLCanvasElement, quality: number): Promise<Blob | null> {
  await loadEngineFiles([writerUrl], 'Preparing a map')
  const picture = await createImageBitmap(canvas)
  const writer = new Worker(writerUrl, { type: 'module' })
  try {
    const file = await new Promise<ArrayBuffer | null>((done) => {
      writer.onmessage = ({ data }: MessageEvent<ArrayBuffer | null>) => done(data)
      writer.onerror = () => done(null)
      writer.postMessage({ picture, quality } satisfies WebpTask, [picture])
    })
    return file && new Blob([file], { type: 'image/webp' })
  } finally {
    writer.terminate()
  }
}
