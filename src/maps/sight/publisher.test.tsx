/*
 * Runs the publisher component against a freshly emptied device, with drawing and uploading
 * replaced and loading wrapped so that it can be watched. Each test stores a campaign, renders the
 * publisher and waits for what follows in the ledger's snapshot, the toasts or the page. Switches
 * at module level set how long a drawing takes, whether uploads succeed and what happens during a
 * fetch. The first two are reset before each test, while seat and room link are reset after it.
 */
import { act, render, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { randomId } from '#contract/cryptography.ts'
import { createMapAssetBundle, mapMediaRef } from '#contract/maps/map-asset.ts'
import { runCommand } from '#ledger/run.ts'
import { followCampaign, getSnapshot, showNewest, subscribeSnapshot } from '#ledger/snapshot.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { campaign, dm, mapRecord, purse } from '#model/testing/campaign.ts'
import { unchecked } from '#model/testing/unchecked.ts'
import { toast } from '#platform/toasts.ts'
import type * as MapAssets from '#rooms/map-assets.ts'
import { publishNoRoom, publishRoomState } from '#rooms/room-state-store.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { cacheMapAsset, readCachedMapAsset } from '#storage/map-assets/kept-map-assets.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { setRoomLink } from '#storage/state/room-link.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { MapArtwork } from '../map-artwork.tsx'
import { MapVisibilityPublisher } from './map-visibility-publisher.tsx'

/** Only browsers draw. */
vi.mock('./render-player-view.ts', () => ({
  // The map's id serves as the picture's name, which lets a test choose a map that fails by
  // calling it huge.
  mapPicture: ({ id }: MapRecord) => ({ name: id }),
  renderPlayerView: async ({ name }: { name: string }, _map: unknown, _eyes: unknown, isHasty = false) => {
    must(name !== 'huge', 'This device cannot render player visibility.')
    if (!isHasty) await new Promise((done) => setTimeout(done, drawingMs))
    // The side tells a test which kind of picture arrived: 5 for a hasty one, 10 for a whole one.
    // Random content gives each picture its own hash, so none passes for the one before.
    const side = isHasty ? 5 : 10
    return createMapAssetBundle(new Blob([randomId()], { type: 'image/webp' }), {
      width: side,
      height: side,
      preview: 'data:image/webp;base64,AAAA',
      purpose: 'render',
    })
  },
}))
/**
 * Milliseconds that a whole drawing takes. Vitest hoists the mock above this declaration, which
 * works because the variable is read only when something is drawn.
 */
let drawingMs = 0

/**
 * When false, each upload is refused, as if the room had no space.
 */
let takesFiles = true
/**
 * Ids of the maps whose files were asked for, in the order in which the loads ended, failed ones
 * included.
 */
const fetched: string[] = []
/**
 * Called just before a real load begins, so a test can change the room in the middle of a round.
 */
let whileFetching = () => {}
vi.mock('#rooms/map-assets.ts', async (original) => {
  const real = await original<typeof MapAssets>()
  return {
    ...real,
    uploadMapAsset: async () => takesFiles || refuse('No room for files.'),
    loadMapAsset: async (...file: Parameters<typeof real.loadMapAsset>) => {
      whileFetching()
      return real.loadMapAsset(...file).finally(() => fetched.push(file[0]))
    },
  }
})

beforeEach(async () => {
  takesFiles = true
  drawingMs = 0
  await emptyDevice()
})
afterEach(() => {
  setSeat(defaultSeat)
  setRoomLink()
})

/**
 * The last tenth of both sides, far from Ana's token: something is hidden, but not her.
 */
const corner = { id: 'corner', a: { x: 0.9, y: 0.9 }, b: { x: 1, y: 1 } }
const hall = mapRecord('hall', {
  name: 'Hall',
  grid: { columns: 10, rows: 10 },
  tokens: [{ id: 'a', label: 'Ana', kind: 'character', entityId: 'ana', column: 1, row: 1, visibility: 'party' }],
  tabletop: {
    movement: 'auto',
    vision: 'party',
    ambientLight: true,
    fog: { enabled: true, base: 'revealed', shapes: [{ ...corner, kind: 'rectangle', reveal: false }] },
  },
})

/**
 * Stores the hall and seats this device as Ana's player. The ledger follows the campaign until the
 * test ends, so this must be called from within a test.
 */
const openHall = async () => {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => campaign({ purses: [purse()], journal: { world: { ...emptyWorld(), maps: [hall] } } }))
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  onTestFinished(followCampaign())
}
const shown = () => readWorld(getSnapshot().table?.journal.world).maps[0]

