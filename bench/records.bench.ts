import type { Timing } from './clock.ts'
import { longestTask } from './longest-task.ts'
import { judged, middleTime, reportTime } from './measure.ts'
import { openYearOfEvenings } from './year-of-evenings.ts'

/** The campaign's records after years of play: its 25,000 lines, and sixty ended sessions of 5 MB each. */
const { page } = await openYearOfEvenings()

await page.goto('/features/reports')
await page.getByText(/of [\d]+ records/).waitFor({ timeout: 120_000 })

interface Step {
  /** A screen, or the beginning of a button's name. */
  goTo?: string
  press?: string
  /** Of the ended sessions, those that are shown. */
  choose?: string
  /** Finds what is there afterwards, and how many of it. */
  until: string
  count?: number
}

/** What one step takes, up to the painted result. */
const look = (step: Step) =>
  page.evaluate(({ goTo, press, choose, until, count = 1 }) => {
    const buttons = Array.from(document.querySelectorAll<HTMLElement>('main button'))
    return window.pressed(
      () => {
        if (press) buttons.find((button) => button.textContent.startsWith(press))?.click()
        const select = document.querySelector<HTMLSelectElement>('[aria-label="Report availability"]')
        if (choose && select) {
          select.value = choose
          select.dispatchEvent(new Event('change', { bubbles: true }))
        }
        if (goTo) window.goTo(goTo)
      },
      () => document.querySelectorAll(until).length >= count,
    )
  }, step)

/** The screens that tell of evenings; from the second time on, their files are there, as after a mouse was on the link. */
const screens = [
  ['the records', '/features/reports', '.activity li'],
  ['the journal', '/features/journal', '.book-page'],
  ['the clock', '/features/time', '.session-time'],
  ['the requests', '/features/bank', '#review-inbox'],
  ['the evenings', '/features/downtime', '[aria-label="Recorded sessions"] li'],
] as const
for (const [name, goTo, until] of screens) {
  const open = async () => {
    await look({ goTo: '/party', until: '[role="tab"]' })
    await page.waitForTimeout(1000)
    return look({ goTo, until })
  }
  await open()
  reportTime(`opening ${name}`, await middleTime(3, open), 300)
}

/**
 * Tells how long the last of some steps takes in a page that has read no ended session yet, and that it goes on answering
 * meanwhile.
 */
async function reportStep(what: string, [step, ...before]: [Step, ...Step[]], most?: number): Promise<void> {
  let timing: Timing | undefined
  const longest = await middleTime(1, async () => {
    await page.goto('about:blank')
    await page.goto('/features/reports')
    await page.getByText(/of [\d]+ records/).waitFor({ timeout: 120_000 })
    for (const earlier of before.toReversed()) await look(earlier)
    // What opening the campaign left in memory is cleared away before, or it would count here.
    await page.requestGC()
    return longestTask(page, async () => {
      timing = await look(step)
    })
  })
  if (timing) reportTime(what, judged(timing), most)
  reportTime('  its longest task', longest, 100)
}

const list: Step = { press: 'Archived session', until: '.records-report' }
const all: Step = { choose: 'readable', until: '.records-report', count: 60 }
const one: Step = { press: 'Read session', until: '[role=dialog] .activity li' }
await reportStep('opening the list of ended sessions', [list], 300)
await reportStep('reading all of them', [all, list])
await reportStep('opening the report of one', [one, all, list])

page.on('download', (download) => void download.cancel())
await reportStep('the whole money history as a file', [{ press: 'Download CSV', until: '[data-sonner-toast]' }])
