/*
 * Moves one DM account between a laptop and a tablet in the middle of a turn and checks that each
 * screen shows what was done on the other. The laptop hosts the room and buys once; the tablet
 * signs in, takes up the unfinished turn, buys again and ends it. After that come a shared roll of
 * dice, and signing out and back in, which leaves the tablet on a separate copy until it opens the
 * room again.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { skipOpening } from './dm-account.ts'
import { findBarriers } from './find-barriers.ts'
import { hostCampaign } from './host-campaign.ts'
import { stage } from './stage.ts'
import { goTo, goToShop, onPhone, ropeIn, travel } from './travel.ts'

/** What happened elsewhere shows within seconds, on a busy machine too. */
const email = 'two-devices@example.org'

async function signIn(page: Page): Promise<void> {
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password').fill('correct horse battery')
  // Looked up within the form, because the page can have another button of that name outside it.
  await page.locator('form').getByRole('button', { name: 'Sign in' }).click()
  await page.getByRole('link', { name: 'Continue on this device' }).click()
}

test('a DM begins a turn at the table, ends it on the sofa, and both screens roll the dice', async () => {
  const laptop = await hostCampaign(stage().site, email)
  await laptop.getByRole('button', { name: 'Turn-based' }).click()
  await laptop.getByRole('alertdialog').getByRole('button', { name: 'Change mode' }).click()
  await laptop.getByText('Your turn.', { exact: true }).waitFor()
  await laptop.getByRole('link', { name: 'Desk' }).click()
  await goToShop(laptop)
  await ropeIn(laptop).getByRole('button', { name: 'Buy' }).click()
  await laptop.getByText('Turn saved to room.').waitFor()

  // One that the account never used.
  const { page: tablet } = await travel('/account', { before: skipOpening, ...onPhone })
  await tablet.getByRole('button', { name: 'Sign in' }).click()
  await signIn(tablet)
  await tablet.getByRole('heading', { name: 'Choose your campaign' }).waitFor()
  await expect.poll(() => findBarriers(tablet)).toEqual([])
  await tablet.getByRole('button', { name: /^Resume/ }).tap()
  // The one action is the rope bought on the laptop; the tablet's own purchase makes it two.
  await tablet.getByRole('button', { name: 'Your turn · 1 unfinished turn action' }).waitFor()
  await goToShop(tablet)
  await ropeIn(tablet).getByText('5 left').waitFor()
  await ropeIn(tablet).getByRole('button', { name: 'Buy' }).tap()
  await tablet.getByRole('button', { name: 'Your turn · 2 unfinished turn actions' }).waitFor()
  // The laptop follows, from the half of a turn to the end of it.
  await ropeIn(laptop).getByText('4 left').waitFor()
  await tablet.getByRole('link', { name: 'Messages' }).tap()
  await tablet.getByRole('tab', { name: 'Room' }).tap()
  await tablet.getByRole('button', { name: 'Submit changes & end turn' }).tap()
  // The laptop's notice goes away although the turn was ended on the tablet.
  await laptop.getByText('Turn saved to room.').waitFor({ state: 'detached' })
  await expect.poll(() => ropeIn(laptop).getByText('4 left').isVisible()).toBe(true)

  await goTo(tablet, '/characters#dice')
  await tablet.getByRole('button', { name: /^Initiative/ }).tap()
  const dice = (page: Page) => page.getByRole('status').filter({ hasText: /Initiative: \d+ \(\d+/ })
  await dice(tablet).waitFor({ state: 'attached' })
  await dice(laptop).waitFor({ state: 'attached' })
  // Equal text, total and detail alike, means that both screens show one roll and not one each.
  await expect.poll(() => dice(laptop).textContent()).toBe(await dice(tablet).textContent())

  // Whoever signs out takes a copy home, which looks like the room's campaign.
  await goTo(tablet, '/account')
  await tablet.getByRole('button', { name: 'Sign out' }).tap()
  await signIn(tablet)
  // Signing in again opens the copy on the device, so the room has to be opened by hand.
  await tablet.getByText('what you change here doesn’t reach your room').waitFor()
  await tablet.getByRole('button', { name: 'Open the room' }).tap()
  await tablet.getByRole('link', { name: /Room online/ }).waitFor()
})
