/*
 * Plays a campaign between simulated windows and a running test server, to check how map pictures
 * travel and where they are kept. Most tests open a table with a DM and a player, change maps
 * through the DM's window or straight in the server's store, poll, and then compare what each
 * device holds. Pictures are compared by a single letter, and downloads are counted from the
 * operations that a window's line reports. The last tests cut or falsify what a second device
 * gets, and measure what ended sessions send.
 */
import { randomBytes } from 'node:crypto'
import { expect, test, vi } from 'vitest'
import { createDraft, finishDraft } from '#model/base/draft.ts'
import type { CampaignTable, TableDraft } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign } from '#model/testing/campaign.ts'
import { idbRequest } from '#storage/db/idb.ts'
import { OpenRooms } from '../../../server/rooms/store/open-rooms.ts'
import { readWhole, signUp } from '../../../server/testing/play.ts'
import { runTestServer } from '../../../server/testing/run-test-server.ts'
import { openWindow, type TestWindow } from '../testing/open-window.ts'
import { shareCampaign, takeUpRoom } from '../testing/share-campaign.ts'

const running = runTestServer()

/**
 * The letter tells pictures apart. At 400,000 characters, one that slips into a row or a message
 * shows at once in its length.
 */
const picture = (letter: string) => `data:image/webp;base64,${letter.repeat(400_000)}`

const map = (id: string, fields: Partial<MapRecord>): MapRecord => ({
  id,
  name: id,
  image: picture('A'),
  locationId: null,
  visible: true,
  anchors: [],
  markers: [],
  grid: { columns: 9, rows: 9, feetPerTile: 5, diagonal: 'equal', x: 0, y: 0, width: 1, height: 1 },
  tokens: [{ id: `${id}-boat`, label: 'Boat', kind: 'other', column: 1, row: 1, visibility: 'party' }],
  ...fields,
})

/**
 * Coast and shore share picture A, so a player who opens both needs one download. The lair is
 * hidden and has a picture of its own, which a player must not get.
 */
const maps = [map('coast', {}), map('shore', {}), map('lair', { image: picture('B'), visible: false })]
const withMaps = (list: MapRecord[]): CampaignTable => campaign({ journal: { world: { ...emptyWorld(), maps: list } } })

/** A device, and what it asks of the server. */
async function listen(window: TestWindow): Promise<{ window: TestWindow; asked: string[] }> {
  const asked: string[] = []
  // Replaces the window's line with one that notes each operation and lets it through. It has to
  // be in place before the room is shared or joined, or those first requests would be missing from
  // the count.
  window.line = (operation) => {
    asked.push(operation)
    return 'up'
  }
  return { window, asked }
}

async function openTable() {
  const dm = await listen(await openWindow(running.server.app, await signUp(running.server)))
  await shareCampaign(dm.window, withMaps(maps))
  // The room's code and invitation are in the state only once the campaign is shared, so the
  // player can't join earlier.
  const { code, inviteSession } = dm.window.run(({ getRoomState }) => getRoomState())
  const ana = await listen(await openWindow(running.server.app))
  await ana.window.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'ana', name: 'Kim' }))
  return { dm, ana, code }
}

/**
 * The maps as the device stores them, without loading a picture that it only refers to.
 */
const mapsOf = (window: TestWindow) =>
  window.run(async ({ readCampaign }) => (await readCampaign()).journal.world?.maps ?? [])
/** What a player sees who opens every map. */
const lookAround = (window: TestWindow) =>
  window.run(async ({ loadRoomImage, readCampaign }) => {
    const seen: MapRecord[] = []
    for (const each of (await readCampaign()).journal.world?.maps ?? [])
      seen.push({ ...each, image: await loadRoomImage(each.image) })
    return brief(seen)
  })
/** Which picture a text is: nobody wants to read it whole when a test fails. */
const letterOf = (image = '') => (image === picture(image.at(-1) ?? '') ? image.at(-1) : image.slice(0, 99))
/**
 * A picture of one repeated letter becomes that letter, so A's 400,000 characters read as "A".
 * Anything else, such as a reference, keeps its first 99 characters and so fails the comparison
 * visibly.
 */
const brief = (list: readonly MapRecord[]) => list.map((each) => ({ ...each, image: letterOf(each.image) }))
const poll = (window: TestWindow) => window.run(({ pollRoom }) => pollRoom())
const pictures = (asked: readonly string[]) => asked.filter((operation) => operation.startsWith('/api/room-image/'))

/** Moves the boat of the first map, as a command of the room would. */
function moveBoat(code: string) {
  // Goes straight to the server's store, so neither window knows of the move until it polls. The
  // revision that comes back finds the rows written by it.
  return new OpenRooms(running.db).change(code, (room) => {
    const draft = createDraft(room.table) as TableDraft
    const [boat] = draft.journal.world?.maps[0]?.tokens ?? []
    if (boat) boat.column += 1
    return { ...room, table: finishDraft(draft) as CampaignTable }
  })
}

const editMaps = (window: TestWindow, edit: (maps: MapRecord[]) => unknown) =>
  window.run(({ queueDirectEdit }) => queueDirectEdit(({ draft }) => edit(draft.journal.world?.maps ?? [])))

