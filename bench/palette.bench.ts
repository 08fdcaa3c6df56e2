import { openLargeCampaign } from './campaign-page.ts'
import { middleTime, reportTime, slowestOf, timesOf } from './measure.ts'

/** How long somebody who searches years of play waits after each key, until the answer is painted. */
const page = await openLargeCampaign()

const field = page.getByRole('combobox', { name: 'Search screens, records and actions' })
const type = (text: string) =>
  field.evaluate((input: HTMLInputElement, words) => {
    const shown = () => document.querySelector('[role=listbox]')?.textContent
    const before = shown()
    return window.pressed(
      () => window.write(input, words),
      () => shown() !== before,
    )
  }, text)

const first = await middleTime(3, async () => {
  await page.reload()
  await page.getByRole('heading', { name: 'Information' }).waitFor({ timeout: 60_000 })
  await page.waitForTimeout(1000)
  await page.keyboard.press('Control+k')
  await field.waitFor()
  return type('s')
})
reportTime('the first key of a search, which makes its index', first, 50)
// Each finds something else, by which its answer is known.
const later = ['it', 'sh', 'shop', 'char', 'item 4', 'item 49']
const keys = await timesOf(later.length, async (round) => {
  await page.waitForTimeout(100)
  return type(later[round % later.length] ?? '')
})
reportTime('the slowest of the later keys', slowestOf(keys), 50)
