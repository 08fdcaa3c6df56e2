/*
 * Shows in a running site that a campaign outlives the place where it was made. The first test
 * saves copies under an account, notes the exported records, closes that browser and compares the
 * notes with what a second one restores; a downloaded copy is then imported as a file. The second
 * deletes a shared room and brings it back from its saved state. The steps build on one another,
 * so what is noted early must be read before the page that holds it is closed or left.
 */
import { text } from 'node:stream/consumers'
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { createDmAccount, skipOpening } from './dm-account.ts'
import { startRoom } from './host-campaign.ts'
import { stage } from './stage.ts'
import { goTo, goToShop, ropeIn, travel } from './travel.ts'

async function downloaded(page: Page, button: Locator): Promise<string> {
  // The wait is set up before the click, for a download that starts at once would otherwise be
  // missed.
  const [download] = await Promise.all([page.waitForEvent('download'), button.click()])
  return text(await download.createReadStream())
}

/** All records of the open campaign, and the files of its maps. Private PDFs and what was read in them stay behind. */
async function recordsOf(page: Page): Promise<object> {
  const file = await downloaded(page, page.getByRole('button', { name: 'Download a copy' }).first())
  // Whatever isn't named here stays in the result, so a field that the export gains later takes
  // part in the comparison by itself.
  const { exportedAt, recoveryDiagnostics, books, articles, lexicon, ...records } = JSON.parse(file) as Record<
    string,
    unknown
  >
  return records
}

test('a campaign that the account keeps goes on with another browser, and as a file', async () => {
  const account = await createDmAccount(stage().site, 'keeper@example.org')
  const { page } = await travel('/maps', { account, before: skipOpening })
  await page.getByRole('button', { name: 'Open map library' }).click()
  await page.getByRole('button', { name: 'Import map' }).click()
  const map = page.getByRole('dialog', { name: 'Map editor' })
  const picture = { name: 'ferry.png', mimeType: 'image/png', buffer: await page.screenshot() }
  await map.getByLabel('Map artwork or video').setInputFiles(picture)
  await map.getByLabel('Map name').fill('The ferry')
  await map.getByText('Map image ready.').waitFor()
  await map.getByRole('button', { name: 'Save map' }).click()
  await page.getByRole('heading', { level: 1, name: 'The ferry' }).waitFor()
  await goTo(page, '/')
  await goToShop(page)
  await ropeIn(page).getByRole('button', { name: 'Buy' }).click()
  await ropeIn(page).getByText('5 left').waitFor()
  await goTo(page, '/account#account-backups')
  const save = page.getByRole('button', { name: 'Save current campaign' })
  const copies = page.getByRole('button', { name: /^Delete backup / })
  for (const count of [1, 2, 3]) {
    // Waiting for the count after each click keeps one save from overtaking the last.
    await save.click()
    await expect.poll(() => copies.count()).toBe(count)
  }
  await save.click()
  await page.getByRole('button', { name: 'Save and replace' }).click()
  // The count is 3 before and after the replacement, so it proves nothing until this message has
  // appeared.
  await page.getByText(/It replaced “/).waitFor()
  await expect.poll(() => copies.count()).toBe(3)
  const original = await recordsOf(page)
  // Without this, two exports that both lack the map's files would still be equal below.
  expect(original).toHaveProperty('mapAssets')
  await page.context().close()

  const { page: other } = await travel('/account#account-backups', { account, before: skipOpening })
  // The pattern also fits “Download a copy”, which recordsOf presses on this same page, so the
  // position decides which button is meant.
  const file = await downloaded(other, other.getByRole('button', { name: /^Download / }).last())
  await other.getByRole('button', { name: 'Restore as new' }).first().click()
  await other.getByRole('alertdialog').getByRole('button', { name: 'Restore as new' }).click()
  await other.waitForURL((url) => url.pathname !== '/account')
  await goToShop(other)
  await ropeIn(other).getByText('5 left').waitFor()
  await goTo(other, '/account#account-backups')
  // Each try exports afresh. The new name is the one difference allowed; any other changed, lost
  // or added field fails.
  await expect.poll(() => recordsOf(other)).toEqual({ ...original, campaignName: 'Party overview (restored)' })

  await goTo(other, '/settings')
  await other
    .getByLabel('Backup file')
    .setInputFiles({ name: 'kept.json', mimeType: 'application/json', buffer: Buffer.from(file) })
  await other.getByRole('button', { name: 'Import backup' }).click()
  await other.getByText('Backup imported.').waitFor()
})

test('an online campaign is deleted for everyone, and comes back as a room with the DM alone', async () => {
  const account = await createDmAccount(stage().site, 'closer@example.org')
  const { page } = await travel('/share', { account, before: skipOpening })
  await startRoom(page)
  await goTo(page, '/account')
  await page.getByRole('button', { name: 'Delete shared campaign' }).click()
  await page.getByRole('button', { name: 'Continue without downloading' }).click()
  const question = page.getByRole('alertdialog')
  const field = question.getByLabel(/^Type .* to confirm/)
  // The code to type differs from room to room, so it is read from the question itself, and kept
  // to check at the end that it is gone.
  const [, code = ''] = /Type (\S+) to confirm/.exec((await question.textContent()) ?? '') ?? []
  await field.fill(code)
  await question.getByRole('button', { name: 'Delete campaign' }).click()
  await page.getByText('Shared campaign deleted. Its saved state is in Cloud backups.').waitFor()

  await page.getByRole('button', { name: 'Restore shared records' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Restore shared records' }).click()
  await page.waitForURL((url) => url.pathname !== '/account')
  await goTo(page, '/share')
  await page.getByText('Joined participants (1)').waitFor()
  await page.getByRole('button', { name: 'Resume play' }).waitFor()
  // An absence counts only once the page is drawn, which the two waits above make certain.
  await expect.poll(() => page.getByText(code).count()).toBe(0)
})
