import { openLargeCampaign } from './campaign-page.ts'
import { ms, report } from './measure.ts'

/** How long somebody who searches years of play waits after each key, until the answer is painted. */
const { page, close } = await openLargeCampaign()

await page.keyboard.press('Control+k')
await page.getByRole('combobox', { name: 'Search screens, records and actions' }).waitFor()
const waits = await page.evaluateHandle(() => {
  const all: number[] = []
  const note = (start: number) => all.push(performance.now() - start)
  const press = ({ timeStamp }: KeyboardEvent) => requestAnimationFrame(() => setTimeout(note, 0, timeStamp))
  window.addEventListener('keydown', press, { capture: true })
  return all
})
await page.keyboard.type('item 49', { delay: 100 })
const [first = Number.NaN, ...later] = await waits.jsonValue()
const slowest = Math.max(...later)
report('the first key of a search, which makes its index', ms(first), first < 50)
report('the slowest of the later keys', ms(slowest), slowest < 50)
await close()
