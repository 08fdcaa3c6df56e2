import type { Page } from 'playwright-core'

export const kB = (bytes: number) => `${(bytes / 1000).toFixed(0)} kB`

/** Makes the page one on a mid-range phone with a slow connection, and counts what it loads (compressed). */
export async function onSlowPhone(page: Page) {
  const device = await page.context().newCDPSession(page)
  await device.send('Network.enable')
  const bytesPerSecond = 1_600_000 / 8
  await device.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 150,
    downloadThroughput: bytesPerSecond,
    uploadThroughput: bytesPerSecond,
  })
  await device.send('Emulation.setCPUThrottlingRate', { rate: 4 })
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
  return { loaded, settled }
}
