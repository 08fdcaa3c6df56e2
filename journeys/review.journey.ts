/*
 * Fills the DM's review list with requests and decides them by button, in a batch and by key, on a
 * desk and on a phone. The first half has Hemi ask and the DM answer, and ends by checking his
 * coins. The second half queues four small payments and makes sure that hasty or repeated presses
 * decide one request at a time. The headings with the number still waiting serve as the running
 * count.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { hastyPause } from '#platform/one-press.ts'
import { handToPlayer, takeBack } from './hand-device.ts'
import { goTo, phone, pressHastily, travel, wide } from './travel.ts'

/**
 * Needs the bank page to be open. It waits for the request to be listed, so that the next call
 * does not fill in a form still being sent.
 */
async function askForPayment(page: Page, copper: number, note: string) {
  await page.getByLabel('Who pays').selectOption('Hemi')
  await page.getByLabel('Payment amount in copper').fill(String(copper))
  await page.getByLabel('Payment description').fill(note)
  await page.getByRole('button', { name: 'Submit request' }).click()
  await page.getByRole('listitem').filter({ hasText: note }).waitFor()
}

/**
 * The name matches in part, so a note alone finds its card. A decided card is renamed with
 * `Approved:` or `Denied:` in front, which is how the outcome is told.
 */
const card = (page: Page, name: string) => page.getByRole('article', { name })
const waiting = (page: Page, text: string) => page.getByRole('heading', { name: text }).waitFor()

test.each([
  ['at a desk', { viewport: wide }],
  ['on a phone', { viewport: phone, hasTouch: true, isMobile: true }],
])(
  'what waits for the DM %s is asked for by players and decided in one list, once for each press',
  async (_, device) => {
    const { page } = await travel('/party?action=give', { asDm: true, ...device })
    await page.getByLabel('Give from').selectOption('Party fund')
    await page.getByLabel('Give to', { exact: true }).selectOption('Hemi')
    await page.getByLabel('Coins to give').fill('45 gp')
    await page.getByRole('button', { name: 'Give', exact: true }).last().click()
    await page.getByText('Transfer recorded').waitFor()
    await page.keyboard.press('Escape')
    await handToPlayer(page, 'Hemi')
    await goTo(page, '/features/bank')
    for (const [copper, note] of [
      [84, 'Stabling'],
      [1500, 'The physician'],
      [30, 'The ferry'],
      [2000, 'A forged pass'],
    ] as const)
      await askForPayment(page, copper, note)
    await page.getByLabel('Borrow for').selectOption('Hemi')
    await page.getByLabel('Loan amount').fill('40 gp')
    await page.getByLabel('Loan reason').fill('A shield')
    await page.getByRole('button', { name: 'Request loan' }).click()
    await page.getByText('Loan request recorded').waitFor()

    await takeBack(page)
    await goTo(page, '/features/review')
    await waiting(page, '5 waiting for you')
    await page.getByText('5 requests waiting in Review Inbox').first().waitFor({ state: 'attached' })
    await card(page, 'A forged pass').getByRole('button', { name: 'Deny' }).click()
    await card(page, 'Denied: Payment: Hemi, A forged pass').waitFor()

    // The batch holds the two small payments, 84 and 30 copper: 114 in all, or 1 gp, 1 sp, 4 cp.
    // The 1500 copper and the loan stay behind.
    await page.getByRole('button', { name: 'Approve 2 · 1 gp, 1 sp, 4 cp…' }).click()
    await page.getByRole('alertdialog').getByRole('button', { name: 'Approve 2' }).click()
    await page.getByText('Approved 2 of 2.').waitFor()
    await waiting(page, '2 waiting for you')

    await card(page, 'Payment: Hemi, The physician').focus()
    await page.keyboard.press('a')
    await card(page, 'Approved: Payment: Hemi, The physician').waitFor()
    // The focus has moved on to the loan by itself, so the next key press decides that one.
    await expect.poll(() => page.evaluate(() => document.activeElement?.getAttribute('aria-label'))).toMatch(/A shield/)
    await page.keyboard.press('a')
    await waiting(page, 'All caught up')
    await expect.poll(() => page.locator('[data-decided]').count()).toBe(5)
    await goTo(page, '/party?section=funds')
    // 45 gp given and 40 gp lent, less 114 and 1500 copper, come to 68 gp, 8 sp, 6 cp. The denied
    // 2000 copper is not taken.
    await page.getByRole('listitem').filter({ hasText: 'Hemi' }).getByText('68 gp').waitFor()

    // A double press decides one request, however slow the device.
    await goTo(page, '/features/bank')
    for (const note of ['One', 'Two', 'Three', 'Four']) {
      await page.getByRole('button', { name: 'Queue a payment' }).click()
      await page.getByLabel('Who pays').selectOption('Party fund')
      await page.getByLabel('Payment amount in copper').fill('1')
      await page.getByLabel('Payment description').fill(note)
      await page.getByRole('button', { name: 'Queue payment' }).click()
      await card(page, `Payment: Party fund, ${note}`).waitFor()
    }
    await goTo(page, '/features/review')
    await waiting(page, '4 waiting for you')
    await page.waitForTimeout(hastyPause)
    const client = await page.context().newCDPSession(page)
    // Makes the processor six times slower, which leaves more time for a second press to land
    // before the page has caught up.
    await client.send('Emulation.setCPUThrottlingRate', { rate: 6 })
    await pressHastily(card(page, 'Payment: Party fund, One').getByRole('button', { name: 'Approve' }))
    await card(page, 'Approved: Payment: Party fund, One').waitFor()
    await waiting(page, '3 waiting for you')
    await card(page, 'Payment: Party fund, Two').focus()
    await page.keyboard.down('a')
    // Further presses without a release are what a held key sends. If each one counted, the focus
    // moving on would let them approve Three and Four as well.
    for (let repeat = 0; repeat < 12; repeat += 1) await page.keyboard.down('a')
    await page.keyboard.up('a')
    await card(page, 'Approved: Payment: Party fund, Two').waitFor()
    await waiting(page, '2 waiting for you')
  },
)
