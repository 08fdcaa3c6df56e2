import type { LaunchOptions } from 'playwright-core'
import { findChromium } from '../scripts/lib/browsers.mjs'

/**
 * What every browser of the journeys starts with. Behind each window, Chromium keeps the list that drops from its address
 * bar ready as two pages of their own, which no journey sees and which took half of all the time; and it starts a process
 * for the next page, which is seldom used. To read scripts on threads of their own takes a sixth of the work of opening a page,
 * and gains nothing where all cores are busy. Only the last such switch counts, so it also names what Playwright turns off
 * for good reason.
 */
const unwanted = [
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'BackgroundResourceFetch',
  'DestroyProfileOnBrowserClose',
  'HttpsFirstBalancedModeAutoEnable',
  'HttpsUpgrades',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'PaintHolding',
  'PreconnectToSearch',
  'ScriptStreaming',
  'SpareRendererForSitePerProcess',
  'ThirdPartyStoragePartitioning',
]

export const browserOptions: LaunchOptions = {
  executablePath: await findChromium(),
  args: [`--disable-features=${unwanted.join()}`],
  // A busy machine may take its time.
  timeout: 0,
}
