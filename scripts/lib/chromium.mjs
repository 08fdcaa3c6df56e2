import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { run } from './run.mjs'
import { Fault } from './script.mjs'

/** The first is Chromium without windows of its own, which opens a page for two thirds of the work. */
const names = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'chrome',
]

function onPath() {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return folders.flatMap((folder) => names.map((name) => join(folder, name))).find((file) => existsSync(file))
}

/** The browser that the journeys run in: named by the setting CHROMIUM, found on PATH, or installed where we may. */
export async function findChromium() {
  const named = process.env.CHROMIUM
  if (named && !existsSync(named)) throw new Fault(`The setting CHROMIUM names ${named}, which doesn't exist.`)
  const found = named || onPath()
  if (found) return found
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    console.log('Installing Chromium for the journeys.')
    const options = { output: 'ignore', env: { DEBIAN_FRONTEND: 'noninteractive' } }
    await run('apt-get', ['update', '-qq'], options)
    await run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', 'chromium-headless-shell'], options)
    const installed = onPath()
    if (installed) return installed
  }
  throw new Fault('The journeys need Chromium. Install it, or name its program in the setting CHROMIUM.')
}
