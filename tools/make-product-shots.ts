import { mkdir, writeFile } from 'node:fs/promises'
import type { Locator, Page } from 'playwright-core'
import { productShotSize } from '#site/product-shots.ts'
import { readLink, sitDown, startRoom } from '../journeys/host-campaign.ts'
import { buildWhatIsStale } from '../scripts/lib/build.mjs'
import { cut, filmedPhone } from './product-shots/film.ts'
import { filmScenes } from './product-shots/scenes.ts'
import { dmShots, homeShot, roomShot, type Shot } from './product-shots/shots.ts'
import { type Clip, desk, openStudio, phone, photograph } from './product-shots/studio.ts'

/*
 * Takes the website's pictures of the application, from a campaign that it plays through commands:
 * `node tools/make-product-shots.ts` takes all of them and the film; names after it (`maps film`) only those.
 */

const folder = new URL('../public/product/', import.meta.url)
const wanted = process.argv.slice(2)
const isWanted = ({ name }: { name: Shot['name'] | 'film' }) => wanted.length === 0 || wanted.includes(name)

/** Brings it just below the header, which stays at the window's upper edge. */
async function bringUp(place: Locator, below: number): Promise<number> {
  await place.waitFor()
  await place.evaluate((element, space) => {
    const header = document.querySelector('header')?.getBoundingClientRect().bottom ?? 0
    window.scrollBy(0, element.getBoundingClientRect().top - header - space)
  }, below)
  // Fonts and pictures that come with it.
  await place.page().waitForTimeout(600)
  return place.evaluate((element) => element.getBoundingClientRect().top + window.scrollY)
}

async function take(
  page: Page,
  { name, path, before, from, fromOnPhone = from, above = 12, below = 16, part }: Shot,
  onPhone: boolean,
) {
  await page.goto(path)
  await page.getByRole('main').waitFor()
  await page.waitForTimeout(800)
  await before?.(page)
  const y = await bringUp((onPhone ? fromOnPhone : from)(page), below)
  const file = onPhone && name !== 'phone-home' ? `${name}-phone` : name
  const size = productShotSize(file)
  const main = await page.getByRole('main').evaluate((element) => {
    const { x, width } = element.getBoundingClientRect()
    return { x, width }
  })
  const top = await page.evaluate(() => window.scrollY)
  const seen = onPhone ? { x: 0, y: top, width: 390 } : { ...main, y: y - above, ...part }
  const clip = { ...seen, height: (seen.width * size.height) / size.width }
  await writeFile(new URL(`${file}.webp`, folder), await photographSmall(page, clip, size.width))
  console.log(file)
}

const mostBytes = 40_000

/** Screens with much text or a map are compressed a little more, as far as the budget of a picture asks for it. */
async function photographSmall(page: Page, clip: Clip, width: number): Promise<Buffer> {
  for (let quality = 66; ; quality -= 4) {
    const picture = Buffer.from(await photograph(page, clip, width, quality), 'base64')
    if (picture.length <= mostBytes || quality <= 40) return picture
  }
}

/** What the website plays: the same screens in half a minute. */
async function makeFilm() {
  const media = new URL('../public/media/', import.meta.url)
  const write = (ending: string, file: Buffer) => writeFile(new URL(`coinreckoner-promo${ending}`, media), file)
  const scenes = await filmScenes(await studio.openDm(filmedPhone))
  const room = await studio.openCuttingRoom()
  await mkdir(media, { recursive: true })
  await write('-poster.webp', await cut(room, scenes.slice(1, 2)))
  await write('.webm', await cut(room, scenes, 'video/webm;codecs=vp9'))
  await write('.mp4', await cut(room, scenes, 'video/mp4;codecs=avc1.42E01F'))
  console.log('film')
}

await buildWhatIsStale()
await mkdir(folder, { recursive: true })
const studio = await openStudio()
try {
  for (const device of wanted.join() === 'film' ? [] : [phone, desk]) {
    const dm = await studio.openDm(device)
    for (const shot of dmShots.filter(isWanted)) await take(dm, shot, device === phone)
    if (device === desk && [roomShot, homeShot].some(isWanted)) {
      await dm.goto('/share')
      await startRoom(dm)
      const { page: player } = await studio.travel(phone)
      await player.goto(await readLink(dm))
      await sitDown(player, 'Kaito')
      await take(dm, roomShot, false)
      await take(player, roomShot, true)
      await player.setViewportSize({ width: 390, height: 844 })
      await take(player, homeShot, true)
    }
  }
  if (isWanted({ name: 'film' })) await makeFilm()
} finally {
  await studio.close()
}
