import type * as PdfEngine from 'pdfjs-dist'
import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist'
/* oxlint-disable import/default -- the build answers with the addresses of these files */
import engineUrl from 'pdfjs-dist/legacy/build/pdf.min.mjs?url'
import workerUrl from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url'
/* oxlint-enable import/default */
import scanUrl from 'pdfjs-dist/wasm/jbig2.wasm?url'
import photoUrl from 'pdfjs-dist/wasm/openjpeg.wasm?url'
import { breathe } from '#contract/breathe.ts'
import { must, Refusal, refuse } from '#model/base/refusal.ts'
import { startWorker } from '../start-worker.ts'
import { loadEngineFiles } from './load-engine-files.ts'

/** Decoders for pictures in documents, by the names that the engine asks for. Fonts it takes from the device. */
const decoders = new Map([
  ['jbig2.wasm', scanUrl],
  ['openjpeg.wasm', photoUrl],
])

class DecoderFiles {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const response = await fetch(decoders.get(filename) ?? refuse(`There is no file ${filename}.`))
    must(response.ok, `The file ${filename} could not be loaded.`)
    return new Uint8Array(await response.arrayBuffer())
  }
}

/** The engine's build for browsers of some years: the other one needs the newest. */
async function ensurePdfWorker(): Promise<typeof PdfEngine> {
  await loadEngineFiles([engineUrl, workerUrl], 'Reading PDF files')
  // As a file of its own it stays the same from build to build, and on the device.
  const engine = (await import(/* @vite-ignore */ engineUrl)) as typeof PdfEngine
  engine.GlobalWorkerOptions.workerSrc = workerUrl
  return engine
}

/** Opens a document for as long as `read` works with it. */
export async function withPdf<Result>(file: Blob, read: (document: PDFDocumentProxy) => Promise<Result>) {
  const { getDocument, PDFWorker, VerbosityLevel } = await ensurePdfWorker()
  const data = new Uint8Array(await file.arrayBuffer())
  // Without one, the engine reads in the page itself.
  const port = await startWorker(workerUrl).catch(() => undefined)
  const loading = getDocument({
    ...(port && { worker: PDFWorker.create({ port }) }),
    data,
    verbosity: VerbosityLevel.ERRORS,
    BinaryDataFactory: DecoderFiles,
    useWorkerFetch: false,
  })
  try {
    return await read(await loading.promise.catch(refuseDocument))
  } finally {
    await loading.destroy()
    port?.terminate()
  }
}

function refuseDocument(cause: unknown): never {
  const kind = cause instanceof Error ? cause.name : ''
  const sentence =
    kind === 'PasswordException'
      ? 'This PDF is locked with a password.'
      : 'This PDF can’t be opened. It may be damaged.'
  throw new Refusal(sentence, { cause })
}

/** Draws a page large enough for its letters to be recognised. */
export async function renderPageForOcr(page: PDFPageProxy): Promise<HTMLCanvasElement> {
  const { width, height } = page.getViewport({ scale: 1 })
  const viewport = page.getViewport({ scale: Math.min(3, 2600 / Math.max(width, height)) })
  const canvas = document.createElement('canvas')
  canvas.width = Math.ceil(viewport.width)
  canvas.height = Math.ceil(viewport.height)
  // The first drawing takes a browser a moment to prepare: in a task of its own.
  canvas.getContext('2d', { alpha: false, willReadFrequently: true })?.fillRect(0, 0, 1, 1)
  await breathe()
  // As for a printer: otherwise, drawing waits for as long as the window is hidden.
  const drawing = page.render({ canvas, viewport, intent: 'print' })
  drawing.onContinue = (goOn: () => void) => void breathe().then(goOn)
  await drawing.promise
  return canvas
}
