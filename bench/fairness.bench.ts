import { largeCampaign } from '#model/testing/large-campaign.ts'
import { ms, report } from './measure.ts'
import { openYearOfEvenings } from './year-of-evenings.ts'

/** Who has received how much, over all that was ever played. */
const { page, close, size } = await openYearOfEvenings()
const { purses } = largeCampaign()
report('an archived campaign', `${(size / 1e6).toFixed(1)} MB`)

await page.goto('/party')
await page.getByRole('tab', { name: 'Fairness' }).waitFor({ timeout: 120_000 })
await page
  .getByText(purses[0]?.name ?? '')
  .first()
  .waitFor({ timeout: 120_000 })

/** From the press on the tab to the painted totals, and the longest time in which the page answered nobody. */
async function look(): Promise<{ time: number; longest: number }> {
  return page.evaluate(async () => {
    const tabOf = (name: string) =>
      Array.from(document.querySelectorAll<HTMLElement>('[role="tab"]')).find((tab) => tab.textContent.startsWith(name))
    tabOf('Characters')?.click()
    await new Promise((done) => setTimeout(done, 500))
    const start = performance.now()
    let last = start
    let longest = 0
    tabOf('Fairness')?.click()
    while (!document.querySelector('.fairness-rows')) {
      await new Promise((done) => setTimeout(done))
      longest = Math.max(longest, performance.now() - last)
      last = performance.now()
    }
    await new Promise(requestAnimationFrame)
    return { time: performance.now() - start, longest }
  })
}

const first = await look()
report('the first look at Fairness', ms(first.time))
report('the page stops for, at most', ms(first.longest), first.longest < 100)
const second = await look()
report('the second look at Fairness', ms(second.time), second.time < 100)
await close()
