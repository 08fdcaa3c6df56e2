import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { project } from './paths.mjs'
import { runOrStop } from './run.mjs'

function readPackages(file) {
  try {
    return JSON.parse(readFileSync(resolve(project, file), 'utf8')).packages ?? {}
  } catch {
    return {}
  }
}

/** Whether everything that the project's lock file names is there, in its version. */
function isInstalled() {
  const installed = readPackages('node_modules/.package-lock.json')
  return Object.entries(readPackages('package-lock.json')).every(
    ([path, { version, optional, peer }]) => path === '' || optional || peer || installed[path]?.version === version,
  )
}

export async function installWhatIsMissing() {
  if (isInstalled()) return
  console.log('Installing what Coinreckoner needs. This takes a minute, once.')
  await runOrStop('The installation', 'npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'])
}
