/*
 * Passes one tablet from the DM to Hemi, back, and on to Kaito, and checks that each finds what is
 * theirs. The server is cut off before Kaito's turn, so his purchase and note have to work from
 * what the device holds. `play` does the same things for both players, once with the server and
 * once without, and the DM's report at the end has to show both purchases.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { expectUsable } from './expect-usable.ts'
import { handToPlayer, takeBack } from './hand-device.ts'
import { openLine } from './open-line.ts'
import { stage } from './stage.ts'
import { atEachWidth, goTo, goToShop, ropeIn, travel } from './travel.ts'

const tablet = { viewport: { width: 820, height: 1180 }, hasTouch: true }

/** Addresses of the emblems on the screen that can't be had. */
const missingEmblems = (page: Page) =>
  page.evaluate(async () => {
    const glyphs = document.querySelectorAll<HTMLElement>('.fantasy-icon-glyph')
    // The style reads `url("…")`, so five characters come off the front and two off the end. The
    // set drops emblems used more than once.
    const addresses = new Set(Array.from(glyphs, ({ style }) => style.maskImage.slice(5, -2)))
    const isThere = async (address: string) =>
      (await fetch(address, { cache: 'no-store' }).then((answer) => answer.text())).startsWith('<svg')
    const found = await Promise.all(Array.from(addresses, (address) => isThere(address).catch(() => false)))
    // A page without emblems gives a message instead of an empty list; otherwise it would pass
    // before anything was drawn.
    return found.length === 0 ? ['No emblem shows.'] : [...addresses].filter((_, index) => !found[index])
  })

async function play(page: Page, name: string) {
  await goToShop(page)
  await ropeIn(page).getByRole('button', { name: 'Buy' }).click()
  await page.getByText('Purchase recorded.').first().waitFor()
  await expect.poll(() => missingEmblems(page)).toEqual([])
  await goTo(page, '/features/journal')
  await page.getByLabel('Journal entry title').fill(`${name}’s secret`)
  await page.getByLabel('Journal entry text').fill('The rope is for the toll tower.')
  await page.getByRole('button', { name: 'Save note' }).click()
  await page.getByRole('heading', { name: `${name}’s secret` }).waitFor()
  await goTo(page, '/party')
  await page.getByRole('listitem').filter({ hasText: 'Hempen rope' }).first().waitFor()
  await expect.poll(() => missingEmblems(page)).toEqual([])
}

test('a tablet serves the DM and two players in turn, each with what is theirs, and goes on without the server', async () => {
  const line = await openLine(stage().site)
  // Service workers are allowed because the page must go on without a server, and network errors
  // are expected because requests fail once the line is cut.
  const { page, openWindow } = await travel('/party?action=give', {
    asDm: true,
    baseURL: line.site,
    serviceWorkers: 'allow',
    expectedFault: /net::ERR_/,
    ...tablet,
  })
  const dialog = page.getByRole('dialog')
  for (const name of ['Hemi', 'Kaito']) {
    await page.getByLabel('Give from').selectOption('Party fund')
    await page.getByLabel('Give to', { exact: true }).selectOption(name)
    await page.getByLabel('Coins to give').fill('5 gp')
    await dialog.getByRole('button', { name: 'Give', exact: true }).click()
    // The emptied field shows that the gift went through and that the form is ready for the next
    // name.
    await expect.poll(() => page.getByLabel('Coins to give').inputValue()).toBe('')
  }
  await page.keyboard.press('Escape')

  const other = await openWindow('/account')
  await other.getByRole('heading', { name: 'My account' }).waitFor()
  await handToPlayer(page, 'Hemi')
  // The window was opened before the tablet was handed over, so it has to notice the change by
  // itself.
  await other.getByRole('heading', { name: 'This device is lent to a player' }).waitFor()
  await atEachWidth(other, expectUsable)
  await other.getByRole('button', { name: 'Switch to dungeon master' }).click()
  await other.getByRole('dialog').getByLabel('Password').waitFor()
  await other.close()
  await play(page, 'Hemi')
  await page.getByRole('button', { name: 'Player. Change role.' }).click()
  await dialog.getByLabel('Password').fill('friend')
  await dialog.getByRole('button', { name: 'Switch to dungeon master' }).click()
  await dialog.getByText('That password does not match this save.').waitFor()
  await dialog.getByRole('button', { name: 'Close' }).click()

  // Waits for an active service worker; if the line were cut earlier, the reload below might have
  // nothing to answer it.
  await page.evaluate(() => navigator.serviceWorker.ready)
  line.cut()
  await takeBack(page)
  await handToPlayer(page, 'Kaito')
  await page.reload()
  await play(page, 'Kaito')
  await goTo(page, '/features/journal')
  await page.getByRole('heading', { name: 'Kaito’s secret' }).waitFor()
  // Looks through the whole markup, so a note that is present but not displayed would be found
  // too.
  await expect.poll(() => page.content()).not.toContain('Hemi’s secret')
  await takeBack(page)
  await goTo(page, '/features/reports')
  // One purchase by each player, including the one Kaito made with the line cut.
  await expect.poll(() => page.getByRole('button', { name: /^Undo: Bought 1 Hempen rope/ }).count()).toBe(2)
})
