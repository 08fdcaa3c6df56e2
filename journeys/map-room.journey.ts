import { createHash } from 'node:crypto'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { createDmAccount, skipOpening } from './dm-account.ts'
import { readLink, sitDown, startRoom } from './host-campaign.ts'
import { openCampaign } from './open-campaign.ts'
import { stage } from './stage.ts'
import { blank, goTo, travel } from './travel.ts'
import { seenPlaces, twoRooms } from './two-rooms.ts'

const drawPicture = (page: Page) =>
  page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 900, height: 600 })
    const brush = canvas.getContext('2d')
    for (let index = 0; brush && index < 2000; index += 1) {
      brush.fillStyle = `hsl(${Math.random() * 360} 50% 50%)`
      brush.fillRect(Math.random() * 900 - 50, Math.random() * 600 - 50, 100, 100)
    }
    return canvas.toDataURL('image/jpeg').replace(/^.*,/, '')
  })

/** All small pictures that the DM's device keeps as text. */
const keptPictures = (page: Page) =>
  page.evaluate(async () => {
    const database = await new Promise<IDBDatabase>((done) => {
      const opening = indexedDB.open('velto')
      opening.onsuccess = () => done(opening.result)
    })
    const records = await new Promise<{ id: string; text?: string }[]>((done) => {
      const reading = database.transaction('meta').objectStore('meta').getAll()
      reading.onsuccess = () => done(reading.result as [])
    })
    database.close()
    return records.flatMap(({ id, text }) => (id.startsWith('picture:') && text ? text : []))
  })

/** Sits down with a character and opens the map. Everything that the server sends is kept. */
async function join(link: string, character: string) {
  const { page } = await travel(blank, { before: skipOpening })
  const received: Promise<string>[] = []
  page.on('response', (answer) => {
    if (/\/(api|_serverFn)\//.test(answer.url())) received.push(answer.text().catch(() => ''))
  })
  await page.goto(link)
  await sitDown(page, character)
  await page.getByRole('link', { name: 'Maps' }).first().click()
  return { page, received }
}

test('a door opens, and each player sees of the room behind it what their character sees', async () => {
  const site = stage().site
  const account = await createDmAccount(site, 'door@example.org')
  const { page: dm } = await travel('/settings', { asDm: true, account })
  await openCampaign(dm, twoRooms)
  await goTo(dm, '/maps?map=rooms')
  await dm.getByRole('button', { name: 'Map settings' }).click()
  await dm.getByRole('button', { name: 'Edit map & anchors' }).click()
  const editor = dm.getByRole('dialog', { name: 'Map editor' })
  const original = await drawPicture(dm)
  const buffer = Buffer.from(original, 'base64')
  await editor.getByLabel('Map artwork or video').setInputFiles({ name: 'rooms.jpg', mimeType: 'image/jpeg', buffer })
  await editor.getByText('Map image ready.').waitFor()
  await editor.getByRole('button', { name: 'Save map' }).click()
  await editor.waitFor({ state: 'detached' })
  await goTo(dm, '/share')
  await startRoom(dm)
  const link = await readLink(dm)
  const [ada, bo] = [await join(link, 'Ada'), await join(link, 'Bo')]
  await expect.poll(() => ada.page.evaluate(seenPlaces)).toEqual([true, false, false])
  await expect.poll(() => bo.page.evaluate(seenPlaces)).toEqual([true, false, false])

  await goTo(dm, '/maps?map=rooms')
  await dm.getByRole('application').getByRole('button', { name: 'Door', exact: true }).click()
  await expect.poll(() => ada.page.evaluate(seenPlaces)).toEqual([true, true, false])
  await expect.poll(() => bo.page.evaluate(seenPlaces)).toEqual([true, false, true])

  const previews = await keptPictures(dm)
  expect(previews).toHaveLength(1)
  const pieces = [original, ...previews].map((text) => text.slice(2000, 2060))
  const texts = await Promise.all([...ada.received, ...bo.received])
  const isSent = (text: string) => texts.some((answer) => answer.includes(text))
  expect(isSent('Two rooms')).toBe(true)
  expect([createHash('sha256').update(buffer).digest('hex'), ...pieces].filter(isSent)).toEqual([])
}, 240_000)
