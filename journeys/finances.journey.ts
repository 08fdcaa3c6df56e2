/*
 * Sends one loan of 50 gp through request, approval, terms, ten days of downtime and final
 * repayment, then looks for it in the player's records and the DM's report. The device changes
 * hands along the way, because the player asks and repays while the DM approves, sets terms and
 * passes the days. Amounts build on each other, so a change to the terms or the days alters the
 * sums expected further down.
 */
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { expectUsable } from './expect-usable.ts'
import { handToPlayer, takeBack } from './hand-device.ts'
import { atEachWidth, goTo, onPhone, travel, wide } from './travel.ts'

test('a loan is granted, paid back and found again in every book', async () => {
  const { page } = await travel('/party', { asDm: true, ...onPhone })
  await handToPlayer(page)
  await goTo(page, '/features/bank')
  await page.getByLabel('Borrow for').selectOption('Hemi')
  await page.getByLabel('Loan amount').fill('50 gp')
  await page.getByLabel('Loan reason').fill('A mule')
  await page.getByRole('button', { name: 'Request loan' }).click()
  await page.getByText('Loan request recorded').waitFor()
  await takeBack(page)
  await goTo(page, '/features/review')
  await page
    .getByRole('article', { name: /A mule/ })
    .getByRole('button', { name: 'Approve' })
    .click()
  await page.getByRole('article', { name: /^Approved/ }).waitFor()

  await goTo(page, '/features/bank')
  await page.getByRole('button', { name: 'A mule' }).click()
  await page.getByRole('button', { name: 'Edit terms' }).click()
  await page.getByLabel('Interest per period (%)').fill('5')
  await page.getByLabel('Period (in-game days)').fill('7')
  // This field counts in copper: 2000 cp are the 20 gp that the downtime preview shows as paid.
  await page.getByLabel('Scheduled repayment per period (cp)', { exact: true }).fill('2000')
  await atEachWidth(page, expectUsable)
  await page.getByRole('button', { name: 'Save loan terms' }).click()
  await page.getByRole('region', { name: 'A mule' }).getByText('5% simple every 7 days').waitFor()

  await goTo(page, '/features/financial')
  await page.getByRole('heading', { name: 'Recurring financial agreements' }).waitFor()
  await page.getByRole('button', { name: 'Add a schedule' }).click()
  await page.getByLabel('Schedule name').fill('Copying letters')
  await page.getByLabel('Whose purse').selectOption('Hemi')
  await atEachWidth(page, expectUsable)
  await page.getByRole('button', { name: 'Save schedule' }).click()
  await page.getByRole('article', { name: 'Copying letters' }).waitFor()

  await goTo(page, '/features/downtime')
  await page.getByLabel('In-game days').fill('10')
  await page.getByRole('button', { name: 'Preview downtime' }).click()
  const days = page.getByRole('region', { name: 'Between sessions · 10 days' })
  const approve = days.getByRole('button', { name: 'Approve downtime now' })
  await approve.waitFor()
  // Ten days hold one whole period of seven, so interest falls due once: 5% of 50 gp is 2 gp, 5
  // sp. The pattern stops at the 2 gp. `[^]*` also runs across line breaks, which lets other rows
  // stand in between.
  await expect
    .poll(() => days.locator('dl').innerText())
    .toMatch(/Revenue\s+10\s*gp[^]*installments paid\s+20\s*gp[^]*added\s+2\s*gp/)
  // Gives the lower edge of a part, or null while it has no box; the comparison then fails and the
  // poll asks again.
  const endOf = async (part: Locator) => {
    const box = await part.boundingBox()
    return box && box.y + box.height
  }
  // Boxes are measured from the top of the viewport, so the page is scrolled up first. An edge
  // below `height` then means that revenue and approval can both be seen without scrolling.
  await atEachWidth(page, async () => {
    await page.evaluate(() => scrollTo(0, 0))
    const { height } = page.viewportSize() ?? wide
    // The page takes a moment to settle in its new width.
    for (const part of [days.getByText('Revenue'), approve]) await expect.poll(() => endOf(part)).toBeLessThan(height)
    await expectUsable(page)
  })
  await page.setViewportSize(wide)
  await approve.click()
  await page.getByRole('button', { name: 'Preview downtime' }).waitFor()

  await handToPlayer(page)
  await goTo(page, '/features/bank')
  const loan = page.getByRole('region', { name: 'A mule' })
  await loan.getByRole('button', { name: 'Pay remaining debt' }).click()
  // Of the 20 gp installment, 2 gp, 5 sp went to interest and 17 gp, 5 sp to principal, which
  // leaves 32 gp, 5 sp of the 50. The three days beyond the first period haven't brought any new
  // interest.
  await loan.getByText('Preview: 0 cp interest + 32 gp, 5 sp principal. Remaining debt 0 cp;').waitFor()
  await atEachWidth(page, expectUsable)
  await loan.getByRole('button', { name: 'Make repayment' }).click()
  // The button goes away once the repayment is through; leaving the page earlier could miss its
  // record.
  await loan.getByRole('button', { name: 'Make repayment' }).waitFor({ state: 'detached' })

  await page.getByRole('link', { name: /^Open My Finances/ }).click()
  const records = page.getByRole('list', { name: 'Recorded transactions' })
  await records.getByText('Finance: Loan approved').waitFor()
  await records.getByText('Finance: A mule: manual repayment').waitFor()
  await records.getByText('Finance: Between sessions: A mule').waitFor()
  await atEachWidth(page, expectUsable)

  await takeBack(page)
  await goTo(page, '/features/reports')
  const kinds = page.getByRole('region', { name: 'Campaign so far, by kind' })
  await kinds.getByText('Loans received').waitFor()
  // Repayments are the installment and the rest together: 20 gp + 32 gp, 5 sp = 52 gp, 5 sp, which
  // is the loan plus its interest.
  await expect.poll(() => kinds.innerText()).toMatch(/Loans received\s+50 gp[^]*Loan repayments\s+52 gp/)
})
