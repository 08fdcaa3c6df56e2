/*
 * Runs the import of map media inside a browser page, on files made there, and compares one line
 * of text for each. Helpers draw a picture, record a film or change the size a PNG claims; intake
 * hands the file to the import and sums up its manifest, or gives the error's message. The whole
 * callback is sent to the page, so its helpers have to be defined within it.
 */
import { expect, test } from 'vitest'
import type { importMapMedia } from '#maps/media/import-map-media.ts'
import { openModule } from './open-module.ts'

interface Media {
  importMapMedia: typeof importMapMedia
}

test('pictures and videos get a small preview, and what can’t be opened is refused in words', async () => {
  const { page, module: media } = await openModule<Media>('src/maps/media/import-map-media.ts')
  const results = await page.evaluate(async ({ importMapMedia: prepare }) => {
    const canvas = document.createElement('canvas')
    const drawing = canvas.getContext('2d')
    const write = canvas.toBlob.bind(canvas)

    /** Noise is what takes most room. */
    const picture = async (width: number, height: number, type = 'image/png') => {
      Object.assign(canvas, { width, height })
      const pixels = new ImageData(width, height)
      // The fourth byte of each pixel is its alpha and stays at 255, so the noise is opaque.
      for (let at = 0; at < pixels.data.length; at += 1) pixels.data[at] = at % 4 === 3 ? 255 : Math.random() * 255
      drawing?.putImageData(pixels, 0, 0)
      return new Promise<Blob>((done) => write((file) => done(file ?? new Blob()), type))
    }
    const film = async () => {
      await picture(90, 60)
      const recorder = new MediaRecorder(canvas.captureStream(), { mimeType: 'video/webm' })
      // Started without a time slice, the recorder hands over its data after stop, so this one
      // event holds the whole film.
      const recorded = new Promise<Blob>((done) => (recorder.ondataavailable = ({ data }) => done(data)))
      recorder.start()
      // A captured canvas gives new frames when it is painted on. Twenty changes, 50 milliseconds
      // apart, make about a second.
      for (let frame = 0; frame < 20; frame += 1) {
        drawing?.fillRect(frame, frame, 9, 9)
        await new Promise((done) => setTimeout(done, 50))
      }
      recorder.stop()
      return recorded
    }
    const withSize = async (file: Blob, width: number, height: number) => {
      const bytes = new DataView(await file.arrayBuffer())
      // A PNG has its width at byte 16 and its height at byte 20, both big-endian, after the
      // signature and the first chunk's length and type. The pixels stay as they were, so the file
      // merely claims its new size.
      bytes.setUint32(16, width)
      bytes.setUint32(20, height)
      return new Blob([bytes])
    }
    /** What becomes of a file: its own size and type, its preview's size, and whether its hash is right. */
    const intake = async (file: Blob, type = file.type) => {
      try {
        const { manifest } = await prepare(new File([file], 'map', { type }))
        // oxlint-disable-next-line eslint/no-restricted-properties -- to browsers, this machine's own pages are secure
        const hash = new Uint8Array(await crypto.subtle.digest('SHA-256', await file.arrayBuffer()))
        const isSame = manifest.sha256 === Array.from(hash, (byte) => byte.toString(16).padStart(2, '0')).join('')
        const preview = new Image()
        preview.src = manifest.preview
        // This rejects if the preview can't be decoded, and the catch then returns a text that
        // matches no expected line.
        await preview.decode()
        const isBounded = manifest.preview.startsWith('data:image/webp') && manifest.preview.length <= 65_000
        const sizes = [manifest.width, manifest.height, preview.width, preview.height].join()
        return `${manifest.mime} ${sizes} ${isSame && isBounded}`
      } catch (error) {
        return (error as Error).message
      }
    }
    const wide = await picture(4000, 1000, 'image/jpeg')
    const small = await picture(640, 480)
    const results = {
      wide: await intake(wide),
      misnamed: await intake(small, 'image/webp'),
      film: await intake(await film(), 'video/webm'),
      huge: await intake(await withSize(small, 60_000, 60_000), 'image/png'),
      long: await intake(await withSize(small, 8193, 10), 'image/png'),
      cutOff: await intake(wide.slice(0, wide.size / 2), 'image/jpeg'),
      drawing: await intake(new Blob(['<svg xmlns="http://www.w3.org/2000/svg" />']), 'image/png'),
      noFilm: await intake(small, 'video/mp4'),
    }
    // As in browsers that can't write WebP.
    HTMLCanvasElement.prototype.toBlob = function toPng(done) {
      write.call(this, done)
    }
    // The replacement stays in force for the page, so this comes after the other results. The
    // preview still has to be WebP to count as true.
    return { ...results, withoutWebp: await intake(small) }
  }, media)
  // Previews keep their proportions: 4000 × 1000 times 0.16 is 640 × 160, 640 × 480 times 0.5625
  // is 360 × 270, and the small film isn't enlarged. The long file claims just 81,930 pixels, but
  // is one over the limit per edge. The misnamed file is reported by its content, not by the type
  // it was given.
  expect(results).toEqual({
    wide: 'image/jpeg 4000,1000,640,160 true',
    misnamed: 'image/png 640,480,360,270 true',
    film: 'video/webm 90,60,90,60 true',
    huge: 'This map has 60000 × 60000 pixels. Choose one with up to 8192 per edge and 64 megapixels in all.',
    long: 'This map has 8193 × 10 pixels. Choose one with up to 8192 per edge and 64 megapixels in all.',
    cutOff: 'This picture can’t be opened. It may be damaged or incomplete.',
    drawing: 'This file holds no PNG, JPEG or WebP picture, whatever its name says.',
    noFilm: 'This video format is not supported on this device.',
    withoutWebp: 'image/png 640,480,360,270 true',
  })
})
