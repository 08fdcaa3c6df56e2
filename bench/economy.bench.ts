import { largeCampaign } from '#model/testing/large-campaign.ts'
import { longestTask } from './longest-task.ts'
import { middleOf, ms, report } from './measure.ts'
import { openYearOfEvenings } from './year-of-evenings.ts'

/** Where a party's money went in a year of evenings: sixty ended sessions of 5 MB each, and 20,000 lines since. */
const { page, close } = await openYearOfEvenings()
const { purses } = largeCampaign()

/** From the press on a link until a part of the screen is painted. */
async function goTo(path: string, until: string): Promise<number> {
  return page.evaluate(
    async ({ path: to, until: wanted }) => {
      const start = performance.now()
      window.history.pushState({}, '', to)
      window.dispatchEvent(new PopStateEvent('popstate'))
      while (!document.querySelector(wanted)) await new Promise((done) => setTimeout(done))
      await new Promise(requestAnimationFrame)
      return performance.now() - start
    },
    { path, until },
  )
}

/** What is really in use, in megabytes. */
async function memory(): Promise<number> {
  await page.requestGC()
  const devtools = await page.context().newCDPSession(page)
  const { usedSize } = await devtools.send('Runtime.getHeapUsage')
  await devtools.detach()
  return usedSize / 1e6
}

// The screen's own files load while a mouse is on the link.
await page.goto('/features/reports')
await page.locator('.flow-table').waitFor({ timeout: 120_000 })
await page.goto('/party')
await page
  .getByText(purses[0]?.name ?? '')
  .first()
  .waitFor({ timeout: 120_000 })
const before = await memory()

let [opened, read] = [0, 0]
const longest = await longestTask(page, async () => {
  opened = await goTo('/features/reports', '.worth-sheet')
  read = await goTo('/features/reports', '.flow-table')
})
report('opening the reports', ms(opened), opened < 300)
report('reading all ended sessions', ms(read))
report('the page stops for, at most', ms(longest), longest < 100)
await goTo('/party', '[role=tab]')
const grown = (await memory()) - before
report('what stays in memory', `${grown.toFixed(0)} MB`, grown < 50)
await page.waitForTimeout(500)
const again = await goTo('/features/reports', '.flow-table')
report('opening them again, with every evening', ms(again), again < 300)

await page.goto(`/features/reports?beside=${encodeURIComponent('/shop/shop-19')}`)
await page.locator('.flow-table').waitFor({ timeout: 120_000 })
await page.getByRole('list', { name: 'Shop items' }).waitFor()
await page.getByRole('group', { name: 'Counter purse' }).getByRole('combobox').selectOption('purse-0')
const times = await page.evaluate(async () => {
  const all: number[] = []
  const figures = () => document.querySelector('.worth-flows')?.textContent
  for (let round = 0; round < 20; round += 1) {
    // As somebody buys who reads what it did.
    await new Promise((done) => setTimeout(done, 300))
    const rows = Array.from(document.querySelectorAll('main li')).filter((item) => item.textContent.includes('left'))
    // A hasty second press on the same button would count with the first.
    const row = rows[round % 8]
    const last = figures()
    const start = performance.now()
    row?.querySelector<HTMLElement>('[type=submit]')?.click()
    while (figures() === last) await new Promise(requestAnimationFrame)
    await window.painted()
    all.push(performance.now() - start)
  }
  return all
})
const purchase = middleOf(times)
report('a purchase beside them, from the press to the new figures', ms(purchase), purchase < 50)
await close()
