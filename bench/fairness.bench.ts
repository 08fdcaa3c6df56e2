import { largeCampaign } from '#model/testing/large-campaign.ts'
import { longestTask } from './longest-task.ts'
import { middleTime, report, reportTime } from './measure.ts'
import { openYearOfEvenings } from './year-of-evenings.ts'

/** Who has received how much, over all that was ever played. */
const { page, size } = await openYearOfEvenings()
const { purses } = largeCampaign()
report('an archived campaign', `${(size / 1e6).toFixed(1)} MB`)

/** A page that has read no ended session yet. */
async function openParty(): Promise<void> {
  await page.goto('/party')
  await page.getByRole('tab', { name: 'Fairness' }).waitFor({ timeout: 120_000 })
  await page
    .getByText(purses[0]?.name ?? '')
    .first()
    .waitFor({ timeout: 120_000 })
  await page.requestGC()
}

/** From the press on the tab to the painted totals. */
const look = () =>
  page.evaluate(async () => {
    const tabOf = (name: string) =>
      Array.from(document.querySelectorAll<HTMLElement>('[role="tab"]')).find((tab) => tab.textContent.startsWith(name))
    tabOf('Characters')?.click()
    await new Promise((done) => setTimeout(done, 500))
    return window.pressed(
      () => tabOf('Fairness')?.click(),
      () => document.querySelector('.fairness-rows') !== null,
    )
  })

const first = await middleTime(1, async () => {
  await openParty()
  return look()
})
reportTime('the first look at Fairness', first)
const longest = await middleTime(1, async () => {
  await openParty()
  return longestTask(page, look)
})
reportTime('the page stops for, at most', longest, 100)
reportTime('the second look at Fairness', await middleTime(3, look), 100)
