import type { Page } from 'playwright-core'
import type { Timing } from './clock.ts'
import { clockOn } from './measure.ts'

interface TraceEvent {
  name: string
  pid: number
  tid: number
  /** How long the thread itself was at work, in microseconds: other programs on the machine don't count. */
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
  const longest = events.reduce((most, event) => (pages.has(place(event)) ? Math.max(most, event.tdur ?? 0) : most), 0)
  return { time: longest / 1000, wait: 0, slowness }
}
