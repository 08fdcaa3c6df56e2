/*
 * Plays a DM, players and further devices against one test server, and checks who gets a map's
 * file, how many requests that takes and what happens when the connection fails. openTable brings
 * a campaign with a visible and a hidden map online and waits until the room has both files; the
 * tests go on from there. Files begin with their map's name, so load can tell from the first
 * letters and the size which one arrived. A window's line decides what becomes of its requests,
 * and countRequests uses it to note those about map files.
 */
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createMapAssetBundle, type MapAssetBundle, mapAssetBlob, mapMediaRef } from '#contract/maps/map-asset.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { tabletopSettingsSchema } from '#model/records/world/tabletop-settings.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { signUp } from '../../../server/testing/play.ts'
import { startTestServer, type TestServer } from '../../../server/testing/test-server.ts'
import { openWindow, type TestWindow } from '../testing/open-window.ts'
import { takeUpRoom } from '../testing/share-campaign.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())
// The stub is an event target, so listeners can be added to it, and its location.assign does
// nothing, so a change of page leaves the test running.
beforeEach(() => {
  vi.stubGlobal('window', Object.assign(new EventTarget(), { location: { assign: () => {} } }))
})

/** A file of five parts, which begins with its map's name. */
function fileOf(name: string): Promise<MapAssetBundle> {
  // The size is the name's length plus 800,000 bytes: 800,005 for “coast” and 800,004 for “lair”.
  // Different names also give different hashes, so the room can't take one file for another.
  const file = new Blob([name, new Uint8Array(800_000)], { type: 'image/png' })
  return createMapAssetBundle(file, { width: 40, height: 30, preview: 'data:image/webp;base64,AAAA' })
}

const mapOf = (name: string, { manifest }: MapAssetBundle, visible = true): MapRecord => ({
  id: name,
  name,
  image: '/art/map.webp',
  locationId: null,
  visible,
  anchors: [],
  markers: [],
  tabletop: tabletopSettingsSchema.parse({ media: mapMediaRef(manifest) }),
})

const purses = [purse(), purse({ id: 'ben', name: 'Ben' })]

/** A campaign with two maps whose files only the DM's device has goes online, and they follow. */
async function openTable() {
  const [coastFile, lairFile] = await Promise.all([fileOf('coast'), fileOf('lair')])
  const [coast, lair] = [mapOf('coast', coastFile), mapOf('lair', lairFile, false)]
  const dm = await openWindow(server.app, await signUp(server))
  const asked = countRequests(dm)
  await dm.run(async ({ changeCampaign, cacheMapAsset, setRoomMode }) => {
    await changeCampaign(() => campaign({ purses, journal: { world: { ...emptyWorld(), maps: [coast, lair] } } }))
    // sendMissingMapAssets sends just what the device keeps, so the files are cached before the
    // room opens.
    await Promise.all([coastFile, lairFile].map(cacheMapAsset))
    await setRoomMode('live')
  })
  const credentials = dm.run(({ roomCredentials }) => roomCredentials())
  // Asks the server directly and not through the DM's window, so the polling adds nothing to the
  // count in asked.
  const lacking = () => server.call('requestCloudMapAssets', { ...credentials, request: { action: 'missing' } })
  await expect.poll(lacking).toEqual({ missing: [] })
  const { code, inviteSession } = dm.run(({ getRoomState }) => getRoomState())
  return { dm, asked, lacking, code, invitation: `${code}.${inviteSession}`, coast, lair, coastFile }
}

/** What a device asks about files of maps. */
function countRequests(window: TestWindow): string[] {
  const asked: string[] = []
  // Replaces the line that the window had; a test that sets the line later ends the counting.
  window.line = (operation) => {
    if (operation === 'requestCloudMapAssets') asked.push(operation)
    return 'up'
  }
  return asked
}

/** Loads the file that a map names, and tells how it begins. */
const load = (window: TestWindow, { id, tabletop }: MapRecord, mapId = id) =>
  window.run(async ({ loadMapAsset }) => {
    const media = tabletop?.media
    if (!media) throw new Error('This map names no file.')
    const file = await mapAssetBlob(await loadMapAsset(mapId, media))
    return (await file.slice(0, id.length).text()) + file.size
  })

