/*
 * Checks the records that play leaves behind: a session is played, ended, read again from the
 * archive and exported, and a very long activity list is left for another tab. In the first test
 * the order matters, for the purchase must fall between the start and the end of the session to
 * belong to its report.
 */
import { text } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { campaign, purse } from '#model/testing/campaign.ts'
import { goToShop, ropeIn, travel } from './travel.ts'

test('an ended evening is read beside the page, and its purchase, taken back there, stands in the downloaded money history', async () => {
  const { page } = await travel('/', { asDm: true })
  const press = (name: string) => page.getByRole('button', { name }).click()
  const chip = page.getByRole('button', { name: /Session controls/ })
  await chip.click()
  await page.getByLabel('Name of the next session').fill('The toll road')
  await press('Start session')
  await page.getByLabel('Downtime days').fill('0')
  await press('Use 0 days & start session')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await goToShop(page)
  await ropeIn(page).getByRole('button', { name: 'Buy' }).click()
  await page.getByText('Purchase recorded.').waitFor()
  await chip.click()
  await press('End recorded session')
  await page.getByLabel('Recap text').filter({ hasText: 'bought 1 time for 2 sp.' }).waitFor()

  // The listener is set before the page loads, or a worker that starts early would be missed. Its
  // address is checked further down, once the report has been read.
  const reader = page.waitForEvent('worker')
  await page.goto('/features/reports')
  await page.getByRole('tab', { name: 'Archived session reports' }).click()
  await page.getByLabel('Report availability').selectOption('Readable')
  await press('Read session report')
  await page
    .getByRole('region', { name: 'Session report reader' })
    .getByText(/^Bought 1/)
    .waitFor()
  expect((await reader).url()).toContain('archive-worker')
  await press('Undo: Bought 1')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Undo' }).click()
  await page.getByText('That line was voided.').waitFor()
  await press('Return to previous view')

  await page.getByRole('tab', { name: 'Full activity' }).click()
  // Set before the press for the same reason: the download may begin at once.
  const download = page.waitForEvent('download')
  await press('Download CSV')
  const file = await text(await (await download).createReadStream())
  // The voided purchase still has its row, at -20 copper for the 2 sp paid. `[^\n]*` keeps the
  // match within one row.
  expect(file).toMatch(/,The toll road,ledger,[^\n]*,Hearth & Nail,"Bought 1 [^\n]*",purchase,-20,/)
})

test('a long list in a hidden tab draws nothing more', async () => {
  const ledger = Array.from({ length: 2000 }, (_, at) => ({
    id: `line-${at}`,
    purseId: 'ana',
    shopId: null,
    summary: `Bought ${at} torches`,
    copper: 1,
    at,
  }))
  const played = campaign({ purses: [purse({ id: 'ana' })], ledger })
  const { page } = await travel('/features/reports', { asDm: true, campaign: played })
  const rows = page.locator('.activity li')
  await rows.first().waitFor()
  await page.getByRole('tab', { name: 'Archived session reports' }).click()
  await page.getByText('No archived session reports yet.').waitFor()
  // Gives a list that went on drawing the time to pass 100 rows; without the wait the count could
  // be low just because it was taken early.
  await page.waitForTimeout(500)
  await expect.poll(() => rows.count()).toBeLessThan(100)
})
