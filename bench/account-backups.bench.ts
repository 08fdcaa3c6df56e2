import { longestTask } from './longest-task.ts'
import { middleTime, reportTime } from './measure.ts'
import { openYearOfEvenings } from './year-of-evenings.ts'

/** A DM with sixty ended sessions saves the campaign to the account, looks the copy through and restores it. */
const { page } = await openYearOfEvenings()
page.setDefaultTimeout(300_000)

/** Whoever does one of these things has rarely just done another: what that left in memory isn't meant. */
async function openBackups() {
  await page.goto('about:blank')
  await page.goto('/account#account-backups')
  await page.getByRole('button', { name: 'Save current campaign' }).and(page.locator(':enabled')).waitFor()
  // Nor what the page loads behind its first part, and what opening the campaign left.
  await page.waitForTimeout(5000)
  await page.requestGC()
}

const saving = await middleTime(1, async () => {
  await openBackups()
  return longestTask(page, async () => {
    await page.getByRole('button', { name: 'Save current campaign' }).click()
    const isSaved = page.getByText('A new private cloud backup is saved.')
    // An account keeps three.
    const replace = page.getByRole('button', { name: 'Save and replace' })
    await isSaved.or(replace).first().waitFor()
    if (await replace.isVisible()) await replace.click()
    await isSaved.waitFor()
  })
})
reportTime('saving 60 ended sessions to the account, the longest task', saving, 100)

const looking = await middleTime(1, async () => {
  await openBackups()
  return longestTask(page, async () => {
    await page.getByRole('button', { name: 'Preview contents & destination' }).first().click()
    await page.getByText('Stored here:').waitFor()
  })
})
reportTime('looking such a copy through, the longest task', looking, 100)

const restoring = await middleTime(1, async () => {
  await openBackups()
  await page.getByRole('button', { name: 'Restore as new' }).first().click()
  const campaigns = () => localStorage.getItem('velto.campaigns.v1')
  const before = await page.evaluate(campaigns)
  // The new campaign opens in a page of its own, whose start isn't meant: this one stays.
  await page.evaluate(() => window.navigation.addEventListener('navigate', (event) => event.preventDefault()))
  return longestTask(page, async () => {
    await page.getByRole('alertdialog').getByRole('button', { name: 'Restore as new' }).click()
    await page.waitForFunction((known) => localStorage.getItem('velto.campaigns.v1') !== known, before, { polling: 20 })
  })
})
reportTime('restoring such a copy, the longest task', restoring, 100)
