/*
 * Walks the map pages in a real browser: the DM turns a noise picture, a recorded film and a JSON
 * scene into three maps, links them, and then hands the device to a player. The files are made
 * here, so their bytes are known and can be compared by hash with what IndexedDB holds afterwards.
 * The import helper returns an open editor that the caller still has to save. Order matters: the
 * entrance needs the cellar to exist, and the player's part counts on Oldwater being the one map
 * that was shared.
 */
import { createHash, randomBytes } from 'node:crypto'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { crc32, deflateSync } from 'node:zlib'
import type { Locator, Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { findBarriers } from './find-barriers.ts'
import { handToPlayer } from './hand-device.ts'
import { goTo, phone, tabTo, travel, wide } from './travel.ts'

/** A picture of noise, which no packing makes smaller. */
function noise(width: number, height: number): Buffer {
  // A PNG chunk is length, name, data and checksum. The length counts the data alone, while the
  // checksum covers the name too, so the empty IEND chunk has length 0 and still a checksum of its
  // four letters.
  const chunk = (name: string, data: Buffer) => {
    const content = Buffer.concat([Buffer.from(name), data])
    const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)]
    length.writeUInt32BE(data.length)
    check.writeUInt32BE(crc32(content))
    return Buffer.concat([length, content, check])
  }
  // Thirteen bytes: width and height are written over the first eight, and 8 and 2 mean eight bits
  // for each of red, green and blue. That fixes the three bytes per pixel in the rows below.
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 2, 0, 0, 0])
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  // Each row begins with a filter byte, 0 for none, then random colours. A picture of 2300 by 2200
  // thus takes (1 + 6900) × 2200 = 15,182,200 bytes, and level 0 stores them without packing.
  const rows = Array.from({ length: height }, () => Buffer.concat([Buffer.alloc(1), randomBytes(width * 3)]))
  return Buffer.concat([
    Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(Buffer.concat(rows), { level: 0 })),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

const at = (x: number, y: number) => ({ x, y })

/** A cellar of ten by five squares, as other programs export it. */
const cellar = {
  format: 0.3,
  resolution: { map_origin: at(0, 0), map_size: at(10, 5), pixels_per_grid: 20 },
  line_of_sight: [[at(1, 1), at(9, 1), at(9, 4)]],
  portals: [{ bounds: [at(9, 4), at(8, 4)], closed: true }],
  lights: [{ position: at(5, 2), range: 4, color: 'ffeecc', intensity: 1 }],
  image: noise(200, 100).toString('base64'),
}

/** A green land with a town in white letters beside its dot. */
async function film(page: Page): Promise<Buffer> {
  const bytes = await page.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 420, height: 140 })
    const drawing = canvas.getContext('2d')
    if (!drawing) throw new Error('This browser draws nothing.')
    const recorder = new MediaRecorder(canvas.captureStream(), { mimeType: 'video/webm' })
    // Recording starts without a time slice, so the data comes in one piece after stop(). The
    // handler is set before the start, and the promise is awaited at the end.
    const recorded = new Promise<Blob>((done) => (recorder.ondataavailable = ({ data }) => done(data)))
    recorder.start()
    for (let frame = 0; frame < 20; frame += 1) {
      drawing.fillStyle = '#5d8a4a'
      drawing.fillRect(0, 0, 420, 140)
      drawing.fillStyle = 'white'
      drawing.font = '36px serif'
      drawing.fillText('o  Oakhurst', 90, 80)
      // A small square moves one pixel a frame, so that the pictures differ; it ends at 19, 19,
      // well clear of the letters that begin at 90. Twenty frames of 50 ms make about a second.
      drawing.fillRect(frame, frame, 9, 9)
      await new Promise((done) => setTimeout(done, 50))
    }
    recorder.stop()
    // The result of evaluate travels as plain data, which a Blob is not, so the bytes leave the
    // page as an array of numbers and become a Buffer outside.
    return Array.from(new Uint8Array(await (await recorded).arrayBuffer()))
  })
  return Buffer.from(bytes)
}

/** The hashes of the files that the device keeps for its maps, made from their very bytes. */
function keptFiles(page: Page): Promise<string[]> {
  return page.evaluate(async () => {
    const database = await new Promise<IDBDatabase>((done) => {
      const opening = indexedDB.open('velto')
      opening.onsuccess = () => done(opening.result)
    })
    const meta = database.transaction('meta').objectStore('meta')
    const records = await new Promise<{ id: string; part?: { index: number; base64: string } }[]>((done) => {
      const reading = meta.getAll()
      reading.onsuccess = () => done(reading.result as [])
    })
    database.close()
    // A file can be kept as several records, and the second piece of an id split at its colons
    // tells which file it belongs to: 'a:b:0' and 'a:b:1' would both go to 'b'. Records without a
    // part are left out.
    const files = Map.groupBy(
      records.filter(({ part }) => part),
      ({ id }) => id.split(':')[1],
    )
    return Promise.all(
      Array.from(files.values(), async (parts) => {
        // The hash depends on the order of the bytes, so the pieces are sorted by their number
        // first. Promise.all keeps that order, whichever piece is decoded first.
        const pieces = parts
          .toSorted((a, b) => (a.part?.index ?? 0) - (b.part?.index ?? 0))
          .map(async ({ part }) => (await fetch(`data:;base64,${part?.base64}`)).blob())
        // oxlint-disable-next-line eslint/no-restricted-properties -- to browsers, this machine's own pages are secure
        const hash = await crypto.subtle.digest('SHA-256', await new Blob(await Promise.all(pieces)).arrayBuffer())
        return Array.from(new Uint8Array(hash), (byte) => byte.toString(16).padStart(2, '0')).join('')
      }),
    )
  })
}

