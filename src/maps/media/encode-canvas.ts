import { refuse } from '#model/base/refusal.ts'
import { loadEngineFiles } from '#platform/reading/load-engine-files.ts'
import { startWorker } from '#platform/start-worker.ts'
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

/** Stays for the next picture: to start it takes longer than to write what players see after each stroke of the fog. */
let writer: Worker | undefined
const restMs = 30_000
let rest: ReturnType<typeof setTimeout> | undefined
let last: Promise<unknown> = Promise.resolve()

function dismissWriter(): void {
  writer?.terminate()
  writer = undefined
}

/** One picture after the other. */
function writeWebp(canvas: HTMLCanvasElement, quality: number): Promise<Blob | null> {
  const writing = last.then(async () => {
    clearTimeout(rest)
    try {
      if (!writer) await loadEngineFiles([writerUrl], 'Preparing a map')
      const worker = (writer ??= await startWorker(writerUrl).catch(() => undefined))
      if (!worker) return null
      const picture = await createImageBitmap(canvas)
      const file = await new Promise<ArrayBuffer | null>((done) => {
        worker.onmessage = ({ data }: MessageEvent<ArrayBuffer | null>) => done(data)
        worker.onerror = () => done(null)
        worker.postMessage({ picture, quality } satisfies WebpTask, [picture])
      })
      if (!file) dismissWriter()
      return file && new Blob([file], { type: 'image/webp' })
    } finally {
      rest = setTimeout(dismissWriter, restMs)
    }
  })
  last = writing.catch(() => undefined)
  return writing
}
