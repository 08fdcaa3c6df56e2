import type { Page } from 'playwright-core'
import type { Timing } from './clock.ts'
import { clockOn } from './measure.ts'

interface TraceEvent {
  name: string
  pid: number
  tid: number
  /** In microseconds, by the clock and without what other programs on the machine took of it. */
  dur?: number
  tdur?: number
  args: { name?: string }
}

/** How long the page's longest task takes while something is done: for so long it answers nobody. */
export async function longestTask(page: Page, during: () => Promise<unknown>): Promise<Timing> {
  const devtools = await page.context().newCDPSession(page)
  const events: TraceEvent[] = []
  devtools.on('Tracing.dataCollected', ({ value }) => events.push(...(value as unknown as TraceEvent[])))
  const { slowness } = await clockOn(page, async () => {
    await devtools.send('Tracing.start', { traceConfig: { includedCategories: ['toplevel'] } })
    await during()
    const isWhole = new Promise<void>((done) => devtools.once('Tracing.tracingComplete', () => done()))
    await devtools.send('Tracing.end')
    await isWhole
  })
  await devtools.detach()
  const place = ({ pid, tid }: TraceEvent) => `${pid} ${tid}`
  const pages = new Set(events.filter(({ args }) => args.name === 'CrRendererMain').map(place))
  const tasks = events.filter((event) => pages.has(place(event)))
  const sum = (key: 'dur' | 'tdur') => tasks.reduce((all, task) => all + (task[key] ?? 0), 0)
  const longest = tasks.reduce((most, { tdur = 0 }) => Math.max(most, tdur), 0)
  // Other programs hold up the fixed work, too: the longest task counts with its share of that, whenever they came.
  const time = (longest / 1000) * (sum('dur') / sum('tdur'))
  return { time, wait: 0, slowness }
}