test('players get the files of maps that they see, or saw a moment ago', async () => {
  const { dm, invitation, coast, lair } = await openTable()
  const ana = await openWindow(server.app)
  await ana.run(({ joinRoom }) => joinRoom(invitation, { purseId: 'ana', name: 'Kim' }))
  const asked = countRequests(ana)
  expect(await load(ana, coast)).toBe('coast800005')
  expect(await load(ana, coast)).toBe('coast800005')
  // One request for the manifest and two for the five parts, four and then one. The second load
  // adds none.
  expect(asked).toHaveLength(3)
  // The hidden file is refused under its own map and also under one that Ana does see: a visible
  // mapId opens no other map's file.
  for (const mapId of ['lair', 'coast'])
    await expect(load(ana, lair, mapId)).rejects.toThrow('The map manifest is unavailable.')

  const save = (map: MapRecord, before: MapRecord) =>
    dm.run(({ queueRoomCommand }) =>
      queueRoomCommand({ id: `${map.id}-${map.visible}`, kind: 'map-save', mapId: map.id, before, map }),
    )
  await save({ ...coast, visible: false }, coast)
  await save({ ...lair, visible: true }, lair)
  expect(await load(ana, lair)).toBe('lair800004')
  const ben = await openWindow(server.app)
  await ben.run(({ joinRoom }) => joinRoom(invitation, { purseId: 'ben', name: 'Ben' }))
  // Ben joined after the coast was hidden, so he has no earlier sight of it to rely on, as Ana
  // does.
  await expect(load(ben, coast)).rejects.toThrow('The map manifest is unavailable.')

  // Whoever loads the page anew has no file any more, but may still fetch what was hidden a moment ago.
  const loadAnew = async () => {
    await ana.reload()
    await ana.run(({ setGuestSession, resumeRoomOnLoad }) => {
      setGuestSession(true)
      return resumeRoomOnLoad()
    })
    return load(ana, coast)
  }
  expect(await loadAnew()).toBe('coast800005')
  // Jumps past the time for which a hidden map's file may still be fetched. Just the date is
  // mocked, so timers run on, and the real clock must return for the tests that follow.
  vi.setSystemTime(Date.now() + 121_000)
  onTestFinished(() => void vi.useRealTimers())
  await expect(loadAnew()).rejects.toThrow('The map manifest is unavailable.')
})

test('a file is sent once, and tells how far it is', async () => {
  const { dm, asked, coastFile } = await openTable()
  const told: string[] = []
  const upload = (file: MapAssetBundle) =>
    dm.run(({ uploadMapAsset }) => uploadMapAsset(file, (text) => told.push(text)))
  // Emptied in place, because the window's line goes on writing to this same array.
  asked.length = 0
  await upload(coastFile)
  // The room has the coast already and answers “begin” as complete: one request, no parts and no
  // progress.
  expect([asked.length, told]).toEqual([1, []])
  await upload(await fileOf('cave'))
  // Progress is told before a batch goes out: at part 0 of 5, which is 0%, and at part 4 of 5,
  // which is 80%.
  expect(told).toEqual(['Uploading map 0%', 'Uploading map 80%'])
  await dm.run(({ setRoomMode }) => setRoomMode('local'))
  await upload(await fileOf('crypt'))
  // One request for the coast and four for the cave: begin, two batches, complete. The crypt adds
  // none, since the room is closed by then.
  expect(asked).toHaveLength(5)
})

test('a map that is made without a connection waits with its file; what can’t wait names the way to go on', async () => {
  const { dm, invitation, lacking } = await openTable()
  const file = await fileOf('cave')
  const cave = mapOf('cave', file)
  dm.line = 'cut'
  await dm.run(async ({ cacheMapAsset, uploadMapAsset, queueRoomCommand }) => {
    // The upload ends without an error although nothing gets through, so the cached copy is what
    // can follow once the line is up.
    await cacheMapAsset(file)
    await uploadMapAsset(file)
    const save = { kind: 'map-save', mapId: 'cave', before: null, map: cave } as const
    expect(await queueRoomCommand(save)).toMatchObject({ status: 'pending' })
  })
  const roll = { purseId: 'ana', requestKey: 'a-roll-on-the-sheet', kind: 'initiative', revision: 0 } as const
  for (const ask of [
    () => dm.run(({ buildCampaignBackup }) => buildCampaignBackup()),
    () => dm.run(({ requestCampaignRoll }) => requestCampaignRoll(roll)),
  ])
    await expect(ask()).rejects.toThrow(/^The server can’t be reached\..* press “Disconnect with recovery copy”\.$/)

  dm.line = 'up'
  // Waiting for the map and then for its file keeps Ana from asking before both are in the room.
  await expect.poll(() => dm.run(({ getRoomState }) => getRoomState())).toMatchObject({ pending: 0, status: 'synced' })
  await expect.poll(lacking).toEqual({ missing: [] })
  const ana = await openWindow(server.app)
  await ana.run(({ joinRoom }) => joinRoom(invitation, { purseId: 'ana', name: 'Kim' }))
  expect(await load(ana, cave)).toBe('cave800004')
})

