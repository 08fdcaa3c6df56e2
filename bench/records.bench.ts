import { ms, report } from './measure.ts'
import { openYearOfEvenings } from './year-of-evenings.ts'

/** The campaign's records after years of play: its 25,000 lines, and sixty ended sessions of 5 MB each. */
const { page, close } = await openYearOfEvenings()

const count = /of 60 reports/
await page.goto('/features/reports')
await page.getByText(/of [\d]+ records/).waitFor({ timeout: 120_000 })

interface Look {
  time: number
  /** The longest time in which the page answered nobody. */
  longest: number
}

/** From what `act` does to the moment in which `isThere`, both in the page. */
async function look(act: string, isThere: string, patience = 120_000): Promise<Look> {
  return page.evaluate(
    async ([begin, end, most]) => {
      const [start, isDone] = [new Function(begin), new Function(`return ${end}`)]
      const startedAt = performance.now()
      let last = startedAt
      let longest = 0
      start()
      while (!isDone() && performance.now() - startedAt < most) {
        await new Promise((done) => setTimeout(done))
        longest = Math.max(longest, performance.now() - last)
        last = performance.now()
      }
      await new Promise(requestAnimationFrame)
      return { time: performance.now() - startedAt, longest }
    },
    [act, isThere, patience] as const,
  )
}

const goTo = (path: string) => `history.pushState({}, '', '${path}'); dispatchEvent(new PopStateEvent('popstate'))`
const press = (name: string) =>
  `[...document.querySelectorAll('main button')].find((one) => one.textContent.startsWith('${name}')).click()`

await look(goTo('/party'), `document.querySelector('[role="tab"]')`)
await page.waitForTimeout(2000)
const opened = await look(goTo('/features/reports'), `document.querySelector('.activity li')`)
report('opening the records', ms(opened.time), opened.time < 300)

const list = await look(press('Archived session reports'), `document.querySelector('.records-report')`)
report('opening the list of ended sessions', ms(list.time), list.time < 300)
await page.getByText(count).waitFor()
await page.getByLabel('Report availability').selectOption('readable')
const reading = await look('', `document.querySelectorAll('.records-report').length === 60`)
report('reading all of them', ms(reading.time))
report('the page stops meanwhile for, at most', ms(reading.longest), reading.longest < 100)

const read = await look(press('Read session report'), `document.querySelector('[role=dialog] .activity li')`)
report('opening the report of one', ms(read.time))
report('the page stops for, at most', ms(read.longest), read.longest < 100)
await page.keyboard.press('Escape')

const download = page.waitForEvent('download')
const csv = await look(press('Download CSV'), `document.querySelector('[data-sonner-toast]')`)
report('the whole money history as a file', ms(csv.time))
report('the page stops for, at most', ms(csv.longest), csv.longest < 100)
await (await download).cancel()
await close()