test('a map’s picture travels once to each device, to a player who looks at it, and a moved token afterwards costs its map’s row', async () => {
  const { dm, ana, code } = await openTable()
  expect(brief(await mapsOf(dm.window))).toEqual(brief(maps))
  // The DM's device made the pictures, and the player has joined but not looked at a map yet:
  // nobody has downloaded any.
  expect([dm, ana].map(({ asked }) => pictures(asked).length)).toEqual([0, 0])
  // Two maps looked at twice make four loads, but only one request: both show A, and the second
  // round finds it on the device.
  for (const _ of ['first', 'again']) expect(await lookAround(ana.window)).toEqual(brief(maps.slice(0, 2)))
  expect([dm, ana].map(({ asked }) => pictures(asked).length)).toEqual([0, 1])

  const before = await mapsOf(ana.window)
  const { revision } = await moveBoat(code)
  await poll(ana.window)
  const after = await mapsOf(ana.window)
  expect(after[0]?.tokens?.[0]?.column).toBe(2)
  // Compares identity, not content: a poll must leave the object of an untouched map in place and
  // replace only the one whose token moved.
  expect(after[1]).toBe(before[1])
  expect([dm, ana].map(({ asked }) => pictures(asked).length)).toEqual([0, 1])
  const rows = running.db.selectFrom('campaignRecord').select(['store', 'body']).where('code', '=', code)
  const written = await rows.where('revision', '=', revision).execute()
  expect(written.map(({ store }) => store)).toEqual(['journal.world.maps'])
  // The row of the moved map stays under 1000 characters, so it can't contain the picture itself.
  expect(written[0]?.body.length).toBeLessThan(1000)

  // The DM's device has the pictures still when its page was closed.
  await dm.window.reload()
  await dm.window.run(({ resumeRoomOnLoad }) => resumeRoomOnLoad())
  expect(brief(await mapsOf(dm.window)).map(({ image }) => image)).toEqual(['A', 'A', 'B'])
  expect(pictures(dm.asked)).toHaveLength(0)
  // A backup has to stand without the room, so it must hold whole pictures. A reference in their
  // place would not come out as a letter here.
  const backup = await dm.window.run(({ buildCampaignBackup }) => buildCampaignBackup())
  expect(backup.journal?.world?.maps.map(({ image }) => letterOf(image))).toEqual(['A', 'A', 'B'])
})

/** The pictures that the device keeps for its next window. */
async function kept({ device }: TestWindow) {
  const db = await idbRequest(device.indexedDB.open('coinreckon.room-images.v1', 1))
  const images = await idbRequest<string[]>(db.transaction('images').objectStore('images').getAll())
  // A connection left open would block the window from upgrading or deleting this database.
  db.close()
  return images.map(letterOf).toSorted()
}

test('the DM changes maps with their pictures, and players get what they may see', async () => {
  const { dm, ana } = await openTable()
  // The steps build on each other: shore, lair; then shore, lair, sea; then sea, lair, shore; and
  // finally shore becomes Beach with picture D. The lair stays hidden throughout, so the player
  // ends with sea and Beach.
  const edits: ((list: MapRecord[]) => void)[] = [
    (list) => void list.splice(0, 1),
    (list) => void list.push(map('sea', { image: picture('C') })),
    (list) => void list.reverse(),
    (list) => void Object.assign(list.find(({ id }) => id === 'shore') ?? {}, { image: picture('D'), name: 'Beach' }),
  ]
  for (const edit of edits) {
    expect(await editMaps(dm.window, edit)).toMatchObject({ status: 'committed' })
    await poll(ana.window)
    const shown = brief(await mapsOf(dm.window))
    expect(await lookAround(ana.window)).toEqual(shown.filter(({ visible }) => visible))
  }
  expect((await lookAround(ana.window)).map(({ name, image }) => [name, image])).toEqual([
    ['sea', 'C'],
    ['Beach', 'D'],
  ])
  // No map shows A any more, so it must go while the hidden lair's B stays. The device tidies up
  // in its own time, hence the repeated asking.
  await expect.poll(() => kept(dm.window)).toEqual(['B', 'C', 'D'])
  // Asks for the names only, because opening the database to look inside would create it.
  const left = await ana.window.device.indexedDB.databases()
  expect(left.map(({ name }) => name)).not.toContain('coinreckon.room-images.v1')
})

test('a map’s form saves it with the picture that its device has', async () => {
  const { dm, ana } = await openTable()
  const [before] = await mapsOf(dm.window)
  if (!before) throw new Error('There is no map.')
  // Both versions carry the picture as the DM's device holds it, and only the visibility differs.
  // With coast hidden too, shore is all that the player has left.
  const save = { kind: 'map-save', id: 'save', mapId: before.id, before, map: { ...before, visible: false } } as const
  await dm.window.run(({ queueRoomCommand }) => queueRoomCommand(save))
  await poll(ana.window)
  expect((await mapsOf(ana.window)).map(({ id }) => id)).toEqual(['shore'])
})

