/*
 * Drives one page through six scenes in turn, and returns what each camera gathered. All cameras
 * share that page, so a scene has to be finished before the next one navigates away. Only hold,
 * glide and tap add frames; plain waits and direct actions on the page stay out of the film.
 */
import type { Page } from 'playwright-core'
import { Camera, type Scene } from './film.ts'
import { steadyDice } from './shots.ts'

/** What the film tells, about six seconds each. */
export async function filmScenes(page: Page): Promise<Scene[]> {
  // A locator is looked up anew at each use, so this one serves whichever dialog is open.
  const dialog = page.getByRole('dialog')
  const button = (name: string | RegExp) => page.getByRole('button', { name }).first()
  const film = async (caption: string, path: string) => {
    await page.goto(path)
    await page.getByRole('main').waitFor()
    await page.waitForTimeout(1200)
    return new Camera(page, caption)
  }

  const website = await film('Your party’s ledger', '/welcome')
  // At 25 frames a second this scene has 60 + 35 + 45 = 140 frames, or 5.6 seconds.
  await website.hold(2.4)
  await website.glide(120, 1.4)
  await website.hold(1.8)

  const split = await film('Split the loot', '/party?section=funds')
  await split.hold(1)
  await split.tap(button('Split coins from Party fund'))
  await dialog.getByLabel('Amount to split').fill('200 gp')
  await page.waitForTimeout(400)
  await split.hold(0.8)
  // The longest look in this scene: the website shows it until the film begins.
  const shares = dialog.getByRole('region', { name: 'Split preview' })
  await shares.evaluate((element) => element.scrollIntoView({ block: 'start' }))
  await split.hold(2.2)
  await split.tap(dialog.getByRole('button', { name: 'Review split' }))
  await split.hold(1)
  await split.tap(dialog.getByRole('button', { name: 'Split coins' }))
  await split.hold(1.6)

  const sheet = await film('Play your character', '/characters?id=party:hrogvir')
  // This has to follow the navigation, which would discard the patch, and precede the attack.
  await steadyDice(page)
  await sheet.hold(1)
  await sheet.glide(340, 1.2)
  await sheet.tap(button(/attack/i))
  await sheet.hold(1.5)
  await sheet.tap(page.getByRole('tab', { name: 'Spells' }))
  await sheet.hold(1.5)

  const shop = await film('Shop and trade', '/shop/hearth')
  await shop.hold(0.6)
  await shop.glide(420, 1.2)
  await shop.tap(button(/^Buy/))
  await shop.hold(1)
  const trade = await film('Shop and trade', '/features/economy')
  await page.getByRole('button', { name: /^View Salt/ }).tap()
  await page.waitForTimeout(600)
  await trade.hold(0.5)
  await trade.glide(300, 1.2)
  await trade.hold(2)

  const map = await film('Fight on the map', '/maps?map=tollgate')
  await map.hold(1.8)
  await map.tap(button(/^Zoom in/))
  // With 75 frames, this is the picture cut picks for these scenes when it gets no type.
  await map.hold(3)
  return [website, split, sheet, shop, trade, map].map(({ scene }) => scene)
}
