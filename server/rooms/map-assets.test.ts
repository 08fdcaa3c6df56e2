/*
 * Plays a DM and a player against a running server, once per test database, to check how the files
 * of maps are sent, read and thrown away. The DM announces a file by its manifest, sends its parts
 * in two requests and completes it; until then a reader gets an empty answer. What a player may
 * read depends on what the map shows that seat, so the tests change the map by commands and ask
 * again. Clean-up is called directly on the database, under a clock that the last test moves.
 */
import { randomUUID } from 'node:crypto'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { createMapAssetBundle, type MapAssetBundle, mapMediaRef, partCount } from '#contract/maps/map-asset.ts'
import type { MapAssetRequest } from '#contract/rooms/room-inputs.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { tabletopSettingsSchema } from '#model/records/world/tabletop-settings.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign } from '#model/testing/campaign.ts'
import { host, join, send, type TestSeat } from '../testing/play.ts'
import { runTestServer } from '../testing/run-test-server.ts'
import { testDatabases } from '../testing/test-server.ts'
import { deleteUnusedMapAsset } from './store/map-assets.ts'

/** A file of five parts. */
function asset(letter: string): Promise<MapAssetBundle> {
  // The letter gives each file a content of its own. With one byte for it the file has 800,001
  // bytes, which don't divide evenly by five, so the last part is shorter than the first.
  const file = new Blob([letter, new Uint8Array(800_000)], { type: 'image/png' })
  return createMapAssetBundle(file, { width: 40, height: 30, preview: 'data:image/webp;base64,AAAA' })
}

/**
 * The reference in `tabletop.media` is how the room learns of a file, even before any of it is
 * sent.
 */
const coast = ({ manifest }: MapAssetBundle): MapRecord => ({
  id: 'coast',
  name: 'Coast',
  image: '/art/map.webp',
  locationId: null,
  visible: true,
  anchors: [],
  markers: [],
  tabletop: tabletopSettingsSchema.parse({ media: mapMediaRef(manifest) }),
})

const withFile = (file: MapAssetBundle) => campaign({ journal: { world: { ...emptyWorld(), maps: [coast(file)] } } })