const sha256 = (bytes: Buffer) => createHash('sha256').update(bytes).digest('hex')

/** Opens the settings beside the map, or those of a campaign without maps. */
async function openSettings(page: Page) {
  // The button's name varies, so both are accepted. Playwright refuses to click when several
  // buttons match, so the last one is taken.
  await page
    .getByRole('button', { name: /^(Map settings|Open map library)$/ })
    .last()
    .click()
}

/**
 * Leaves the editor open and unsaved, for the caller to set a grid or save at once. The file may
 * be a path or bytes in memory; waiting for the ready message keeps the caller from saving too
 * early.
 */
async function bring(page: Page, name: string, file: Parameters<Locator['setInputFiles']>[0]) {
  await openSettings(page)
  await page.getByRole('button', { name: 'Import map' }).click()
  const editor = page.getByRole('dialog', { name: 'Map editor' })
  await editor.getByLabel('Map artwork or video').setInputFiles(file)
  await editor.getByLabel('Map name').fill(name)
  await editor.getByText('Map image ready.').waitFor()
  return editor
}

/**
 * Waits for the map's own heading, so that the next step doesn't act on the map that was open
 * before.
 */
async function openMap(page: Page, name: string) {
  await openSettings(page)
  await page.getByRole('button', { name: /^Map library/ }).click()
  await page.getByRole('region', { name: 'Map library' }).getByRole('button', { name }).click()
  await page.getByRole('heading', { level: 1, name }).waitFor()
}

async function choose(page: Page, label: string, option: string) {
  await page.getByRole('combobox', { name: label }).click()
  await page.getByRole('listbox', { name: label }).getByRole('option', { name: option }).click()
}