test('a player at the device that has the maps goes on seeing after each step', async () => {
  await openHall()
  render(<MapVisibilityPublisher />)
  const seesHall = () => waitFor(() => expect(shown()?.tabletop?.frames).toHaveLength(1))
  await seesHall()
  const first = shown()?.tabletop
  const step = { tokenId: 'a', before: { column: 1, row: 1 }, after: { column: 2, row: 1 } }
  const grid = canonicalJson(hall.grid)
  await runCommand({ kind: 'map-token-move', mapId: 'hall', grid, moves: [step], ignoreWalls: false })
  // The frame from before the step would also satisfy a count of one, so the higher revision is
  // awaited first.
  await waitFor(() => expect(shown()?.tabletop?.revision).toBeGreaterThan(first?.revision ?? 0))
  await seesHall()
})

test('the maps that are played on come first', async () => {
  await openHall()
  // Without tokens the cellar doesn't count as played on. It stands first in the list, so only the
  // priority can bring the hall forward.
  const { tokens: _, ...cellar } = { ...hall, id: 'cellar' }
  await changeCampaign((table) => {
    const world = { ...readWorld(table.journal.world), maps: [cellar, hall] }
    return { ...table, journal: { ...table.journal, world } }
  })
  await showNewest()
  const drawn = () =>
    readWorld(getSnapshot().table?.journal.world).maps.flatMap(({ id, tabletop }) => (tabletop?.frames[0] ? id : []))
  // A set keeps each distinct state once, in order of appearance. The names within a state follow
  // the order of the maps, hence cellar before hall in the second one.
  const steps = new Set<string>()
  onTestFinished(subscribeSnapshot(() => void steps.add(drawn().join())))
  render(<MapVisibilityPublisher />)
  await waitFor(() => expect([...steps]).toEqual(['hall', 'cellar,hall']))
})

test('a map that this device can’t draw keeps back no other', async () => {
  await openHall()
  await changeCampaign((table) => {
    // The failing map comes first, so the inn gets its picture only if the publisher goes on after
    // a fault.
    const world = { ...readWorld(table.journal.world), maps: ['huge', 'inn'].map((id) => ({ ...hall, id })) }
    return { ...table, journal: { ...table.journal, world } }
  })
  await showNewest()
  render(<MapVisibilityPublisher />)
  const drawn = () => readWorld(getSnapshot().table?.journal.world).maps.map(({ tabletop }) => tabletop?.frames.length)
  await waitFor(() => expect(drawn()).toEqual([0, 1]))
  // The fault is kept until the other maps are done and then reaches the DM as a toast.
  await waitFor(() => expect(toast.getToasts()).toMatchObject([{ title: expect.stringMatching(/cannot render/) }]))
})

test('after something was covered, a slow device sends a small picture first', async () => {
  // More than the 1500 after which the publisher counts a device as slow. It learns this from the
  // first whole picture, so that one has to be finished before anything is covered.
  drawingMs = 1600
  await openHall()
  const sizes = new Set<number | undefined>()
  onTestFinished(subscribeSnapshot(() => void sizes.add(shown()?.tabletop?.frames[0]?.media.width)))
  render(<MapVisibilityPublisher />)
  await waitFor(() => expect([...sizes]).toContain(10))
  // Forgets the first picture, so that only what follows the covering is compared: no frame, then
  // the small one, then the whole one.
  sizes.clear()
  // Covers the whole map; the fog it is based on goes along as the state before.
  const cover = { ...paint(false)(), id: 'c', mapId: 'hall', before: hall.tabletop?.fog }
  await changeCampaign((table) => applyCommand(table, dm, unchecked(cover)))
  await showNewest()
  await waitFor(() => expect([...sizes]).toEqual([undefined, 5, 10]))
})

test('a photo that an earlier version kept as it was loses what it tells beside the picture', async () => {
  await openHall()
  setSeat(defaultSeat)
  const note = '\u00FE\0\u0009at home'
  // Each letter becomes one byte, as all codes are below 256. The words stand between the start
  // and the end of the JPEG.
  const file = new Blob([Uint8Array.from(`\u00FF\u00D8\u00FF${note}\u00FF\u00D9`, (letter) => letter.charCodeAt(0))], {
    type: 'image/jpeg',
  })
  const photo = await createMapAssetBundle(file, { width: 4, height: 3, preview: 'data:image/webp;base64,AAAA' })
  await cacheMapAsset(photo)
  const media = mapMediaRef(photo.manifest)
  const map = mapRecord('hall', { tabletop: { movement: 'auto', media } })
  await changeCampaign(() => campaign({ journal: { world: { ...emptyWorld(), maps: [map] } } }))
  await showNewest()
  render(<MapVisibilityPublisher />)
  const named = () => shown()?.tabletop?.media
  // The id may be any, but the hash must differ, since the file without the note has other
  // content.
  await waitFor(() =>
    expect(named()).toEqual({ ...media, id: named()?.id, sha256: expect.not.stringMatching(media.sha256) }),
  )
  const kept = await readCachedMapAsset(named()?.id ?? '')
  // Of the 15 bytes built above, 4 are left once the note is gone.
  expect(kept?.manifest.bytes).toBe(4)
})

