import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import type { TestProject } from 'vitest/node'
import { browserOptions } from './browser-options.ts'
import { createDmAccount, type DmAccount } from './dm-account.ts'
import { startServer } from './start-server.ts'

declare module 'vitest' {
  export interface ProvidedContext {
    site: string
    browser: string
    dm: DmAccount
  }
}

/** One server with fresh data and one browser for all journeys. */
export default async function setup(project: TestProject) {
  const data = await mkdtemp(join(tmpdir(), 'coinreckoner-journeys-'))
  const { site, stop } = await startServer(data)
  const browser = await chromium.launchServer(browserOptions)
  project.provide('site', site)
  project.provide('dm', await createDmAccount(site))
  project.provide('browser', browser.wsEndpoint())
  return async () => {
    await browser.close()
    await stop()
    await rm(data, { recursive: true, force: true })
  }
}