test('the DM’s other device makes a whole backup, and keeps the files when the room ends', async () => {
  const { dm, code, coast, lair } = await openTable()
  const tablet = await openWindow(server.app, dm.account)
  await takeUpRoom(tablet, code)
  // The tablet never cached these files, so they have to come from the room, the hidden lair's
  // included.
  const file = await tablet.run(({ buildCampaignBackup }) => buildCampaignBackup())

  const phone = await openWindow(server.app)
  // The round trip through JSON leaves what a saved backup could hold. The phone joined no room,
  // so what it loads next comes from the backup.
  await phone.run(({ restoreCampaignBackup }) => restoreCampaignBackup(JSON.parse(JSON.stringify(file))))
  const opened = async (window: TestWindow) => [await load(window, coast), await load(window, lair)]
  expect(await opened(phone)).toEqual(['coast800005', 'lair800004'])

  // A file that is lost keeps nobody in the room.
  const cave = mapOf('cave', await fileOf('cave'))
  await tablet.run(({ queueRoomCommand }) =>
    queueRoomCommand({ id: 'cave', kind: 'map-save', mapId: 'cave', before: null, map: cave }),
  )
  // A backup must be whole and fails over the lost file, but closing the room may not:
  // fetchMissingMapAssets passes over a refusal that calls the manifest unavailable, and throws
  // other errors on.
  await expect(tablet.run(({ buildCampaignBackup }) => buildCampaignBackup())).rejects.toThrow('original is missing')
  await tablet.run(({ setRoomMode }) => setRoomMode('local'))
  expect(await opened(tablet)).toEqual(['coast800005', 'lair800004'])
})

test('a device whose room another one has closed draws anew what players saw in pictures of that one', async () => {
  const { dm, code, coast, coastFile } = await openTable()
  const tablet = await openWindow(server.app, dm.account)
  await takeUpRoom(tablet, code)
  const cave = await fileOf('cave')
  // The party's frame uses the coast's file, which was not cached on the tablet; Ana's uses the
  // cave's, which is cached there below.
  const frames = [coastFile, cave].map(({ manifest }, index) => {
    const audience = index === 0 ? 'party' : 'purse:ana'
    return { id: manifest.id, audience, revision: 0, media: mapMediaRef(manifest) }
  })
  const drawn = { ...coast, tabletop: tabletopSettingsSchema.parse({ ...coast.tabletop, frames }) }
  await tablet.run(async ({ changeCampaign, cacheMapAsset }) => {
    await cacheMapAsset(cave)
    await changeCampaign((table) => ({
      ...table,
      journal: { ...table.journal, world: { ...emptyWorld(), maps: [drawn] } },
    }))
  })
  await dm.run(({ setRoomMode }) => setRoomMode('local'))
  await tablet.run(({ pollRoom }) => pollRoom())
  const { journal } = await tablet.run(({ readCampaign }) => readCampaign())
  expect(journal.world?.maps[0]?.tabletop?.frames.map(({ audience }) => audience)).toEqual(['purse:ana'])
})

test('a map is saved soon where the room says nothing, and its file follows', async () => {
  const { dm, lacking } = await openTable()
  const file = await fileOf('reef')
  await dm.run(({ cacheMapAsset }) => cacheMapAsset(file))
  dm.line = (operation) => (operation === 'requestCloudMapAssets' ? 'silent' : 'up')
  const begun = Date.now()
  await dm.run(({ uploadMapAsset }) => uploadMapAsset(file))
  // The upload has to give up by itself and without an error, or saving the map would hang on a
  // silent room.
  expect(Date.now() - begun).toBeLessThan(10_000)
  dm.line = 'up'
  const reef = mapOf('reef', file)
  await dm.run(({ queueRoomCommand }) =>
    queueRoomCommand({ kind: 'map-save', mapId: reef.id, before: null, map: reef }),
  )
  // The test doesn't upload the reef again: it goes up from the device's cache, which may take
  // longer than a poll waits by default.
  await expect.poll(lacking, { timeout: 20_000 }).toEqual({ missing: [] })
})
