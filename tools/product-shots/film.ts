import type { Locator, Page } from 'playwright-core'
import { photograph } from './studio.ts'

/** The film is taken picture by picture, so that it runs smoothly however busy the machine is. */
const framesPerSecond = 25

const filmSize = { width: 540, height: 960 }

/** What stands above the screen all the time. */
const captionHeight = 120

/** The phone that is filmed fills the rest. */
export const filmedPhone = { viewport: { width: 378, height: 588 }, isMobile: true, hasTouch: true }

interface Frame {
  /** WebP in Base64. */
  picture: string
  /** For how many frames it stands. */
  count: number
}

export interface Scene {
  caption: string
  frames: Frame[]
}

/** Films one screen. */
export class Camera {
  readonly #page: Page
  readonly scene: Scene

  constructor(page: Page, caption: string) {
    this.#page = page
    this.scene = { caption, frames: [] }
  }

  async hold(seconds: number): Promise<void> {
    const { width, height } = filmedPhone.viewport
    const top = await this.#page.evaluate(() => window.scrollY)
    const picture = await photograph(this.#page, { x: 0, y: top, width, height }, filmSize.width, 80)
    this.scene.frames.push({ picture, count: Math.max(1, Math.round(seconds * framesPerSecond)) })
  }

  /** Scrolls on by so many pixels, slower at both ends. */
  async glide(by: number, seconds: number): Promise<void> {
    const start = await this.#page.evaluate(() => window.scrollY)
    const steps = Math.round(seconds * framesPerSecond)
    for (let step = 1; step <= steps; step += 1) {
      const share = (1 - Math.cos((Math.PI * step) / steps)) / 2
      await this.#page.evaluate((top) => window.scrollTo(0, top), start + by * share)
      await this.hold(0)
    }
  }

  /** Presses it, with a ring that shows where. */
  async tap(target: Locator): Promise<void> {
    await target.scrollIntoViewIfNeeded()
    const box = await target.boundingBox()
    if (!box) throw new Error('What the film presses can’t be seen.')
    const middle = [box.x + box.width / 2, box.y + box.height / 2] as const
    for (let step = 1; step <= 8; step += 1) {
      await this.#page.evaluate(drawRing, [...middle, step] as const)
      await this.hold(0)
    }
    await this.#page.evaluate(drawRing, [...middle, 0] as const)
    await target.tap()
    await this.#page.waitForTimeout(700)
  }
}

/** Step 0 takes it away. It stands over dialogs, too. */
function drawRing([x, y, step]: readonly [x: number, y: number, step: number]) {
  document.getElementById('film-ring')?.remove()
  if (step === 0) return
  const ring = document.createElement('div')
  const size = 20 + 4 * step
  ring.id = 'film-ring'
  ring.popover = 'manual'
  ring.style.cssText = `position:fixed;inset:auto;left:${x - size / 2}px;top:${y - size / 2}px;width:${size}px;height:${size}px;margin:0;padding:0;border:3px solid #d4ac67;border-radius:50%;background:#d4ac6755;opacity:${1.1 - step / 10};pointer-events:none`
  document.body.append(ring)
  ring.showPopover()
}

/** Cuts the scenes together and records them; without a type, it gives the picture at which the last one stays longest. */
export async function cut(room: Page, scenes: readonly Scene[], mimeType?: string): Promise<Buffer> {
  const film = { scenes, mimeType, framesPerSecond, captionHeight, ...filmSize }
  return Buffer.from(await room.evaluate(record, film), 'base64')
}

interface Film extends Record<'framesPerSecond' | 'captionHeight' | 'width' | 'height', number> {
  scenes: readonly Scene[]
  mimeType: string | undefined
}

/** Chromium's own, to which a film can be given picture by picture. */
declare class MediaStreamTrackGenerator extends MediaStreamTrack {
  constructor(options: { kind: 'video' })
  readonly writable: WritableStream<VideoFrame>
}

/** Runs in the page, and knows nothing of this file. */
async function record({ scenes, mimeType, framesPerSecond: rate, captionHeight: top, width, height }: Film) {
  const font = '700 44px "Cormorant Garamond"'
  await document.fonts.load(font)
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const drawing = canvas.getContext('2d', { willReadFrequently: true })
  if (!drawing) throw new Error('Nothing can be drawn.')

  const load = async (picture: string) => {
    const data = await fetch(`data:image/webp;base64,${picture}`)
    return createImageBitmap(await data.blob())
  }
  const draw = (picture: ImageBitmap, caption: string, opacity = 1) => {
    drawing.globalAlpha = opacity
    drawing.fillStyle = '#1d1a16'
    drawing.fillRect(0, 0, width, top)
    drawing.fillStyle = '#f0e2c4'
    drawing.font = font
    drawing.textAlign = 'center'
    drawing.fillText(caption, width / 2, top / 2 + 15)
    drawing.drawImage(picture, 0, top, width, height - top)
    drawing.fillStyle = '#d4ac67'
    drawing.fillRect(0, top - 2, width, 2)
  }
  // Text goes through to Node.js; bytes don't.
  const toBase64 = async (file: Blob) => {
    let bytes = ''
    for (const byte of new Uint8Array(await file.arrayBuffer())) bytes += String.fromCharCode(byte)
    return btoa(bytes)
  }

  if (!mimeType) {
    for (const { caption, frames } of scenes) {
      const [longest] = frames.toSorted((a, b) => b.count - a.count)
      if (longest) draw(await load(longest.picture), caption)
    }
    return toBase64(
      await new Promise<Blob>((done, fail) => canvas.toBlob((blob) => (blob ? done(blob) : fail()), 'image/webp', 0.8)),
    )
  }

  /** As films have their colours. Those of a canvas's own stream reach from 0 to 255, and Firefox shows them too dark. */
  const takeFrame = (timestamp: number) => {
    const { data } = drawing.getImageData(0, 0, width, height)
    const size = width * height
    const colours = new Uint8Array(size * 1.5)
    for (let y = 0; y < height; y += 1)
      for (let x = 0; x < width; x += 1) {
        const at = y * width + x
        const red = data[4 * at] ?? 0
        const green = data[4 * at + 1] ?? 0
        const blue = data[4 * at + 2] ?? 0
        colours[at] = 16.5 + 0.1826 * red + 0.6142 * green + 0.062 * blue
        // Four points share a hue.
        if (x % 2 || y % 2) continue
        const quarter = size + (y * width) / 4 + x / 2
        colours[quarter] = 128.5 - 0.1006 * red - 0.3386 * green + 0.4392 * blue
        colours[quarter + size / 4] = 128.5 + 0.4392 * red - 0.3989 * green - 0.0403 * blue
      }
    return new VideoFrame(colours, {
      format: 'I420',
      codedWidth: width,
      codedHeight: height,
      timestamp,
      colorSpace: { matrix: 'bt709', primaries: 'bt709', transfer: 'bt709', fullRange: false },
    })
  }

  const track = new MediaStreamTrackGenerator({ kind: 'video' })
  const film = track.writable.getWriter()
  const recorder = new MediaRecorder(new MediaStream([track]), {
    mimeType,
    videoBitsPerSecond: mimeType.includes('mp4') ? 1_800_000 : 900_000,
  })
  const parts: Blob[] = []
  recorder.addEventListener('dataavailable', ({ data }) => parts.push(data))
  const start = performance.now()
  recorder.start()
  let frame = 0
  const fadeFrames = 8
  for (const { caption, frames } of scenes) {
    let shown = 0
    for (const { picture, count } of frames) {
      const bitmap = await load(picture)
      for (let repeat = 0; repeat < count; repeat += 1) {
        const wait = start + (frame * 1000) / rate - performance.now()
        if (wait > 0) await new Promise((done) => setTimeout(done, wait))
        // A new scene comes through the last one.
        draw(bitmap, caption, frame > fadeFrames && shown < fadeFrames ? 0.35 : 1)
        await film.write(takeFrame((frame * 1_000_000) / rate))
        frame += 1
        shown += 1
      }
      bitmap.close()
    }
  }
  await new Promise((done) => {
    recorder.addEventListener('stop', done)
    recorder.stop()
  })
  return toBase64(new Blob(parts))
}