test('a picture, a film and a Universal VTT file become maps that lead to each other, and players open what is shared', async () => {
  const { page } = await travel('/maps', { asDm: true })
  const picture = noise(2300, 2200)
  expect(picture.length).toBeGreaterThan(15_000_000)
  // The browser reads so large a file by itself.
  const folder = await mkdtemp(join(tmpdir(), 'coinreckoner-map-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  await writeFile(join(folder, 'town.png'), picture)
  const town = await bring(page, 'Oldwater', join(folder, 'town.png'))
  await town.getByRole('button', { name: 'Combat grid settings' }).click()
  await town.getByLabel('Enable tile grid').check()
  await town.getByLabel('Grid columns').fill('30')
  await expect.poll(() => findBarriers(page)).toEqual([])
  await town.getByRole('button', { name: 'Save map' }).click()
  await page.getByRole('heading', { level: 1, name: 'Oldwater' }).waitFor()
  await page.getByRole('button', { name: 'Share it' }).click()

  const video = await film(page)
  const river = await bring(page, 'River', { name: 'river.webm', mimeType: 'video/webm', buffer: video })
  await river.getByRole('button', { name: 'Save map' }).click()
  await page.getByRole('heading', { level: 1, name: 'River' }).waitFor()

  // The campaign's first place is made where the map shows it.
  await page.getByRole('button', { name: 'Location link' }).click()
  await page.getByRole('application').click()
  await page.getByLabel('Location type').selectOption('town')
  await page.getByRole('textbox', { name: /^Region/ }).fill('The vale')
  await page.getByLabel('Location name').fill('Oakhurst')
  await page.getByRole('button', { name: 'Save location' }).click()
  await page.getByTitle('Location: Oakhurst').waitFor()
  await openSettings(page)
  await page.getByRole('button', { name: 'Edit map & anchors' }).click()
  // The anchor made by the click is taken away, so the position found below has to come from
  // reading the label.
  await page.getByRole('button', { name: 'Remove anchor' }).click()
  await page.getByRole('button', { name: 'Read location labels' }).click()
  await page.getByText('1 unique location label matched.').waitFor()
  // At its name, which is as wide as this machine's letters, and not at the “o” that marks it at 24%.
  await page.getByText(/^Oakhurst · [45]\d%, 4\d%$/).waitFor()
  await page.getByRole('button', { name: 'Save map' }).click()
  await page.getByRole('button', { name: 'Close settings' }).click()

  // What can't be read is refused in words, and the editor goes on.
  const asFile = (scene: object) => ({
    name: 'cellar.dd2vtt',
    mimeType: '',
    buffer: Buffer.from(JSON.stringify(scene)),
  })
  await openSettings(page)
  await page.getByRole('button', { name: 'Import map' }).click()
  const drawing = { ...cellar, image: Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"/>').toString('base64') }
  await page.getByLabel('Map artwork or video').setInputFiles(asFile(drawing))
  await page.getByText('URLs and SVG are not imported.').waitFor()
  // Ten squares of 40 pixels would need a picture 400 wide, and this one is 200. With the right 20
  // pixels, 10 × 20 and 5 × 20 match its 200 by 100.
  const small = { ...cellar, resolution: { ...cellar.resolution, pixels_per_grid: 40 } }
  await page.getByLabel('Map artwork or video').setInputFiles(asFile(small))
  await page.getByText('Embedded image dimensions do not match the exported grid.').waitFor()
  await page.getByLabel('Map artwork or video').setInputFiles(asFile(cellar))
  // The line of sight has three points and so two walls, and the portal makes the third.
  await page.getByText('3 walls / doors · 1 light · 10 × 5 cells').waitFor()
  // The file's name, cellar.dd2vtt, has given the map its name. It is emptied to see the refusal,
  // which leaves the editor open for a second try.
  await expect.poll(() => page.getByLabel('Map name').inputValue()).toBe('Cellar')
  await page.getByLabel('Map name').fill('')
  await page.getByRole('button', { name: 'Save map' }).click()
  await page.getByText('Enter a map name before saving.').waitFor()
  await page.getByLabel('Map name').fill('Toll cellar')
  await page.getByRole('button', { name: 'Save map' }).click()
  await page.getByRole('heading', { level: 1, name: 'Toll cellar' }).waitFor()

  await openMap(page, 'Oldwater')
  await openSettings(page)
  await page.getByRole('button', { name: /^Connected maps/ }).click()
  await choose(page, 'Record to place', 'Hearth & Nail')
  await page.getByRole('button', { name: 'Choose record position' }).click()
  // Without a mouse.
  await page.keyboard.press('Enter')
  await page.getByText('Position: 50%, 50%').first().waitFor()
  await page.getByRole('button', { name: 'Place record on map' }).click()
  await page.getByText('Hearth & Nail · party').waitFor()
  await page.getByLabel('Entrance name').fill('Cellar stairs')
  await choose(page, 'Entrance destination', 'Toll cellar')
  await page.getByRole('button', { name: 'Choose entrance position' }).click()
  await page.getByRole('application').click({ position: { x: 600, y: 200 } })
  await page.getByRole('button', { name: 'Add map entrance' }).click()
  await page.getByText('Cellar stairs → Toll cellar').waitFor()
  await expect.poll(() => findBarriers(page)).toEqual([])

  // After a reload nothing is left in the page's memory, so the entrance has to come from what was
  // stored.
  await page.reload()
  const stairs = page.getByTitle('Map: Cellar stairs')
  await stairs.waitFor()
  await page.getByText('Loading detailed map…').waitFor({ state: 'detached' })
  await tabTo(stairs)
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { level: 1, name: 'Toll cellar' }).waitFor()
  await page.getByRole('button', { name: /map navigation menu/ }).click()
  await page.getByRole('button', { name: 'Back to map' }).click()
  await page.getByTitle('Shop: Hearth & Nail').press('Enter')
  await page.locator('[role=dialog]:focus', { hasText: 'Hearth & Nail' }).waitFor()
  await page.getByRole('link', { name: 'Open Hearth & Nail' }).click()
  await page.getByRole('region', { name: 'Library entry' }).getByRole('link', { name: 'Open shop' }).click()
  await page.getByRole('heading', { name: 'Shop inventory' }).waitFor()
  // One step back leads from the shop to its library entry, the second to the map it was opened
  // from.
  await page.goBack()
  await page.getByRole('region', { name: 'Library entry' }).waitFor()
  await page.goBack()
  await page.getByTitle('Shop: Hearth & Nail').waitFor()
  await page.setViewportSize(phone)
  await expect.poll(() => page.evaluate(() => document.documentElement.scrollWidth)).toBe(phone.width)
  await page.setViewportSize(wide)
  await openMap(page, 'River')
  await page.getByRole('button', { name: 'Play map animation' }).click()
  await page.locator('video').waitFor()
  // Both uploads must be on the device byte for byte. Other files may be there as well, so the
  // list need not be equal.
  await expect.poll(() => keptFiles(page)).toEqual(expect.arrayContaining([sha256(picture), sha256(video)]))
  for (const size of [phone, wide]) {
    await page.setViewportSize(size)
    await expect.poll(() => findBarriers(page)).toEqual([])
  }

  await goTo(page, '/party')
  await handToPlayer(page)
  await goTo(page, '/maps')
  await page.getByRole('heading', { level: 1, name: 'Oldwater' }).waitFor()
  await openSettings(page)
  await page.getByText('Map library · 1').waitFor()
  await expect.poll(() => page.getByRole('button', { name: 'Import map' }).count()).toBe(0)
  // The whole markup is searched, attributes included, so a name that is in the page but not
  // visible counts too.
  await expect.poll(() => page.content()).not.toMatch(/Toll cellar|Cellar stairs|River/)
})
