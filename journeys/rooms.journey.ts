/*
 * Plays one campaign from two browsers that talk to different servers, which share a data folder
 * and, if a setting names one, a PostgreSQL database. The DM's page stays on the first server and
 * Jo's phone on the second, so what one does has to pass through the shared data before the other
 * can see it. The test is one long story: each stage starts from the stock, mode and seat that the
 * stage before it left, so steps can't be moved freely.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { createPostgres } from '../server/testing/create-postgres.ts'
import { findBarriers } from './find-barriers.ts'
import { hostCampaign, readLink } from './host-campaign.ts'
import { isInNetwork, startServer } from './start-server.ts'
import { goToShop, phone, ropeIn, travel } from './travel.ts'

/** Servers that could each serve everybody: they share one database, on PostgreSQL where a setting names one. */
async function startServers(...hosts: string[]): Promise<string[]> {
  const data = await mkdtemp(join(tmpdir(), 'coinreckoner-rooms-'))
  // Vitest runs these hooks in reverse order of registration: the servers stop first, then the
  // database is dropped, and the folder goes last. Registering each one as soon as its resource
  // exists also cleans up after a start that fails halfway.
  onTestFinished(() => rm(data, { recursive: true }))
  const address = process.env['TEST_DATABASE_URL']
  const database = address ? await createPostgres(address) : undefined
  if (database) onTestFinished(database.drop)
  const sites: string[] = []
  // One after the other, so that the sites come back in the order of the hosts, which the caller
  // relies on when it takes them apart.
  for (const host of hosts) {
    const { site, stop } = await startServer(data, host, database?.url)
    onTestFinished(stop)
    sites.push(site)
  }
  return sites
}

async function answer(page: Page, question: string, yes: string) {
  // Looks inside the dialog because the button that asked the question can carry the same words as
  // the one that confirms it, as in `endPlay`. A search of the whole page could match both, and
  // Playwright refuses to click then.
  await page.getByRole('alertdialog', { name: question }).getByRole('button', { name: yes }).click()
}

async function endPlay(dm: Page) {
  await dm.getByRole('button', { name: 'End play & keep room online' }).click()
  await answer(dm, 'End play and keep room online?', 'End play & keep room online')
}

async function startSession(dm: Page) {
  // Works while the room is in turn-based mode: the DM has the first turn, hands it on at once,
  // and the session counts as started when the room waits for Jo.
  await dm.getByRole('button', { name: /Session controls/ }).click()
  await dm.getByRole('button', { name: 'Start session' }).click()
  await dm.getByRole('button', { name: 'Use 0 days & start session' }).click()
  await dm.getByRole('button', { name: 'Submit changes & end turn' }).click()
  await dm.getByText('Waiting for Jo.').waitFor()
}

