import { longestTask } from './longest-task.ts'
import { ms, report } from './measure.ts'
import { openYearOfEvenings } from './year-of-evenings.ts'

/** A DM with sixty ended sessions saves the campaign to the account, looks the copy through and restores it. */
const { page, close } = await openYearOfEvenings()
page.setDefaultTimeout(300_000)
await page.goto('/account#account-backups')
const save = page.getByRole('button', { name: 'Save current campaign' })
await save.and(page.locator(':enabled')).waitFor()
// Neither what the page loads behind its first part is meant nor what opening the campaign left in memory.
await page.waitForTimeout(5000)
await page.requestGC()

const saving = await longestTask(page, async () => {
  await save.click()
  await page.getByText('A new private cloud backup is saved.').waitFor()
})
report('saving 60 ended sessions to the account, the longest task', ms(saving), saving < 100)

// Whoever looks at a copy has rarely just saved it: what that left in memory isn't meant.
await page.reload()
await page.waitForTimeout(5000)
await page.requestGC()
const looking = await longestTask(page, async () => {
  await page.getByRole('button', { name: 'Preview contents & destination' }).click()
  await page.getByText('Stored here:').waitFor()
})
report('looking such a copy through, the longest task', ms(looking), looking < 100)

const restore = page.getByRole('button', { name: 'Restore as new' })
await restore.click()
const restoring = await longestTask(page, async () => {
  await page.getByRole('alertdialog').getByRole('button', { name: 'Restore as new' }).click()
  // The new campaign opens in a page of its own, whose start isn't meant.
  await page.waitForFunction(() => localStorage.getItem('velto.campaigns.v1')?.includes('(restored)'), undefined, {
    polling: 20,
  })
})
report('restoring such a copy, the longest task', ms(restoring), restoring < 100)
await close()
