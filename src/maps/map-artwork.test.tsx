/*
 * Checks which picture a player sees while map artwork loads, is covered or is replaced. Loading
 * is mocked and object URLs are numbered in order of making, so `blob:1` and `blob:2` tell the
 * first picture from the next. Fake timers let the tests stand just before or after the moment
 * when an old picture has to go.
 */
import { act, fireEvent, render } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createMapAssetBundle } from '#contract/maps/map-asset.ts'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { redactedMapImage } from '#model/view/world/player-map-view.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { MapArtwork } from './map-artwork.tsx'

vi.mock('#rooms/map-assets.ts', () => ({
  loadMapAsset: () =>
    createMapAssetBundle(new Blob(['view'], { type: 'image/webp' }), {
      width: 9,
      height: 9,
      preview: 'data:image/webp;base64,AAAA',
      purpose: 'render',
    }),
}))

// The count begins again for each test, so its first picture is `blob:1`.
beforeEach(() => {
  vi.useFakeTimers()
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  let pictures = 0
  vi.stubGlobal(
    'URL',
    Object.assign(URL, { createObjectURL: () => `blob:${(pictures += 1)}`, revokeObjectURL: () => 0 }),
  )
})
// The seat is kept outside the components and would otherwise reach the next test.
afterEach(() => {
  setSeat(defaultSeat)
  vi.useRealTimers()
})

const media = (letter: string) => ({ id: letter, sha256: letter.repeat(64), mime: 'image/webp', width: 9, height: 9 })
const map = (image: string, tabletop: object) =>
  mapRecordSchema.parse({
    id: 'hall',
    name: 'Hall',
    image,
    locationId: null,
    visible: true,
    anchors: [],
    markers: [],
    tabletop,
  })
const open = map('/art/hall.webp', { media: media('a') })
const fog = { enabled: true }
/**
 * The frame and the map name the same media, which is loaded once and so makes a single address.
 */
const drawn = (revision: number, letter: string) => {
  const frame = { id: letter, audience: 'party', revision, media: media(letter) }
  return map(redactedMapImage, { fog, revision, coveredRevision: revision, frames: [frame], media: media(letter) })
}
/**
 * Covered at this revision, with no frame drawn yet: the state in which a player waits.
 */
const awaited = (revision: number) => map(redactedMapImage, { fog, revision, coveredRevision: revision })

test.each([
  ['an open map', open],
  ['a map with fog', drawn(1, 'b')],
])('of %s a player sees the last picture until the next one is there, but not for long', async (_, before) => {
  const { container, rerender } = render(<MapArtwork map={before} />)
  // Looks only for loaded files; the map's small preview has no `blob:` address.
  const seen = () => container.querySelector('img[src^="blob:"]')?.getAttribute('src')
  const show = async (next: typeof open, ms: number) => {
    rerender(<MapArtwork map={next} />)
    await act(() => vi.advanceTimersByTimeAsync(ms))
  }
  await expect.poll(seen).toBe('blob:1')
  // 500 milliseconds are within the 700 for which a covered picture may stay, while the 1000
  // further down are past them.
  await show(awaited(2), 500)
  expect(seen()).toBe('blob:1')
  rerender(<MapArtwork map={drawn(2, 'c')} />)
  expect(seen()).toBe('blob:1')
  await expect.poll(seen).toBe('blob:2')
  await show(awaited(3), 1000)
  expect(seen()).toBeUndefined()
  // A newer revision without a picture must not bring the old one back, not even briefly.
  await show(awaited(4), 100)
  expect(seen()).toBeUndefined()
})

test('the preview stays in sight until the large picture can be drawn over it', async () => {
  // Resolved by hand, which holds the picture between loaded and decoded.
  const decoding = Promise.withResolvers<void>()
  Object.assign(HTMLImageElement.prototype, { decode: () => decoding.promise })
  const { container } = render(<MapArtwork map={open} />)
  await act(() => vi.advanceTimersByTimeAsync(0))
  const picture = container.querySelector('img[src^="blob:"]')
  const isDrawn = () => picture?.matches('.is-drawn')
  if (picture) fireEvent.load(picture)
  // Having loaded isn't enough: the class comes only after decoding, so the preview beneath isn't
  // covered by an unfinished picture.
  expect(isDrawn()).toBe(false)
  await act(async () => decoding.resolve())
  expect(isDrawn()).toBe(true)
})
