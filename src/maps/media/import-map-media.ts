/*
 * Turns a chosen file into a map asset: its bytes without metadata, its size and a small preview.
 * Pictures are judged by their header before anything is decoded, so an oversized one is refused
 * while it is still cheap. A video tells its size only once the browser has loaded a frame, so its
 * check comes after that. Both ways free what they opened, whether they succeed or fail.
 */
import { imageDimensionsFromData } from 'image-dimensions'
import { createMapAssetBundle, type MapAssetBundle, mostMapBytes } from '#contract/maps/map-asset.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { isMapSize, mapMediaTypes } from '#model/records/world/map-media.ts'
import { refusePicture } from '#platform/picture-file.ts'
import { isAnimatedImage } from './animated-image.ts'
import { mapPreview } from './map-preview.ts'
import { withoutMetadata } from './without-metadata.ts'

const videoPatience = 15_000

const isMapType = (type: string) => mapMediaTypes.some((known) => known === type)

/** Makes the asset of a map out of the picture or video that the DM chose. */
export async function importMapMedia(file: File): Promise<MapAssetBundle> {
  // A first look at the type that the browser reports and at the file's size, before any of its
  // bytes are read.
  if (!isMapType(file.type) || file.size > mostMapBytes)
    await refusePicture(file, 'Choose a PNG, JPEG, WebP, MP4 or WebM map up to 20 MB.')
  return file.type.startsWith('video/') ? importVideo(file) : importImage(file)
}

async function importImage(chosen: File): Promise<MapAssetBundle> {
  // The type from the content is used from here on, so a PNG named .jpg is handled as a PNG.
  const { type, animated } = await lookInto(chosen)
  const file = withoutMetadata(new Uint8Array(await chosen.arrayBuffer()), type)
  // The header can be sound while the rest is broken, which shows only in decoding.
  const picture = await createImageBitmap(file).catch(() =>
    refuse('This picture can’t be opened. It may be damaged or incomplete.'),
  )
  try {
    const { width, height } = picture
    // Transparent parts get a white ground in the preview; the file itself keeps them.
    const preview = await mapPreview(picture, width, height, 'white')
    return await createMapAssetBundle(file, {
      width,
      height,
      preview,
      ...(animated && { animated }),
    })
  } finally {
    // A bitmap can hold many megabytes of pixels until it is closed, so this must not wait for
    // garbage collection.
    picture.close()
  }
}

/** What a picture is by its content, whatever its name says. Nothing is unpacked yet. */
async function lookInto(file: File): Promise<{ type: string; animated: boolean }> {
  // Only much that is told about a picture can stand before its size.
  const found = (await readHeader(file.slice(0, 1_000_000))) ?? (await readHeader(file))
  if (!found || !isMapType(found.type))
    return refusePicture(file, 'This file holds no PNG, JPEG or WebP picture, whatever its name says.')
  // Has to come before `createImageBitmap`, which would unpack all the pixels.
  assertMapSize(found)
  return found
}

function assertMapSize({ width, height }: { width: number; height: number }): void {
  must(
    isMapSize(width, height),
    `This map has ${width} × ${height} pixels. Choose one with up to 8192 per edge and 64 megapixels in all.`,
  )
}

/**
 * Gives undefined if no size is found in these bytes, and `lookInto` then tries again with the
 * whole file.
 */
async function readHeader(beginning: Blob) {
  const bytes = new Uint8Array(await beginning.arrayBuffer())
  const header = imageDimensionsFromData(bytes)
  if (!header) return undefined
  const type = `image/${header.type}`
  return { type, width: header.width, height: header.height, animated: isAnimatedImage(bytes, type) }
}

async function importVideo(chosen: File): Promise<MapAssetBundle> {
  const file = withoutMetadata(new Uint8Array(await chosen.arrayBuffer()), chosen.type)
  const video = document.createElement('video')
  // Muted and inline, the video can load its frame without sound or a full-screen player.
  video.muted = true
  video.playsInline = true
  video.preload = 'auto'
  const address = URL.createObjectURL(file)
  try {
    // The width and height are 0 until this is done.
    await firstFrame(video, address)
    const { videoWidth: width, videoHeight: height } = video
    assertMapSize({ width, height })
    return await createMapAssetBundle(file, { width, height, preview: await mapPreview(video, width, height) })
  } finally {
    // Removing the source and loading again makes the element let go of the file before its
    // address is revoked.
    video.removeAttribute('src')
    video.load()
    URL.revokeObjectURL(address)
  }
}

async function firstFrame(video: HTMLVideoElement, address: string): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const event = await new Promise<'shown' | 'unsupported' | 'late'>((done) => {
    // Some browsers report neither a frame nor an error, so after 15 seconds the wait ends. Only
    // the first `done` counts.
    timer = setTimeout(() => done('late'), videoPatience)
    // A film of sound alone has no width.
    video.onloadeddata = () => done(video.videoWidth > 0 ? 'shown' : 'unsupported')
    video.onerror = () => done('unsupported')
    // Set after the handlers, so that no event is missed.
    video.src = address
    video.load()
  })
  clearTimeout(timer)
  must(event !== 'late', 'This device could not decode the video. Use a supported MP4/WebM or a still map.')
  must(event === 'shown', 'This video format is not supported on this device.')
}
