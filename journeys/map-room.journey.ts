/*
 * Takes one map through a live room and checks that two players' browsers receive no more of it
 * than their characters may see. The DM's page uploads a drawn picture, starts the room and opens
 * a door; later changes go straight to the server from the test process, with the seat read from
 * that page. Both player pages collect what arrives from before they open the room's link. The
 * previews and the file name are read from the DM's database before the room starts, and the final
 * step searches the collected answers for them, so it has to come after all the changes.
 */
import { createHash, randomUUID } from 'node:crypto'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { callServer } from '#contract/call-server.ts'
import { tabletopProtocol } from '#contract/rooms/room-answers.ts'
import { mapTabletopSettings, type TabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { createDmAccount, skipOpening } from './dm-account.ts'
import { readLink, readSeat, sitDown, startRoom } from './host-campaign.ts'
import { stage } from './stage.ts'
import { blank, goTo, travel } from './travel.ts'
import { seenPlaces, twoRooms } from './two-rooms.ts'

/** The first room is green and the other one red, in shades that no other picture has. */
const drawPicture = (page: Page) =>
  page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 900, height: 600 })
    const brush = canvas.getContext('2d')
    for (let index = 0; brush && index < 2000; index += 1) {
      // Even turns paint the left half and odd turns the right. A patch is 100 wide and starts at
      // most 350 into its half, so for room 1 it lies between 450 and 900 and never crosses the
      // middle.
      const room = index % 2
      brush.fillStyle = `hsl(${room ? 0 : 120} 80% ${40 + Math.random() * 20}%)`
      brush.fillRect(room * 450 + Math.random() * 350, Math.random() * 600 - 50, 100, 100)
    }
    // Drops the data address up to its last comma, since the callers decode and compare plain
    // base64.
    return canvas.toDataURL('image/jpeg').replace(/^.*,/, '')
  })

/** The colours that a player sees in the first room and behind the door. */
const seenColors = (page: Page) =>
  page.evaluate(() => {
    const picture = document.querySelector<HTMLImageElement>('.map-art img[src^="blob:"]')
    const brush = new OffscreenCanvas(90, 60).getContext('2d')
    if (picture) brush?.drawImage(picture, 0, 0, 90, 60)
    // On the picture reduced to 90 by 60 the rooms meet at 45, so 30 and 60 fall on either side of
    // the door's wall. Without a picture both samples stay 0, neither colour wins, and the answer
    // is 'none'.
    return [30, 60].map((x) => {
      const [red = 0, green = 0] = brush?.getImageData(x, 33, 1, 1).data ?? []
      return red > green ? 'red' : green > red ? 'green' : 'none'
    })
  })

/** All small pictures that the DM's device keeps as text, and what it calls the file of this one. */
const keptPictures = (page: Page, original: string) =>
  page.evaluate(async (file) => {
    const database = await new Promise<IDBDatabase>((done) => {
      const opening = indexedDB.open('velto')
      opening.onsuccess = () => done(opening.result)
    })
    const records = await new Promise<{ id: string; text?: string; part?: { base64: string } }[]>((done) => {
      const reading = database.transaction('meta').objectStore('meta').getAll()
      reading.onsuccess = () => done(reading.result as [])
    })
    // An open connection would hold up a later upgrade or deletion of the database by the page
    // itself.
    database.close()
    // A file is recognised by content: the first 2000 characters of its stored part must begin the
    // original's text. Its name is then the second piece of the record's id, so 'a:b:c' would give
    // 'b'.
    return {
      previews: records.flatMap(({ id, text }) => (id.startsWith('picture:') && text ? text : [])),
      files: records.flatMap(({ id, part }) =>
        part && file.startsWith(part.base64.slice(0, 2000)) ? (id.split(':')[1] ?? []) : [],
      ),
    }
  }, original)