test('a picture is only for who sees its map, or did a moment ago', async () => {
  const { dm, ana } = await openTable()
  const credentials = dm.window.run(({ roomCredentials }) => roomCredentials())
  // Read from the server directly, the maps carry references in place of pictures, which is what
  // the requests below need.
  const { table } = await running.server.call('readCloudRoom', {
    ...credentials,
    tabletopProtocol: 34,
    unsectioned: true,
  })
  // Shore is skipped, as its picture is the same as coast's.
  const [coast, , lair] = table.journal?.world?.maps.map(({ image }) => image) ?? []
  // A refusal becomes its message, so that a letter and an error can be compared alike.
  const fetchAs = ({ window }: typeof dm, ref = '') =>
    window.run(({ fetchRoomImage, roomCredentials }) =>
      fetchRoomImage(roomCredentials(), ref).then(letterOf, (error: Error) => error.message),
    )
  const refused = 'Shared map artwork could not load.'
  expect(await fetchAs(dm, lair)).toBe('B')
  expect(await fetchAs(ana, lair)).toBe(refused)
  await editMaps(dm.window, (list) => {
    // Turns every map over: the lair appears, while coast and shore both vanish. Were one of them
    // still visible, A would rightly stay available.
    for (const each of list) each.visible = !each.visible
  })
  expect(await fetchAs(ana, lair)).toBe('B')
  expect(await fetchAs(ana, coast)).toBe('A')
  // Moves only the clock, by two minutes and a second, while timers run on. By then the player's
  // grace for a map just hidden is over.
  vi.setSystemTime(Date.now() + 121_000)
  expect(await fetchAs(ana, coast)).toBe(refused)
  vi.useRealTimers()
})

test('where the DM’s other device can’t have a picture, the room is read with all of them in it, or nothing changes here', async () => {
  const { dm, code } = await openTable()
  vi.stubGlobal('window', Object.assign(new EventTarget(), { location: { assign: () => {} } }))
  const tablet = await openWindow(running.server.app, dm.window.account)
  await takeUpRoom(tablet, code)
  const change = (letter: string) =>
    editMaps(dm.window, ([first]) => Object.assign(first ?? {}, { image: picture(letter) }))
  // Picture requests fail while reading the room still works, so C can only arrive inside the room
  // itself.
  tablet.line = (operation) => (operation.startsWith('/api/') ? 'cut' : 'up')
  await change('C')
  await poll(tablet)
  expect(brief(await mapsOf(tablet))[0]?.image).toBe('C')

  // Keeps the tablet from hearing of D before the stored picture has been swapped.
  tablet.line = 'cut'
  await change('D')
  const wrong = running.db.updateTable('roomImage').where('code', '=', code)
  await wrong
    .set({ text: picture('X') })
    .where('text', '=', picture('D'))
    .execute()
  const before = await tablet.run(({ readCampaign }) => readCampaign())
  // Pictures can be asked for again, but the stored one is X where the map means D, and reading
  // the whole room is cut. With neither way open, the poll must fail and leave the very same table
  // object.
  tablet.line = (operation) => (operation === 'readCloudRoom' ? 'cut' : 'up')
  await expect(poll(tablet)).rejects.toThrow('The server can’t be reached.')
  expect(await tablet.run(({ readCampaign }) => readCampaign())).toBe(before)
  await wrong
    .set({ text: picture('D') })
    .where('text', '=', picture('X'))
    .execute()
  // Reading the whole room is still cut, so D comes as a picture of its own now that its text is
  // right.
  await poll(tablet)
  expect(brief(await mapsOf(tablet))[0]?.image).toBe('D')
})

test('the pictures of ended sessions go online once, and come back with each', async () => {
  // One that no packing makes smaller.
  const image = `data:image/webp;base64,${randomBytes(150_000).toString('base64')}`
  const before = withMaps([map('ruin', { image })])
  const reports = ['one', 'two', 'three'].map((id, at) => ({ id, name: id, at, snapshot: JSON.stringify(before) }))
  const { app } = running.server
  const sent: number[] = []
  // Stands between the window and the server to measure each session sent, then passes the request
  // on unchanged.
  const counted: Pick<typeof app, 'request'> = {
    request(...given) {
      const [address, init] = given as [string, RequestInit]
      if (address.includes(Buffer.from('sendCloudSession').toString('hex'))) sent.push((init.body as string).length)
      return app.request(...given)
    },
  }
  const account = await signUp(running.server)
  const dm = await openWindow(counted, account)
  await shareCampaign(dm, campaign({ journal: { reports } }))
  // Ended sessions go up after sharing has returned, so the lengths are complete only once none is
  // on its way.
  await expect.poll(() => dm.run(({ getHistoryState }) => getHistoryState()).arriving).toBeNull()
  // The 150,000 random bytes can't be packed below 100,000, so only the first of three sessions
  // with the same picture carried it.
  expect(sent.map((length) => length > 100_000)).toEqual([true, false, false])
  const seat = dm.run(({ roomCredentials }) => roomCredentials())
  const { journal } = await readWhole(running.server, seat)
  expect(journal.reports?.map(({ snapshot }) => snapshot.includes(image))).toEqual([true, true, true])
})
