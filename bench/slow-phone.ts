import type { CDPSession, Page } from 'playwright-core'
import type { Timing } from './clock.ts'

export const kB = (bytes: number) => `${(bytes / 1000).toFixed(0)} kB`

/** Makes the page as slow as one on a mid-range phone, and tells its clock. */
export async function slowDown(page: Page): Promise<CDPSession> {
  const device = await page.context().newCDPSession(page)
  const rate = 4
  const tellClock = (times: number) => {
    window.throttled = times
  }
  await page.addInitScript(tellClock, rate)
  await page.evaluate(tellClock, rate)
  await device.send('Emulation.setCPUThrottlingRate', { rate })
  return device
}

/** Makes the page one on a mid-range phone with a slow connection, and counts what it loads (compressed). */
export async function onSlowPhone(page: Page) {
  const device = await slowDown(page)
  await device.send('Network.enable')
  const bytesPerSecond = 1_600_000 / 8
  await device.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 150,
    downloadThroughput: bytesPerSecond,
    uploadThroughput: bytesPerSecond,
  })
  const scripts = new Set<string>()
  const underWay = new Set<string>()
  const loaded = { scripts: 0, all: 0 }
  device.on('Network.requestWillBeSent', ({ requestId }) => underWay.add(requestId))
  device.on('Network.loadingFailed', ({ requestId }) => underWay.delete(requestId))
  device.on('Network.responseReceived', ({ requestId, type }) => type === 'Script' && scripts.add(requestId))
  device.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
    underWay.delete(requestId)
    loaded.all += encodedDataLength
    if (scripts.has(requestId)) loaded.scripts += encodedDataLength
  })
  /** Waits until nothing has been under way for a while, nor any script at work that may ask for more. */
  const settled = async () => {
    for (let quiet = 0; quiet < 5; quiet = underWay.size === 0 ? quiet + 1 : 0) {
      await page.waitForTimeout(100)
      await page.evaluate(() => new Promise((done) => requestIdleCallback(done, { timeout: 1000 })))
    }
  }

  await device.send('Performance.enable')
  const busy = async () => {
    const { metrics } = await device.send('Performance.getMetrics')
    return 1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN)
  }
  /** Times what somebody waits for. Only the page's own work depends on the machine: the rest is the network's. */
  const clockWork = async (run: () => Promise<number>): Promise<Timing> => {
    const before = await page.evaluate(() => slowness())
    const busyBefore = await busy()
    const time = await run()
    const work = (await busy()) - busyBefore
    return { time, wait: Math.max(0, time - work), slowness: [before, await page.evaluate(() => slowness())] }
  }
  return { loaded, settled, clockWork }
}