/** Sits down with a character and opens the map. Everything that the server sends is kept. */
async function join(link: string, character: string) {
  // Starts on a blank page so that the listener is in place before the link sends its first
  // answer.
  const { page } = await travel(blank, { before: skipOpening })
  const received: Promise<string>[] = []
  page.on('response', (answer) => {
    received.push(Promise.resolve(answer.url()))
    // Bodies are read for server calls alone, while addresses are kept for all answers. A body
    // that can't be read becomes an empty text, because one rejected promise would make the final
    // Promise.all fail.
    if (/\/(api|_serverFn)\//.test(answer.url())) received.push(answer.text().catch(() => ''))
  })
  await page.goto(link)
  await sitDown(page, character)
  await page.getByRole('link', { name: 'Maps' }).first().click()
  return { page, received }
}

/** As another device of the DM does it. */
async function changeElsewhere(dm: Page, change: (tabletop: TabletopSettings) => object) {
  // Node's fetch needs a full address, so the path that callServer gives is put behind the site's.
  const send: typeof fetch = (path, init) => fetch(`${stage().site}${path as string}`, init)
  const { code, token } = await readSeat(dm)
  const { table } = await callServer('readCloudRoom', { code, token, tabletopProtocol, unsectioned: true }, send)
  const [map = {}] = readWorld(table.journal?.world).maps
  // The fields from the change come last, and they are built from the settings that the server
  // holds at this moment, not from what the test remembers. Fresh ids keep two calls from looking
  // like one.
  const command = { id: randomUUID(), mapId: 'rooms', ...change(mapTabletopSettings(map)) }
  const seat = { code, token, tabletopProtocol }
  await callServer('submitCloudBatch', { ...seat, batchId: randomUUID(), commands: [command] }, send)
}

/**
 * Sends the settings as they were along with the new ones, and copies the door instead of altering
 * it, so that 'before' stays true to what was read.
 */
function shutDoor(before: TabletopSettings) {
  const walls = before.walls.map((wall) => (wall.kind === 'door' ? { ...wall, open: false } : wall))
  return { kind: 'map-tabletop', before, settings: { ...before, walls } }
}

test('a door opens, and each player sees of the room behind it what their character sees', async () => {
  const site = stage().site
  const account = await createDmAccount(site, 'door@example.org')
  // A picture that the door overtakes is refused, and drawn again.
  const expectedFault = /status of 409|INTERNET_DISCONNECTED/
  const { page: dm } = await travel('/maps?map=rooms', { asDm: true, account, campaign: twoRooms, expectedFault })
  await dm.getByRole('button', { name: 'Map settings' }).click()
  await dm.getByRole('button', { name: 'Edit map & anchors' }).click()
  const editor = dm.getByRole('dialog', { name: 'Map editor' })
  const original = await drawPicture(dm)
  const buffer = Buffer.from(original, 'base64')
  await editor.getByLabel('Map artwork or video').setInputFiles({ name: 'rooms.jpg', mimeType: 'image/jpeg', buffer })
  await editor.getByText('Map image ready.').waitFor()
  await editor.getByRole('button', { name: 'Save map' }).click()
  await editor.waitFor({ state: 'detached' })
  const { previews, files } = await keptPictures(dm, original)
  // Exactly one of each must be found. With none, the search at the end would have less to look
  // for and could pass for the wrong reason.
  expect([previews.length, files.length]).toEqual([1, 1])
  await goTo(dm, '/share')
  await startRoom(dm)
  const link = await readLink(dm)
  const [ada, bo] = [await join(link, 'Ada'), await join(link, 'Bo')]
  await expect.poll(() => ada.page.evaluate(seenPlaces)).toEqual([true, false, false])
  await expect.poll(() => bo.page.evaluate(seenPlaces)).toEqual([true, false, false])

  await goTo(dm, '/maps?map=rooms')
  await dm.getByRole('application').getByRole('button', { name: 'Door', exact: true }).click()
  await expect.poll(() => ada.page.evaluate(seenPlaces)).toEqual([true, true, false])
  // The same door shows the second place to Ada and the third to Bo, which proves that each gets a
  // picture of their own and not a shared one.
  await expect.poll(() => bo.page.evaluate(seenPlaces)).toEqual([true, false, true])
  await expect.poll(() => seenColors(ada.page)).toEqual(['green', 'red'])

  // Another device shuts it, while the DM is elsewhere.
  await goTo(dm, '/share')
  await changeElsewhere(dm, shutDoor)
  await expect.poll(() => ada.page.evaluate(seenPlaces)).toEqual([true, false, false])
  await expect.poll(() => bo.page.evaluate(seenPlaces)).toEqual([true, false, false])

  // Nobody draws what is left to see: what was covered goes all the same.
  await dm.context().setOffline(true)
  // This call leaves from the test process, so it still reaches the server while the DM's browser
  // is cut off and can't send a new picture.
  await changeElsewhere(dm, ({ fog }) => ({ kind: 'map-fog', before: fog, action: 'conceal-all' }))
  await expect.poll(() => ada.page.evaluate(seenPlaces)).toBeUndefined()

  // Sixty characters from further inside are enough to recognise a picture. The start would be a
  // poor choice, since files of one format can share their header.
  const pieces = [original, ...previews].map((text) => text.slice(2000, 2060))
  const texts = await Promise.all([...ada.received, ...bo.received])
  const isSent = (text: string) => texts.some((answer) => answer.includes(text))
  // Shows that the collected texts really hold the room's data; otherwise finding none of the
  // picture's traces below would mean nothing.
  expect(isSent('Two rooms')).toBe(true)
  expect([createHash('sha256').update(buffer).digest('hex'), ...files, ...pieces].filter(isSent)).toEqual([])
})
