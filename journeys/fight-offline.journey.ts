/*
 * Follows one combatant's hit points from 10 down to 7 while the ground shifts under the fight: a
 * room is started, a second window joins in and closes at once, the connection goes and the page
 * reloads twice without it. Each stage takes off one point, so the number on the page tells
 * whether a hit was lost or counted twice.
 */
import { expect, test } from 'vitest'
import { createDmAccount } from './dm-account.ts'
import { expectUsable } from './expect-usable.ts'
import { startRoom } from './host-campaign.ts'
import { stage } from './stage.ts'
import { atEachWidth, goTo, onPhone, travel } from './travel.ts'

test('a fight goes on in a new room, through a lost connection and a page that loads anew, and the room gets it', async () => {
  const account = await createDmAccount(stage().site, 'fight@example.test')
  const { page, openWindow } = await travel('/encounters', {
    asDm: true,
    account,
    ...onPhone,
    serviceWorkers: 'allow',
    expectedFault: /ERR_INTERNET_DISCONNECTED|ERR_FAILED/,
  })
  const button = (name: string) => page.getByRole('button', { name, exact: true }).first()
  // `left` is what remains after the hit, so calls have to follow the fight: 9 first, and 7 only
  // after the other window has made it 8.
  const hit = async (left: string) => {
    await button('Damage').click()
    await page.getByText(new RegExp(`: ${left} of 10 hit points$`)).waitFor()
  }
  await button('Build an encounter').click()
  await button('Add combatant').click()
  await page.getByRole('button', { name: /^Next turn/ }).click()
  await hit('9')
  await goTo(page, '/share')
  await startRoom(page)
  await goTo(page, '/encounters')
  await page.getByText('Unsaved changes').waitFor()
  const window = await openWindow('/encounters')
  const card = window.getByRole('group').filter({ has: window.getByRole('button', { name: 'Damage' }) })
  await card.getByRole('button', { name: 'Damage' }).first().click()
  await page.getByText('8 / 10').first().waitFor()
  // Its hit is being saved, and this window never hears that it was.
  await window.close()

  // Offline, only an active service worker can answer the reload, so the connection mustn't go
  // before it is ready.
  await page.evaluate(() => navigator.serviceWorker.ready)
  await page.context().setOffline(true)
  await page.reload()
  await hit('7')
  const waiting = page.getByText('The campaign gets it as soon as the room can be reached.')
  await waiting.waitFor()
  await atEachWidth(page, expectUsable)
  await button('Start encounter').click()
  await page.getByText('The fight has begun.').waitFor()
  // Still offline: the 7 can only come from what the browser itself has kept.
  await page.reload()
  await page.getByText('7 / 10').first().waitFor()
  await page.context().setOffline(false)
  await page.getByText('Saved to the campaign').waitFor()
  await expect.poll(() => waiting.count()).toBe(0)
  // Once saved, the count still has to be 7, neither back at 8 nor down to 6.
  await expect.poll(() => page.getByText('7 / 10').count()).toBeGreaterThan(0)
})
