import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { findBarriers } from './find-barriers.ts'
import { handDevice } from './hand-device.ts'
import { phone, travel, wide } from './travel.ts'

/** Nobody has to slide the page sideways, and nothing on it keeps anybody from using it. */
async function expectUsable(page: Page) {
  expect(await findBarriers(page)).toEqual([])
  expect(await page.evaluate(() => document.documentElement.scrollWidth - innerWidth)).toBeLessThanOrEqual(0)
}

test.each([
  ['at a desk', { viewport: wide }],
  ['on a phone', { viewport: phone, hasTouch: true, isMobile: true }],
])('a loan is granted, paid back and found again in every book %s', async (_, device) => {
  const { page } = await travel('/party', { asDm: true, ...device })
  await handDevice(page, 'player')
  await page.goto('/features/bank')
  await page.getByLabel('Borrow for').selectOption('Hemi')
  await page.getByLabel('Loan amount').fill('50 gp')
  await page.getByLabel('Loan reason').fill('A mule')
  await page.getByRole('button', { name: 'Request loan' }).click()
  await page.getByText('Loan request recorded').waitFor()
  await handDevice(page, 'dm')
  await page.goto('/features/review')
  await page
    .getByRole('article', { name: /A mule/ })
    .getByRole('button', { name: 'Approve' })
    .click()
  await page.getByRole('article', { name: /^Approved/ }).waitFor()

  await handDevice(page, 'player')
  await page.goto('/features/bank')
  const loan = page.getByRole('region', { name: 'A mule' })
  await loan.getByRole('button', { name: 'Enter gold, silver or other coins' }).click()
  await loan.getByLabel('Repayment in copper with coin denominations').fill('20 gp')
  await loan.getByText('Preview: 0 cp interest + 20 gp principal. Remaining debt 30 gp;').waitFor()
  await expectUsable(page)
  await loan.getByRole('button', { name: 'Make repayment' }).click()
  await loan.getByText('Repayment recorded.').waitFor()

  await page.getByRole('link', { name: /^Open My Finances/ }).click()
  const records = page.getByRole('list', { name: 'Recorded transactions' })
  await records.getByText('Finance: Loan approved').waitFor()
  await records.getByText('Finance: A mule: manual repayment').waitFor()
  await expectUsable(page)

  await handDevice(page, 'dm')
  await page.goto('/features/reports')
  const kinds = page.getByRole('region', { name: 'Campaign so far, by kind' })
  await kinds.getByText('Loans received').waitFor()
  expect(await kinds.innerText()).toMatch(/Loans received\s+50 gp[^]*Loan repayments\s+20 gp/)
})
