import type { Page } from 'playwright-core'

interface TraceEvent {
  name: string
  pid: number
  tid: number
  /** How long the thread itself was at work, in microseconds: other programs on the machine don't count. */
  tdur?: number
  args: { name?: string }
}

/** How many milliseconds the page's longest task takes while something is done: for so long it answers nobody. */
export async function longestTask(page: Page, during: () => Promise<unknown>): Promise<number> {
  const devtools = await page.context().newCDPSession(page)
  const events: TraceEvent[] = []
  devtools.on('Tracing.dataCollected', ({ value }) => events.push(...(value as unknown as TraceEvent[])))
  await devtools.send('Tracing.start', { traceConfig: { includedCategories: ['toplevel'] } })
  await during()
  const isWhole = new Promise<void>((done) => devtools.once('Tracing.tracingComplete', () => done()))
  await devtools.send('Tracing.end')
  await isWhole
  await devtools.detach()
  const place = ({ pid, tid }: TraceEvent) => `${pid} ${tid}`
  const pages = new Set(events.filter(({ args }) => args.name === 'CrRendererMain').map(place))
  return events.reduce((most, event) => (pages.has(place(event)) ? Math.max(most, event.tdur ?? 0) : most), 0) / 1000
}
