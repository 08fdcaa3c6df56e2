import { createMapAssetBundle, type MapAssetBundle, mapAssetBlob } from '#contract/maps/map-asset.ts'
import { refuse } from '#model/base/refusal.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import type { VisionSource } from '#model/rules/maps/sight.ts'
import { loadEngineFiles } from '#platform/reading/load-engine-files.ts'
import { startWorker } from '#platform/start-worker.ts'
import { loadMapAsset } from '#rooms/map-assets.ts'
import { mapPreview } from '../media/map-preview.ts'
import type { SightAnswer, SightTask } from './sight-worker.ts'
// oxlint-disable-next-line import/default -- the build answers with the file's address
import workerUrl from './sight-worker.ts?worker&url'

interface MapPicture {
  /** Another picture has another name. */
  name: string
  read: () => Promise<Blob>
}

/** The still picture of a map, in full where there is a file of it: a film has only its small one. */
export function mapPicture(map: MapRecord): MapPicture {
  const { media } = mapTabletopSettings(map)
  if (media?.mime.startsWith('image/'))
    return { name: media.sha256, read: async () => mapAssetBlob(await loadMapAsset(map.id, media)) }
  return { name: map.image, read: async () => (await fetch(map.image)).blob() }
}

/** Draws a map as somebody with these eyes may see it: nothing that they don't see is in the file. */
export function renderPlayerView(
  picture: MapPicture,
  map: Pick<MapRecord, 'grid' | 'tabletop'>,
  sources: readonly VisionSource[],
  isHasty = false,
): Promise<MapAssetBundle> {
  const { fog, vision, ambientLight, lights, walls } = mapTabletopSettings(map)
  const { grid } = map
  const eyes = grid ? ({ ambientLight, lights, walls, grid, sources } as const) : 'nothing'
  return inTurn(async () => {
    const { file, preview, width, height } = await ask(picture, {
      fog,
      sight: vision === 'off' ? 'everything' : eyes,
      isHasty,
    })
    try {
      const small = await mapPreview(preview, preview.width, preview.height)
      const whole = new Blob([file], { type: 'image/webp' })
      return await createMapAssetBundle(whole, { width, height, preview: small, purpose: 'render' })
    } finally {
      preview.close()
    }
  })
}

const cantDraw = 'This device cannot render player visibility.'

let last: Promise<unknown> = Promise.resolve()

/** One picture after the other: each takes a good part of a device's memory. */
function inTurn<Result>(action: () => Promise<Result>): Promise<Result> {
  const result = last.then(action)
  last = result.catch(() => undefined)
  return result
}

/** Draws as long as somebody needs it, with the picture that it has. */
let painter: { worker: Worker; picture: string } | undefined

/** While a group plays, the next picture is needed soon. */
const restMs = 5 * 60_000
let rest: ReturnType<typeof setTimeout> | undefined

async function ask({ name, read }: MapPicture, task: Omit<SightTask, 'picture' | 'file'>) {
  clearTimeout(rest)
  try {
    painter ??= await hirePainter()
    const { worker, picture } = painter
    const file = picture === name ? undefined : await read()
    const answer = await new Promise<SightAnswer>((done) => {
      worker.onmessage = ({ data }: MessageEvent<SightAnswer>) => done(data)
      worker.onerror = () => done({ fault: '' })
      worker.postMessage({ ...task, picture: name, file } satisfies SightTask)
    })
    if ('fault' in answer) refuse(answer.fault || cantDraw)
    painter.picture = name
    rest = setTimeout(dismissPainter, restMs)
    return answer
  } catch (error) {
    dismissPainter()
    throw error
  }
}

async function hirePainter() {
  await loadEngineFiles([workerUrl], 'Drawing what players see', 'try again')
  return { worker: await startWorker(workerUrl).catch(() => refuse(cantDraw)), picture: '' }
}

function dismissPainter(): void {
  painter?.worker.terminate()
  painter = undefined
}
