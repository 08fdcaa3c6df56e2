import { largeCampaign } from '#model/testing/large-campaign.ts'
import { longestTask } from './longest-task.ts'
import { clockOn, middleTime, report, reportTime } from './measure.ts'
import { openYearOfEvenings } from './year-of-evenings.ts'

/** Where a party's money went in a year of evenings: sixty ended sessions of 5 MB each, and 20,000 lines since. */
const { page } = await openYearOfEvenings()
const { purses } = largeCampaign()

/** From the press on a link until a part of the screen is painted. */
const goTo = (path: string, until: string) =>
  page.evaluate(
    ([to, wanted]) =>
      window.pressed(
        () => window.goTo(to),
        () => document.querySelector(wanted) !== null,
      ),
    [path, until] as const,
  )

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

/** Another screen, in a page that has read no ended session yet. */
async function openParty(): Promise<void> {
  await page.goto('/party')
  await page
    .getByText(purses[0]?.name ?? '')
    .first()
    .waitFor({ timeout: 120_000 })
  await page.requestGC()
}

const opened = await middleTime(1, async () => {
  await openParty()
  return goTo('/features/reports', '.worth-sheet')
})
reportTime('opening the reports', opened, 300)
const read = await middleTime(1, async () => {
  await openParty()
  return clockOn(page, () => goTo('/features/reports', '.flow-table'))
})
reportTime('reading all ended sessions', read)

let before = 0
const longest = await middleTime(3, async () => {
  await openParty()
  before = await memory()
  return longestTask(page, () => goTo('/features/reports', '.flow-table'))
})
reportTime('the page stops for, at most', longest, 100)
await goTo('/party', '[role=tab]')
const grown = (await memory()) - before
report('what stays in memory', `${grown.toFixed(0)} MB`, grown < 50)
const again = await middleTime(3, async () => {
  await goTo('/party', '[role=tab]')
  await page.waitForTimeout(500)
  return goTo('/features/reports', '.flow-table')
})
reportTime('opening them again, with every evening', again, 300)

await page.goto(`/features/reports?beside=${encodeURIComponent('/shop/shop-19')}`)
await page.locator('.flow-table').waitFor({ timeout: 120_000 })
await page.getByRole('list', { name: 'Shop items' }).waitFor()
await page.getByRole('group', { name: 'Counter purse' }).getByRole('combobox').selectOption('purse-0')
const purchase = await middleTime(20, (round) =>
  page.evaluate(async (nth) => {
    const figures = () => document.querySelector('.worth-flows')?.textContent
    // As somebody buys who reads what it did.
    await new Promise((done) => setTimeout(done, 300))
    const rows = Array.from(document.querySelectorAll('main li')).filter((item) => item.textContent.includes('left'))
    // A hasty second press on the same button would count with the first.
    const row = rows[nth % 8]
    const last = figures()
    return window.pressed(
      () => row?.querySelector<HTMLElement>('[type=submit]')?.click(),
      () => figures() !== last,
    )
  }, round),
)
reportTime('a purchase beside them, from the press to the new figures', purchase, 50)
