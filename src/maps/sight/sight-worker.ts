import encode from '@jsquash/webp/encode.js'
import { imageDimensionsFromStream } from 'image-dimensions'
import type { FogState } from '#model/records/world/fog.ts'
import { isFogHiding } from '#model/rules/maps/fog.ts'
import { failureText } from '#platform/failure-text.ts'
import { paintExplored } from './paint-fog.ts'
import { type Area, areaInSight, paintSight, type SightScene, type Size, surfaceFor } from './paint-sight.ts'

/*
 * Draws what players see of a map, beside the page: one picture takes about a second. The map's own picture, made as small
 * as theirs, and its fog stay here, since most changes leave both as they are.
 */

export interface SightTask {
  /** Names the map's picture. Its file comes along the first time. */
  picture: string
  file?: Blob | undefined
  fog: FogState
  /** What eyes see of what is explored. */
  sight: 'everything' | 'nothing' | SightScene
  /** Somebody sees nothing until it is there: a small picture takes a tenth of the time. */
  isHasty: boolean
}

export type SightAnswer = { file: ArrayBuffer; preview: ImageBitmap; width: number; height: number } | { fault: string }

const longestSide = 4096
const hastySide = 1400
const previewSide = 640

/** A small file can unpack to gigabytes. */
const mostPixels = 64_000_000

/** Soft edges that add up to a whole may lack a hair of it. */
const fullyShown = 250

type Surface = ReturnType<typeof surfaceFor>

interface HeldPicture {
  name: string
  size: Size
  pixels: Uint32Array
}

let held: HeldPicture | undefined
let fog: { surface: Surface; beginning: string; shapes: string[] } | undefined

addEventListener('message', ({ data }: MessageEvent<SightTask>) => {
  draw(data).then(
    (answer) => postMessage(answer, { transfer: [answer.file, answer.preview] }),
    (error: unknown) => postMessage({ fault: failureText(error, '') }),
  )
})
postMessage('ready')

async function draw(task: SightTask) {
  const { pixels: whole, size } = await openPicture(task)
  const drawn = new ImageData(size.width, size.height)
  const { sight } = task
  const all = { x: 0, y: 0, ...size }
  const area = sight === 'everything' || sight === 'nothing' ? all : areaInSight(sight, size)
  if (sight !== 'nothing' && area.width > 0 && area.height > 0) {
    const mask = sight === 'everything' ? exploredPart(task.fog, size) : seenPart(task.fog, size, area, sight)
    uncover(drawn, whole, mask, area)
  }
  const pixels = task.isHasty ? thinned(drawn) : drawn
  const { width, height } = pixels
  const scale = Math.min(1, previewSide / Math.max(width, height))
  const preview = await createImageBitmap(pixels, {
    resizeWidth: Math.max(1, Math.round(width * scale)),
    resizeHeight: Math.max(1, Math.round(height * scale)),
    resizeQuality: 'high',
  })
  return { file: await encode(pixels, { quality: 90, method: 1 }), preview, width, height }
}

/** A picture of every second pixel, or fewer. None is mixed with its neighbours: what is hidden stays so. */
function thinned(whole: ImageData): ImageData {
  const step = Math.ceil(Math.max(whole.width, whole.height) / hastySide)
  const small = new ImageData(Math.ceil(whole.width / step), Math.ceil(whole.height / step))
  const [from, to] = [new Uint32Array(whole.data.buffer), new Uint32Array(small.data.buffer)]
  for (let row = 0; row < small.height; row += 1)
    for (let column = 0; column < small.width; column += 1)
      to[row * small.width + column] = from[(row * whole.width + column) * step] ?? 0
  return small
}

async function openPicture({ picture: name, file }: SightTask): Promise<HeldPicture> {
  if (held?.name === name) return held
  // Their memory is needed for the next ones.
  held = fog = undefined
  if (!file) throw new Error('The map’s picture is missing.')
  const told = await imageDimensionsFromStream(file.stream())
  if (told && told.width * told.height > mostPixels) throw new Error('The decoded map exceeds supported dimensions.')
  const picture = await createImageBitmap(file)
  const scale = Math.min(1, longestSide / Math.max(picture.width, picture.height))
  const size = {
    width: Math.max(1, Math.round(picture.width * scale)),
    height: Math.max(1, Math.round(picture.height * scale)),
  }
  const surface = surfaceFor(size)
  surface.imageSmoothingQuality = 'high'
  // Lines of ink on nothing would be gone on a dark ground.
  surface.fillStyle = 'white'
  surface.fillRect(0, 0, size.width, size.height)
  surface.drawImage(picture, 0, 0, size.width, size.height)
  picture.close()
  const pixels = new Uint32Array(surface.getImageData(0, 0, size.width, size.height).data.buffer)
  held = { name, size, pixels }
  return held
}

/** What is explored, on a surface as large as the picture. Of a fog that has only grown, the new shapes are painted. */
function exploredPart({ enabled, base, shapes }: FogState, { width, height }: Size): Surface {
  const beginning = `${enabled} ${base}`
  const texts = shapes.map((shape) => JSON.stringify(shape))
  const isGrown = fog?.beginning === beginning && fog.shapes.every((text, index) => text === texts[index])
  const surface = fog?.surface ?? surfaceFor({ width, height })
  if (!isGrown) surface.clearRect(0, 0, width, height)
  paintExplored(surface, width, height, { enabled, base, shapes }, isGrown ? fog?.shapes.length : undefined)
  fog = { surface, beginning, shapes: texts }
  return surface
}

function seenPart(state: FogState, size: Size, area: Area, scene: SightScene): Surface {
  const seen = surfaceFor(area)
  paintSight(seen, size, area, scene)
  if (isFogHiding(state)) {
    seen.globalCompositeOperation = 'destination-in'
    seen.drawImage(exploredPart(state, size).canvas, -area.x, -area.y)
  }
  return seen
}

/** Takes over the picture where the mask is whole. Everything else stays without any colour, which a file would keep. */
function uncover(
  { data, width: across }: ImageData,
  picture: Uint32Array,
  mask: Surface,
  { x, y, width, height }: Area,
): void {
  const shown = new Uint32Array(data.buffer)
  const cover = mask.getImageData(0, 0, width, height).data
  for (let row = 0; row < height; row += 1) {
    let at = row * width * 4 + 3
    const start = (y + row) * across + x
    for (let pixel = start; pixel < start + width; pixel += 1, at += 4)
      if ((cover[at] ?? 0) >= fullyShown) shown[pixel] = picture[pixel] ?? 0
  }
}
