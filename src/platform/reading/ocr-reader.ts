import type { Line } from 'tesseract.js'
import { must, Refusal } from '#model/base/refusal.ts'
import { refusePicture } from '../picture-file.ts'
import { eraseRules } from './erase-rules.ts'
import { loadEngineFiles } from './load-engine-files.ts'
import { median, type PageLine, textItemsToBoxes } from './page-lines.ts'
import { printDark } from './print-dark.ts'

export interface OcrResult {
  /** As the engine gives it, line by line. */
  text: string
  /** How sure the engine is, from 0 to 100. */
  confidence: number
  /** In pixels of the picture that was read. */
  lines: PageLine[]
  /** The texts in the boxes of a form, measured as on a printed page, whatever the picture's size. */
  boxes: PageLine[]
}

/** Reads one picture after another; whoever starts it closes it. */
export interface OcrReader {
  read: (picture: HTMLCanvasElement, page?: number) => Promise<OcrResult>
  close: () => Promise<void>
}

const engineFolder = '/ocr/v7/'
const longestWait = 90_000
const largestSide = 2600

/** Reads pages of text, or the names that stand scattered over a map. */
export async function createOcrReader(
  progress?: (text: string) => void,
  layout: 'page' | 'scattered' = 'page',
): Promise<OcrReader> {
  await loadEngineFiles(
    ['worker.min.js', 'eng.traineddata.gz'].map((name) => engineFolder + name),
    'Reading text in pictures',
  )
  const { createWorker, OEM, PSM } = await import('tesseract.js')
  const starting = new Promise<Awaited<ReturnType<typeof createWorker>>>((started, fail) => {
    const failStart = (cause: unknown) =>
      fail(
        new Refusal('Text recognition could not start. Check the connection, then choose the file again.', { cause }),
      )
    const options = {
      workerPath: `${engineFolder}worker.min.js`,
      corePath: engineFolder,
      langPath: engineFolder,
      workerBlobURL: false,
      // The files are kept as they came.
      cacheMethod: 'none',
      logger: (report: { status: string; progress: number }) =>
        progress?.(`${report.status} · ${Math.round(report.progress * 100)}%`),
      // Some starts that fail are told here only. Without it, the engine throws where nobody can catch it.
      errorHandler: failStart,
    }
    createWorker('eng', OEM.LSTM_ONLY, options).then(started, failStart)
  })
  let isSpent = false
  const close = async () => {
    isSpent = true
    await (await starting).terminate()
  }
  const inTime = <Result>(work: Promise<Result>) =>
    withinTime(work, () => {
      // It may still be starting, and ends as soon as it has.
      close().catch(() => {})
    })

  const worker = await inTime(starting)
  try {
    await worker.setParameters({
      tessedit_pageseg_mode: layout === 'page' ? PSM.AUTO : PSM.SPARSE_TEXT,
      preserve_interword_spaces: '1',
      // Without it, the columns of a sheet are taken for one.
      user_defined_dpi: '300',
      // What is dark is told place by place (Sauvola's method): by one measure for all, a lamp's light leaves a few words.
      ...(layout === 'page' && {
        thresholding_method: '2',
        thresholding_kfactor: '0.2',
        thresholding_window_size: '0.6',
      }),
      // What the engine notes about a picture would stand among the page's errors.
      debug_file: '/dev/null',
    })
  } catch (error) {
    await close()
    throw error
  }
  // On a map, an “o” before a name is the place's own mark.
  const hasLists = layout === 'page'
  return {
    read: async (picture, page = 1) => {
      must(!isSpent, 'Text recognition has ended. Choose the file again.')
      if (hasLists) clearPage(picture)
      const { data } = await inTime(worker.recognize(picture, {}, { text: true, blocks: true }))
      const read = (data.blocks ?? []).flatMap(({ paragraphs }) => paragraphs.flatMap((paragraph) => paragraph.lines))
      const lines = hasLists ? read.map(withListMark) : read
      return {
        text: hasLists ? data.text.replaceAll(listMarks, '•') : data.text,
        confidence: data.confidence,
        lines: lines.map(({ text, bbox: { x0, y0, x1, y1 } }) => ({
          text: text.trim(),
          size: y1 - y0,
          x: x0,
          y: -y0,
          width: x1 - x0,
          page,
        })),
        boxes: boxesOf(lines, page),
      }
    },
    close,
  }
}