test('through two servers with one database, a campaign is played on several devices, at once and in turns', async () => {
  const host = isInNetwork ? '0.0.0.0' : '127.0.0.1'
  const [home = '', away = ''] = await startServers(host, host)
  // A DM at the server’s own machine invites the phones in the network.
  const ownName = isInNetwork ? home.replace(new URL(home).hostname, 'localhost') : home
  const dm = await hostCampaign(ownName, 'two-servers@example.org')
  await expect.poll(() => findBarriers(dm)).toEqual([])

  // A player who has never seen us, with a phone.
  const link = await readLink(dm)
  // The link has to name the address that others can reach, even where the DM came in through
  // localhost.
  expect(link).toContain(`${home}/share?join=`)
  // Swapping the origin is what brings Jo to the second server. With the link as it is, both pages
  // would use the first one, and nothing would be shared between servers.
  const { page: jo } = await travel(link.replace(home, away), {
    viewport: phone,
    hasTouch: true,
    isMobile: true,
    // How the server says that the room is closed.
    expectedFault: /status of 403/,
  })
  await jo.getByRole('button', { name: /^Coinreckoner\. Tap to continue/ }).tap()
  await jo.getByRole('radio', { name: 'Kaito' }).check()
  await expect.poll(() => findBarriers(jo)).toEqual([])
  await jo.getByLabel('Your name').fill('Jo')
  await jo.getByRole('button', { name: 'Join room' }).tap()
  await jo.getByText("You're playing Kaito").waitFor()
  // Without a certificate, browsers keep the clipboard and the share sheet from pages.
  await jo.getByRole('link', { name: 'Campaign', exact: true }).tap()
  await jo.getByRole('button', { name: 'Share join link' }).tap()
  await jo.getByText('Join link copied.').waitFor()

  await dm.getByText('Joined participants (2)').waitFor()
  await dm.getByRole('button', { name: 'Allow character editing' }).click()
  await dm.getByText(/^Character editing is allowed for .*Kaito/).waitFor()
  await dm.getByRole('button', { name: 'Room settings' }).click()
  // Has to be allowed before Jo pays from the party fund below. The label there includes the
  // balance, so it also fails if the fund holds another amount.
  await dm.getByRole('checkbox', { name: 'Allow party fund' }).check()
  await goToShop(jo)
  await jo.getByLabel('Paying from').selectOption({ label: 'Party · Party fund · 47 gp, 1 sp' })
  await ropeIn(jo).getByRole('button', { name: 'Buy' }).tap()
  await ropeIn(jo).getByText('5 left').waitFor()
  await dm.getByRole('link', { name: 'Desk' }).click()
  await goToShop(dm)
  await ropeIn(dm).getByText('5 left').waitFor()

  // In turns, others see what was done when the turn ends.
  await dm.getByRole('link', { name: /Live .* Open Campaign/ }).click()
  const turns = dm.getByRole('button', { name: 'Turn-based' })
  await turns.click()
  await answer(dm, 'Change session mode?', 'Change mode')
  await dm.getByRole('button', { name: 'Submit changes & end turn' }).waitFor()
  // Whoever uses the keyboard goes on from there.
  await expect.poll(() => turns.evaluate((button) => button === document.activeElement)).toBe(true)
  await dm.getByRole('button', { name: 'Submit changes & end turn' }).click()
  await dm.getByText('Waiting for Jo.').waitFor()
  await jo.getByRole('link', { name: /Your turn/ }).waitFor()
  const buy = ropeIn(jo).getByRole('button', { name: 'Buy' })
  // Measured before the tap, as the notice that appears afterwards must not push the button away.
  const place = await buy.boundingBox()
  await buy.tap()
  const notice = jo.getByRole('button', { name: 'Your turn · 1 unfinished turn action' })
  await notice.waitFor()
  // The next purchase is under the same finger.
  await expect.poll(() => buy.boundingBox()).toEqual(place)
  // The same notice is tapped twice: first the turn is saved to the room, then it is tapped again
  // once that is confirmed. Its name still has to match, as the turn stays unfinished until Jo
  // submits it.
  await notice.tap()
  await jo.getByText('Turn saved to room.').waitFor()
  await notice.tap()
  await dm.getByText('1 pending').waitFor()
  await jo.getByRole('link', { name: 'Campaign', exact: true }).tap()
  await jo.getByRole('button', { name: 'Submit changes & end turn' }).tap()
  await dm.getByText('Your turn.', { exact: true }).waitFor()
  await dm.getByRole('link', { name: 'Desk' }).click()
  await goToShop(dm)
  // Jo's purchase during the turn takes the stock from 5 to 4, and the DM looks for it after Jo's
  // turn has ended.
  await ropeIn(dm).getByText('4 left').waitFor()

  // Between sessions players look on.
  await dm.getByRole('link', { name: /Your turn .* Open Campaign/ }).click()
  await endPlay(dm)
  await jo.getByText('Session ended · Room remains online').waitFor()
  await jo.getByRole('link', { name: 'Home', exact: true }).tap()
  const pause = jo.getByText('Between sessions · players view only. The DM can prepare')
  await pause.waitFor()
  await dm.getByRole('button', { name: 'Resume play' }).click()
  await dm.getByText('Play resumed.').waitFor()
  await pause.waitFor({ state: 'detached' })
  // Play ends a second time because there are two ways out of the pause: resuming, tried above,
  // and starting a new session, tried next. Both must take the notice off Jo's screen.
  await endPlay(dm)
  await pause.waitFor()
  await startSession(dm)
  await pause.waitFor({ state: 'detached' })

  // Whoever loses the seat reads why, wherever that was.
  await dm.getByRole('button', { name: 'Close room & revoke access' }).click()
  await answer(dm, 'Close room and revoke player access?', 'Close room & revoke access')
  await jo.getByText('Campaign access ended. This room is closed.').waitFor()
  await jo.getByRole('button', { name: 'Join a room' }).waitFor()
})