test('the files of maps that another device brought into the room are fetched before anybody opens them', async () => {
  await openHall()
  // Nothing is stored on this device for these files, so they have to be asked for.
  const media = { id: 'far', sha256: '0'.repeat(64), mime: 'image/png' as const, width: 4, height: 3 }
  const maps = ['inn', 'mine'].map((id) => mapRecord(id, { tabletop: { media: { ...media, id } } }))
  await changeCampaign(() => campaign({ journal: { world: { ...emptyWorld(), maps } } }))
  await showNewest()
  setSeat(defaultSeat)
  const room = { joined: true, code: 'K7MQ2P' }
  publishRoomState(room)
  onTestFinished(publishNoRoom)
  // The DM looks into another campaign meanwhile.
  whileFetching = publishNoRoom
  render(<MapVisibilityPublisher />)
  // The room is gone as soon as the first fetch begins, so the round ends before it gets to the
  // second map.
  await waitFor(() => expect(fetched).toEqual(['inn']))
  // Put back before the room returns; otherwise the next fetch would end it again.
  whileFetching = () => {}
  act(() => publishRoomState(room))
  // The new round begins with the inn again, whose file never came, and this time goes on to the
  // other map.
  await waitFor(() => expect(fetched).toEqual(['inn', 'inn', 'mine']))
})

/**
 * A player's screen on the same page: it shows the first map from the same ledger that the
 * publisher writes to.
 */
function Phone() {
  const map = useLedgerValue(({ journal }) => readWorld(journal.world).maps[0])
  return map && <MapArtwork map={map} />
}

const place = { id: 's', kind: 'rectangle', a: { x: 0, y: 0 }, b: { x: 1, y: 1 } }
/**
 * Returns a function, since the table below takes changes that are worked out from the current
 * map. The test adds the command's id and the map's.
 */
const paint = (reveal: boolean) => () => ({ kind: 'map-fog', action: 'shape', shape: { ...place, reveal } })
const step = { tokenId: 'a', before: { column: 1, row: 1 }, after: { column: 2, row: 1 } }
const covered = 'Player view is safely concealed'
const last = 'Players see the last picture for some seconds'

// Each row holds a change, whether the old picture may stay in sight, and how the toast begins.
// Uncovering and a step leave it; covering and a new grid take it away at once, since it could
// show what is now hidden.
test.each<[string, (map: MapRecord) => object, boolean, string]>([
  ['something was uncovered', paint(true), true, last],
  ['something was covered', paint(false), false, covered],
  [
    'a character took a step',
    ({ grid }) => ({ kind: 'map-token-move', grid: canonicalJson(grid), moves: [step], ignoreWalls: false }),
    true,
    last,
  ],
  [
    'the squares were corrected',
    (before) => ({ kind: 'map-save', before, map: { ...before, grid: { ...before.grid, columns: 20 } } }),
    false,
    covered,
  ],
])('once %s and the room takes no files, players see no more than the DM is told', async (_, change, isSeen, told) => {
  let pictures = 0
  // Numbered addresses make the pictures on the page countable without real object URLs.
  vi.stubGlobal(
    'URL',
    Object.assign(URL, { createObjectURL: () => `blob:${(pictures += 1)}`, revokeObjectURL: () => 0 }),
  )
  await openHall()
  const { container } = render(
    <>
      <MapVisibilityPublisher />
      <Phone />
    </>,
  )
  const seen = () => container.querySelectorAll('img[src^="blob:"]').length
  await waitFor(() => expect(seen()).toBe(1))
  // Only after the first picture is in place: with uploads refused from the start there would be
  // none to keep or to lose.
  takesFiles = false
  await changeCampaign((table) => {
    const map = readWorld(table.journal.world).maps[0] ?? hall
    // The change is built from the map as stored now, because a command may carry the state it
    // expects to find.
    return applyCommand(table, dm, unchecked({ id: 'c', mapId: 'hall', ...change(map) }))
  })
  await showNewest()
  await waitFor(() => expect(seen()).toBe(isSeen ? 1 : 0))
  // The text is used as a pattern tied to the start of the title, so the reason for the failure
  // can follow it.
  const saying = (text: string) => [expect.objectContaining({ title: expect.stringMatching(`^${text}`) })]
  await waitFor(() => expect(toast.getToasts()).toEqual(saying(`${told}.*: No room for files.`)))
  // Looked at again after the toast, as the failed upload must neither bring a picture back nor
  // remove one.
  expect(seen()).toBe(isSeen ? 1 : 0)
  // Without a connection the room doesn't even hear of it.
  act(() => setRoomLink({ joined: true, pending: 1, mine: true, live: true, who: '' }))
  // With a change still pending, the toast speaks of the room's older state instead of the failed
  // upload.
  await waitFor(() => expect(toast.getToasts()).toEqual(saying('Players see the map without your last changes')))
})