describe.each(testDatabases)('files of maps on %s', (database) => {
  const running = runTestServer(database)

  const ask = ({ code, token }: TestSeat, request: MapAssetRequest) =>
    running.server.call('requestCloudMapAssets', { code, token, request })

  async function sendFile(dm: TestSeat, { manifest, parts }: MapAssetBundle) {
    const { id: assetId } = manifest
    await ask(dm, { action: 'begin', manifest })
    // Indexes 0 to 3 go first, then index 4 alone, because `slice(4, 8)` stops at the end of the
    // list. Parts are refused unless `begin` came before them.
    for (const at of [0, 4]) await ask(dm, { action: 'parts', assetId, parts: parts.slice(at, at + 4) })
    return ask(dm, { action: 'complete', assetId })
  }

  test('come from the DM alone, and only as announced', async () => {
    const { server } = running
    const file = await asset('A')
    const { manifest, parts } = file
    const { id: assetId } = manifest
    const dm = await host(server, withFile(file))
    const ana = await join(server, dm, 'ana')
    const begin = { action: 'begin', manifest } as const
    await expect(ask(ana, begin)).rejects.toThrow('Only the DM can perform this action.')
    await expect(ask(dm, { action: 'parts', assetId, parts: parts.slice(4) })).rejects.toThrow('not announced')

    // No announcement has succeeded so far, so this id is known just from the campaign's map. The
    // same id with another hash must not take its place.
    const other = { ...begin, manifest: { ...manifest, sha256: 'a'.repeat(64) } }
    await expect(ask(dm, other)).rejects.toThrow('another one than before')
    expect(await ask(dm, { action: 'missing' })).toEqual({ missing: [assetId] })
    const [first, second] = parts
    // The first two parts trade contents but carry the indexes of their new places. The numbering
    // is complete, so only a check of the content can notice it.
    const exchanged = { manifest, parts: [{ ...second, index: 0 }, { ...first, index: 1 }, ...parts.slice(2)] }
    await expect(sendFile(dm, exchanged as MapAssetBundle)).rejects.toThrow('missing or damaged')
    // The first part is longer than the last, so it doesn't fit at index 4. The error also shows
    // that the announcement outlives the failed attempt before it; otherwise it would read "not
    // announced".
    const short = [{ index: 4, base64: first?.base64 ?? '' }]
    await expect(ask(dm, { action: 'parts', assetId, parts: short })).rejects.toThrow('wrong length')
    const read = { action: 'manifest', assetId, mapId: 'coast' } as const
    expect(await ask(ana, read)).toEqual({})

    await sendFile(dm, file)
    // Announcing a complete file again is harmless, and tells the device that it has nothing left
    // to send.
    expect(await ask(dm, begin)).toEqual({ complete: true })
    expect(await ask(dm, { action: 'missing' })).toEqual({ missing: [] })
    expect(await ask(ana, read)).toEqual({ manifest })
    // A range may reach past the end: four parts from index 4 of a file with five are just the
    // last one.
    const rest = await ask(ana, { ...read, action: 'read', from: 4, count: 4 })
    expect(rest).toEqual({ parts: parts.slice(4) })
    expect(partCount(manifest.bytes)).toBe(5)
  })

  test('of a map that hides something, players get what is drawn for them, and not even its small picture', async () => {
    const { server } = running
    const [original, ...views] = await Promise.all(['A', 'B', 'C'].map(asset))
    const [ours, theirs] = views
    if (!original || !ours || !theirs) throw new Error('There are no files.')
    const dm = await host(server, withFile(original))
    const ana = await join(server, dm, 'ana')
    for (const file of [original, ours, theirs]) await sendFile(dm, file)
    const askAsAna = (file: MapAssetBundle, request: object = { action: 'manifest' }) =>
      running.server.call('requestCloudMapAssets', {
        ...ana,
        request: { mapId: 'coast', assetId: file.manifest.id, ...request } as MapAssetRequest,
      })
    expect(await askAsAna(original)).toEqual({ manifest: original.manifest })

    const { tabletop } = coast(original)
    // From here on each player sees the map in their own way, so the whole picture would show too
    // much. Ana could read it a moment ago, which is why access has to be checked on each request.
    const settings = { ...tabletop, vision: 'individual' } as const
    await send(server, dm, [{ kind: 'map-tabletop', mapId: 'coast', before: tabletop, settings }])
    // In the middle of a download.
    expect(await askAsAna(original, { action: 'read', from: 4, count: 4 })).toEqual({})
    // The manifest is withheld like the parts, because it would bring the preview along.
    expect(await askAsAna(original)).toEqual({})
    for (const [audience, file] of [['purse:ana', ours] as const, ['party', theirs] as const]) {
      // Both frames start at revision 1 with no frame before them, though they are for the same
      // map: each audience has its own row of frames.
      const frame = { id: randomUUID(), audience, revision: 1, media: mapMediaRef(file.manifest) }
      await send(server, dm, [{ kind: 'map-render', mapId: 'coast', revision: 1, beforeFrameId: null, frame }])
    }
    expect(await askAsAna(ours)).toEqual({ manifest: ours.manifest })
    // Ana belongs to the party, yet the party's frame isn't hers while vision is individual.
    expect(await askAsAna(theirs)).toEqual({})
  })

  test('stay as long as a map or an ended session names them, and a day before one does', async () => {
    const { server, db } = running
    const files = await Promise.all(['A', 'B', 'C', 'D'].map(asset))
    const [first, second, third, fourth] = files as [MapAssetBundle, MapAssetBundle, MapAssetBundle, MapAssetBundle]
    const dm = await host(server, withFile(first))
    for (const file of files) await sendFile(dm, file)
    const change = (from: MapAssetBundle, to: MapAssetBundle) =>
      send(server, dm, [{ kind: 'map-save', mapId: 'coast', before: coast(from), map: coast(to) }])
    const kept = async () => {
      // Each call deletes at most one file and says whether it did, so the empty loop runs until
      // nothing is left to delete.
      while (await deleteUnusedMapAsset(db));
      const rows = await db.selectFrom('mapAssetPart').select('assetId').where('code', '=', dm.code).execute()
      const ids = new Set(rows.map(({ assetId }) => assetId))
      return files.filter(({ manifest }) => ids.has(manifest.id)).map((file) => 'ABCD'.charAt(files.indexOf(file)))
    }
    // This text looks like the start of a media reference but isn't one. A search for references
    // in stored text must get past it without failing.
    await send(server, dm, [{ kind: 'message', to: 'party', purseId: 'ana', text: 'It reads "media":{torn}.' }])
    await send(server, dm, [{ kind: 'session', name: 'One', end: false }])
    // The session ends while the map still names A, so A stays in use after the map moves on to B
    // and then C. That leaves B named by nothing, and D never named at all.
    await send(server, dm, [{ kind: 'session', name: 'One', end: true }])
    await change(first, second)
    await change(second, third)
    expect(await kept()).toEqual(['A', 'B', 'C', 'D'])
    onTestFinished(() => void vi.useRealTimers())
    // Without fake timers this moves only `Date`, so requests still run in real time. Eleven
    // minutes are enough for B, which a map has given up, but not for D, which still waits for its
    // first map.
    vi.setSystemTime(Date.now() + 11 * 60_000)
    expect(await kept()).toEqual(['A', 'C', 'D'])
    // `Date.now()` is already moved, so this adds up to a day and eleven minutes. D's time is
    // over, while A and C are still named and stay.
    vi.setSystemTime(Date.now() + 24 * 60 * 60_000)
    expect(await kept()).toEqual(['A', 'C'])
    await expect(ask(dm, { action: 'complete', assetId: fourth.manifest.id })).rejects.toThrow('not announced')

    // Only the recorded sizes grow, to two billion bytes for each file that is left. The space is
    // counted from these records when the next file is announced, so no large file is needed here.
    await db.updateTable('mapAsset').set({ bytes: 2_000_000_000 }).where('code', '=', dm.code).execute()
    await expect(sendFile(dm, fourth)).rejects.toThrow('too large for the server')
  })
})
