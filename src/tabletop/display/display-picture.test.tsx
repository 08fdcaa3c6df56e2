/*
 * Tests how the picture on a player display follows changes of its map: which picture stays while
 * the next is drawn, when it has to go, and what is left after a failure. Each test starts from a
 * finished first drawing, then raises the shared revision and settles later drawings by hand. The
 * mocked snapshot and the hook's props both read that revision, so it must be raised before the
 * hook renders again.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createMapAssetBundle } from '#contract/maps/map-asset.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign } from '#model/testing/campaign.ts'
import { useDisplayPicture } from './use-display-picture.ts'

let revision = 0
const world = () => {
  const plain = { id: 'hall', name: 'Hall', image: '/art/hall.webp', locationId: null, visible: true }
  const hall = mapRecordSchema.parse({ ...plain, anchors: [], markers: [], tabletop: { revision } })
  return { ...emptyWorld(), maps: [hall] }
}
vi.mock('#ledger/snapshot.ts', async (original) => ({
  ...(await original<object>()),
  getSnapshot: () => ({ ready: true, table: deepFreeze(campaign({ journal: { world: world() } })) }),
}))

type Drawn = Awaited<ReturnType<typeof createMapAssetBundle>>
/** Only browsers draw: here each drawing is done when the test says so. */
let drawings: PromiseWithResolvers<Drawn>[] = []
vi.mock('#maps/sight/audience-view.ts', () => ({
  audienceView: () => ({
    draw() {
      const drawing = Promise.withResolvers<Drawn>()
      drawings.push(drawing)
      return drawing.promise
    },
  }),
}))
vi.mock('#maps/media/map-preview.ts', () => ({ mapPresentationRaster: (file: Blob) => file.text() }))

beforeEach(() => {
  revision = 0
  drawings = []
  vi.useFakeTimers()
})
afterEach(() => void vi.useRealTimers())

const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

async function finish(text: string) {
  const file = new Blob([text], { type: 'image/webp' })
  const size = { width: 9, height: 9 }
  const drawn = await createMapAssetBundle(file, { ...size, preview: 'data:image/webp;base64,AAAA', purpose: 'render' })
  // Settling a promise twice does nothing, so a second call changes the picture only if the hook
  // has begun another drawing in between.
  await act(async () => drawings.at(-1)?.resolve(drawn))
  await pass(10)
}

async function openDisplay() {
  const at = (coveredRevision: number) => ({ mapId: 'hall', media: undefined, revision, drawing: 0, coveredRevision })
  const { result, rerender } = renderHook(useDisplayPicture, { initialProps: at(0) })
  await pass(0)
  await finish('first')
  const change = async (coveredRevision: number) => {
    revision += 1
    rerender(at(coveredRevision))
    await pass(0)
  }
  return { seen: () => result.current, change }
}

test('the table goes on seeing the last picture while the next one is drawn, but no longer what was covered', async () => {
  const { seen, change } = await openDisplay()
  expect(seen()).toEqual({ image: 'first', error: '' })
  await change(0)
  await pass(60_000)
  expect(seen().image).toBe('first')
  await change(2)
  expect(seen().image).toBe('first')
  // The DM covers more and more, and the drawing of how it was before isn't done yet.
  await pass(2000)
  await change(3)
  // Together with the 2000 ms above, 3000 ms have passed since revision 2 covered something, but
  // only 1000 since revision 3 did.
  await pass(1000)
  expect(seen().image).toBeUndefined()
  // This drawing was begun at revision 1, before anything was covered, so it may not come back on
  // the screen.
  await finish('second')
  expect(seen().image).toBeUndefined()
  await finish('third')
  expect(seen().image).toBe('third')
})

test('while the DM covers place after place, the table sees each go', async () => {
  const { seen, change } = await openDisplay()
  for (const step of [1, 2, 3, 4]) {
    // The argument is worked out before the revision rises: at revision 0 this passes 1, and the
    // hook then sees revision 1 with 1 covered.
    await change(revision + 1)
    await pass(1000)
    await change(revision + 1)
    await finish(`drawing ${step}`)
    // By the fourth round 5240 ms have gone since the first cover, more than the 3000 that blank
    // the picture above. A drawing that already lacks one place must therefore count, even though
    // another has been covered since.
    expect(seen().image).toBe(`drawing ${step}`)
    await pass(400)
  }
})

test('what was opened by mistake and is covered again before it was drawn, the table never sees', async () => {
  const { seen, change } = await openDisplay()
  await change(0)
  await pass(400)
  await change(2)
  await finish('behind the door')
  expect(seen().image).toBe('first')
  await finish('closed')
  expect(seen().image).toBe('closed')
})

test('what can’t be drawn is covered, and the DM reads why', async () => {
  const { seen, change } = await openDisplay()
  await change(0)
  drawings.at(-1)?.reject(new Error(''))
  await pass(0)
  // Nothing was covered here, yet the old picture goes too: toEqual accepts a missing or undefined
  // image, but not 'first'.
  expect(seen()).toEqual({ error: 'Player map could not update. It remains concealed.' })
})
