import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import type { TestProject } from 'vitest/node'
import { browserOptions } from './browser-options.ts'
import { createDmAccount } from './dm-account.ts'
import type { Stage } from './stage.ts'
import { startServer } from './start-server.ts'

/** A server answers on one thread, and so does the heart of a browser: more than eight journeys at once wait for them. */
const journeysPerStage = 8

/**
 * Each takes a tenth off the work of opening a page. Pages of journeys live for seconds: to compile their scripts into quick
 * ones takes longer than they then run, except for what reckons through a whole file, such as the hash of a map. And where
 * there is no graphics card, one needn't be imitated to put a page together.
 */
const timeSavers = [
  '--js-flags=--no-maglev --invocation-count-for-turbofan=60000 --invocation-count-for-osr=10000',
  '--disable-gpu',
]

export default async function setup(project: TestProject) {
  const count = Math.ceil(project.config.maxWorkers / journeysPerStage)
  const stages = await Promise.all(Array.from({ length: count }, setStage))
  project.provide(
    'stages',
    stages.map(({ stage }) => stage),
  )
  return async () => {
    await Promise.all(stages.map(({ close }) => close()))
  }
}

async function setStage(): Promise<{ stage: Stage; close: () => Promise<void> }> {
  const data = await mkdtemp(join(tmpdir(), 'coinreckoner-journeys-'))
  const { site, stop } = await startServer(data)
  const browser = await chromium.launchServer({
    ...browserOptions,
    args: [...(browserOptions.args ?? []), ...timeSavers],
  })
  const close = async () => {
    await browser.close()
    await stop()
    await rm(data, { recursive: true, force: true })
  }
  return { stage: { site, dm: await createDmAccount(site), browser: browser.wsEndpoint() }, close }
}
