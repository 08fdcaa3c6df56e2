import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { startServer } from '../journeys/start-server.ts'

const ends: (() => Promise<unknown>)[] = []

/** What a measurement begins ends with it, also when that fails (`run.ts`). */
export function atEnd(end: () => Promise<unknown>): void {
  ends.push(end)
}

/** Ends all of it, the last first. */
export async function endAll(): Promise<void> {
  const end = ends.pop()
  if (!end) return
  try {
    await end()
  } finally {
    await endAll()
  }
}

export async function makeFolder(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'coinreckoner-bench-'))
  atEnd(() => rm(folder, { recursive: true }))
  return folder
}

export async function openBrowser() {
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM })
  atEnd(() => browser.close())
  return browser
}

/** The built server with data of its own, and a browser. */
export async function openSite() {
  const server = await startServer(await makeFolder())
  atEnd(server.stop)
  return { site: server.site, browser: await openBrowser() }
}
