/*
 * Takes one page through a purchase, a partial sale and the reversal of that sale, as DM up to the
 * reversal and then as player. Each trade changes what the next step can choose: the lot exists
 * only once the purchase is recorded, and the receipts count two trades before the reversal and
 * three after it. Layout and accessibility are checked between the steps, while sheet and dialog
 * stand open.
 */
import { expect, test } from 'vitest'
import { fair } from '#model/testing/fair.ts'
import { expectUsable } from './expect-usable.ts'
import { handToPlayer } from './hand-device.ts'
import { atEachWidth, goTo, onPhone, travel, wide } from './travel.ts'

test('somebody buys wheat and sells some of it, and the DM takes the sale back', async () => {
  const { page } = await travel('/market#global-market', { asDm: true, ...onPhone, campaign: fair() })
  await page.getByRole('region', { name: 'Provisions quotes' }).waitFor()
  await atEachWidth(page, expectUsable)
  await page.getByRole('link', { name: /^View Wheat/ }).click()

  const sheet = page.getByRole('region', { name: 'Corn Exchange' })
  await sheet.waitFor()
  // Whoever comes by a link for the first time sees the scene as large as after a load.
  await expect.poll(() => page.locator('[data-banner]').getAttribute('data-banner')).toBe('full')
  // The label carries the purse, so this choice also fails unless Ana starts with exactly 10 gp.
  await sheet.getByLabel('Who trades').selectOption('Ana · 10 gp')
  await sheet.getByLabel('Trade quantity').fill('3')
  await sheet.getByRole('button', { name: 'Buy commodity' }).click()
  await sheet.getByText('Recorded.').waitFor()
  await sheet.getByLabel('Trade direction').selectOption('Sell')
  await sheet.getByLabel('Commodity lot').selectOption('Wheat · 3 × sack · carried')
  await atEachWidth(page, expectUsable)
  await sheet.getByRole('button', { name: 'Sell commodity' }).click()
  // An option of a closed select never counts as visible, hence `attached`. The sum covers both
  // trades: 100 sp − 9 sp for three sacks + 2 sp for the one sold = 93 sp.
  await sheet.getByRole('option', { name: 'Ana · 9 gp, 3 sp' }).waitFor({ state: 'attached' })

  await page.setViewportSize(wide)
  await page.getByRole('button', { name: 'Trade receipts · 2' }).click()
  await page.getByRole('button', { name: 'Review reversal' }).first().click()
  const review = page.getByRole('dialog', { name: 'Review trade reversal' })
  await review.getByText('Sale: 1 × sack of Wheat · 2 sp').waitFor()
  await review.getByLabel('Reason for trade reversal').fill('It was seed corn.')
  await atEachWidth(page, expectUsable)
  await review.getByRole('button', { name: 'Reverse trade' }).click()
  await review.getByText('A reversal receipt is present for this trade.').waitFor()
  await review.getByRole('button', { name: 'Close reversal review' }).click()

  await handToPlayer(page)
  await goTo(page, '/features/economy')
  await page.getByRole('button', { name: 'Trade receipts · 3' }).click()
  await page.getByRole('heading', { name: 'Reversal of sale 1 × sack of Wheat' }).waitFor()
  // Zero buttons would also be found on a page that is still loading, so this has to follow the
  // wait for the heading.
  await expect.poll(() => page.getByRole('button', { name: 'Review reversal' }).count()).toBe(0)
  await atEachWidth(page, expectUsable)
})