/** As what the "•" before a list's line is read. */
const listMarks = /^[^\S\n]*[*¢«»°®eo](?=[^\S\n]+[\p{L}\d])/gmu

function withListMark(line: Line): Line {
  const text = line.text.replaceAll(listMarks, '•')
  const words = line.words.map((word, at) => (at === 0 ? { ...word, text: '•' } : word))
  return text === line.text ? line : { ...line, text, words }
}

function clearPage(picture: HTMLCanvasElement): void {
  const drawing = picture.getContext('2d')
  const image = drawing?.getImageData(0, 0, picture.width, picture.height)
  if (!drawing || !image) return
  printDark(image)
  eraseRules(image)
  drawing.putImageData(image, 0, 0)
}

/** A form's usual size of letters. */
const printed = 9

function boxesOf(lines: readonly Line[], page: number): PageLine[] {
  const scale = printed / (median(lines.map(({ rowAttributes }) => rowAttributes.rowHeight)) || printed)
  // Nobody holds a camera quite straight.
  const slope = median(lines.map(({ baseline: { x0, x1, y0, y1 } }) => (y1 - y0) / Math.max(1, x1 - x0)))
  const words = lines.flatMap((line) =>
    line.words.map(({ text, bbox: { x0, x1 } }) => ({
      str: text,
      x: x0 * scale,
      y: (slope * line.baseline.x0 - line.baseline.y0) * scale,
      width: (x1 - x0) * scale,
      height: line.rowAttributes.rowHeight * scale,
    })),
  )
  return textItemsToBoxes(words, page)
}

async function withinTime<Result>(work: Promise<Result>, giveUp: () => void): Promise<Result> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise<never>((_, fail) => {
    timer = setTimeout(() => {
      giveUp()
      fail(new Error('Text recognition timed out. Try a clearer or smaller image.'))
    }, longestWait)
  })
  return Promise.race([work, timeout]).finally(() => clearTimeout(timer))
}

/** How sure the engine is of a page that it sees the right way up, in percent. */
const surelyUpright = 60

/** Reads the text of a picture that somebody chose. */
export async function readImageText(file: Blob, progress?: (text: string) => void): Promise<OcrResult> {
  const canvas = await drawForReading(file)
  const reader = await createOcrReader(progress)
  try {
    let result = await reader.read(canvas)
    // A phone above a table can't tell a sheet's top. The engine itself turns what lies on one side, but not on the other.
    if (result.confidence < surelyUpright) {
      turnUpsideDown(canvas)
      const turned = await reader.read(canvas)
      if (turned.confidence >= surelyUpright) result = turned
    }
    must(result.text.trim(), 'No readable text was found. Use a sharper, upright scan with the full page visible.')
    return result
  } finally {
    await reader.close()
  }
}

function turnUpsideDown(canvas: HTMLCanvasElement): void {
  const drawing = canvas.getContext('2d')
  drawing?.setTransform(-1, 0, 0, -1, canvas.width, canvas.height)
  drawing?.drawImage(canvas, 0, 0)
}

async function drawForReading(file: Blob): Promise<HTMLCanvasElement> {
  const picture = await createImageBitmap(file).catch(() =>
    refusePicture(file, 'This picture can’t be opened. It may be damaged.'),
  )
  try {
    const scale = Math.min(2, largestSide / Math.max(picture.width, picture.height))
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(picture.width * scale)
    canvas.height = Math.round(picture.height * scale)
    const drawing = canvas.getContext('2d')
    must(drawing, 'This browser can’t draw pictures.')
    // What is transparent would be read as black.
    drawing.fillStyle = 'white'
    drawing.fillRect(0, 0, canvas.width, canvas.height)
    drawing.drawImage(picture, 0, 0, canvas.width, canvas.height)
    return canvas
  } finally {
    picture.close()
  }
}
