import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { run } from './run.mjs'
import { Fault } from './script.mjs'

/** The first is Chromium without windows of its own, which opens a page for two thirds of the work. */
const chromiumNames = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'chrome',
]

/** Browsers with another engine, in which one journey runs again: the setting that names the program to it, and what it takes. */
const otherBrowsers = [
  { name: 'Firefox', setting: 'FIREFOX', programs: [['firefox-esr', 'firefox']], packages: ['firefox-esr'] },
  {
    name: 'WebKit',
    setting: 'WEBKIT_DRIVER',
    // Its windows need a screen.
    programs: [['WebKitWebDriver'], ['Xvfb']],
    packages: ['webkit2gtk-driver', 'xvfb'],
  },
]

function onPath(names) {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return folders.flatMap((folder) => names.map((name) => join(folder, name))).find((file) => existsSync(file))
}

/** Installs packages where we may. */
async function install(what, packages) {
  if (process.getuid?.() !== 0 || !existsSync('/usr/bin/apt-get')) return
  console.log(`Installing ${what} for the journeys.`)
  const options = { output: 'ignore', env: { DEBIAN_FRONTEND: 'noninteractive' } }
  await run('apt-get', ['update', '-qq'], options)
  await run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...packages], options)
}

/** The browser that the journeys run in: named by the setting CHROMIUM, found on PATH, or installed where we may. */
export async function findChromium() {
  const named = process.env.CHROMIUM
  if (named && !existsSync(named)) throw new Fault(`The setting CHROMIUM names ${named}, which doesn't exist.`)
  const find = () => named || onPath(chromiumNames)
  if (!find()) await install('Chromium', ['chromium-headless-shell'])
  const found = find()
  if (found) return found
  throw new Fault('The journeys need Chromium. Install it, or name its program in the setting CHROMIUM.')
}

/** Settings with the other browsers that are there, or could be installed. Says which ones the journeys have. */
export async function findOtherBrowsers() {
  const settings = {}
  for (const { name, setting, programs, packages } of otherBrowsers) {
    const find = () => programs.map(onPath)
    if (!find().every(Boolean)) await install(name, packages)
    const found = find()
    if (found.every(Boolean)) settings[setting] = found[0]
    const [where, whether] = settings[setting] ? ['is here', ''] : ['wasn’t found', 'not ']
    console.log(`${name} ${where}: an evening at the table is ${whether}tried in it.`)
  }
  return settings
}
