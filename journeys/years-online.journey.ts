/*
 * Starts a room for a campaign with 40 ended sessions and lets the upload break off midway. The
 * progress bar must stand still at what arrived, the page must stay usable, and the rest must
 * follow once requests get through again.
 */
import { test } from 'vitest'
import { campaign, purse } from '#model/testing/campaign.ts'
import { createDmAccount } from './dm-account.ts'
import { expectUsable } from './expect-usable.ts'
import { startRoom } from './host-campaign.ts'
import { stage } from './stage.ts'
import { onPhone, travel } from './travel.ts'

test('a DM puts many evenings online, and sees how far they are', async () => {
  const account = await createDmAccount(stage().site, 'years@example.org')
  const party = [purse({ copper: 2000 })]
  const snapshot = JSON.stringify(campaign({ purses: party }))
  const reports = Array.from({ length: 40 }, (_, at) => ({ id: `e${at}`, name: `Evening ${at}`, at: at + 1, snapshot }))
  const found = campaign({ purses: party, journal: { reports } })
  const expectedFault = /ERR_FAILED/
  const { page } = await travel('/share', { asDm: true, account, campaign: found, expectedFault, ...onPhone })
  let count = 0
  const path = `**/_serverFn/${Buffer.from('sendCloudSession').toString('hex')}*`
  // Requests 1 to 15 go on to the server, and from the 16th on each one fails until the route is
  // taken away.
  await page.route(path, (route) => (++count > 15 ? route.abort() : route.continue()))
  await startRoom(page)
  await page.getByRole('progressbar', { name: 'Ended sessions in the room: 15 of 40' }).waitFor()
  await expectUsable(page)
  await page.unroute(path)
  await page.getByRole('progressbar', { name: /Ended sessions/ }).waitFor({ state: 'detached' })
})
