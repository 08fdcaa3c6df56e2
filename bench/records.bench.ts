import { longestTask } from './longest-task.ts'
import { ms, report } from './measure.ts'
import { openYearOfEvenings } from './year-of-evenings.ts'

/** The campaign's records after years of play: its 25,000 lines, and sixty ended sessions of 5 MB each. */
const { page, close } = await openYearOfEvenings()

await page.goto('/features/reports')
await page.getByText(/of [\d]+ records/).waitFor({ timeout: 120_000 })

interface Step {
  /** A screen, or the beginning of a button's name. */
  goTo?: string
  press?: string
  /** Finds what is there afterwards, and how many of it. */
  until: string
  count?: number
}

/** What one step takes, up to the painted result. */
async function look(step: Step): Promise<number> {
  return page.evaluate(async ({ goTo, press, until, count = 1 }) => {
    const start = performance.now()
    if (goTo) {
      window.history.pushState({}, '', goTo)
      window.dispatchEvent(new PopStateEvent('popstate'))
    }
    const buttons = Array.from(document.querySelectorAll<HTMLElement>('main button'))
    if (press) buttons.find((button) => button.textContent.startsWith(press))?.click()
    while (document.querySelectorAll(until).length < count) await new Promise((done) => setTimeout(done))
    await new Promise(requestAnimationFrame)
    return performance.now() - start
  }, step)
}

await look({ goTo: '/party', until: '[role="tab"]' })
await page.waitForTimeout(2000)
const opened = await look({ goTo: '/features/reports', until: '.activity li' })
report('opening the records', ms(opened), opened < 300)

/** The other screens that tell of evenings; the second time, their files are there, as after a mouse was on the link. */
const others = [
  ['the journal', '/features/journal', '.book-page'],
  ['the clock', '/features/time', '.session-time'],
  ['the requests', '/features/bank', '#review-inbox'],
  ['the evenings', '/features/downtime', '[aria-label="Recorded sessions"] li'],
] as const
for (const [name, goTo, until] of others) {
  let time = 0
  for (let visit = 0; visit < 2; visit += 1) {
    await look({ goTo: '/party', until: '[role="tab"]' })
    await page.waitForTimeout(1000)
    time = await look({ goTo, until })
  }
  report(`opening ${name}`, ms(time), time < 300)
}
await look({ goTo: '/features/reports', until: '.activity li' })

/** Tells how long a step takes, and that the page goes on answering meanwhile. */
async function reportStep(what: string, step: Step, most = Infinity): Promise<void> {
  let time = 0
  const longest = await longestTask(page, async () => {
    time = await look(step)
  })
  report(what, ms(time), time < most)
  report('  its longest task', ms(longest), longest < 100)
}

// What opening the campaign left in memory is cleared away before, or it would count here.
await page.requestGC()
await reportStep('opening the list of ended sessions', { press: 'Archived session', until: '.records-report' }, 300)
await page.getByLabel('Report availability').selectOption('readable')
await reportStep('reading all of them', { until: '.records-report', count: 60 })
await reportStep('opening the report of one', { press: 'Read session', until: '[role=dialog] .activity li' })
await page.keyboard.press('Escape')

const download = page.waitForEvent('download', { timeout: 0 })
await reportStep('the whole money history as a file', { press: 'Download CSV', until: '[data-sonner-toast]' })
await (await download).cancel()
await close()
