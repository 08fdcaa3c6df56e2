import type { LaunchOptions } from 'playwright-core'

/**
 * What every browser of the journeys starts with. Behind each window, Chromium keeps the list that drops from its address
 * bar ready as two pages of their own, which no journey sees and which took half of all the time; and it starts a process
 * for the next page, which is seldom used. Only the last such switch counts, so it also names what Playwright turns off
 * for good reason.
 */
const unwanted = [
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'HttpsFirstBalancedModeAutoEnable',
  'HttpsUpgrades',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'PaintHolding',
  'PreconnectToSearch',
  'SpareRendererForSitePerProcess',
  'ThirdPartyStoragePartitioning',
]

export const browserOptions: LaunchOptions = {
  executablePath: process.env.CHROMIUM || '/usr/bin/chromium',
  args: [`--disable-features=${unwanted.join()}`],
  // A busy machine may take its time.
  timeout: 0,
}
