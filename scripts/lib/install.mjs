import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { assertMayWrite, project } from './paths.mjs'
import { runStep } from './run.mjs'

function readPackages(file) {
  try {
    return JSON.parse(readFileSync(resolve(project, file), 'utf8')).packages ?? {}
  } catch (error) {
    if (error.code === 'EACCES') throw error
    return {}
  }
}

/** Whether a package runs on this kind of machine: the whole folder may have been copied from another one. */
const runsHere = ({ os = [process.platform], cpu = [process.arch] }) =>
  os.includes(process.platform) && cpu.includes(process.arch)

/** Whether everything that the project's lock file names is there, in its version. */
function isInstalled() {
  const installed = readPackages('node_modules/.package-lock.json')
  if (!Object.values(installed).every(runsHere)) return false
  return Object.entries(readPackages('package-lock.json')).every(
    ([path, { version, optional, peer }]) => path === '' || optional || peer || installed[path]?.version === version,
  )
}

export async function installWhatIsMissing() {
  if (isInstalled()) return
  assertMayWrite('node_modules')
  console.log('Installing what Coinreckoner needs. This takes a minute, once.')
  // The build tools are development dependencies, which npm leaves out where NODE_ENV says production.
  // What npm has kept needs no question to the registry: the lock file says what has to be in it.
  const options = ['--include=dev', '--prefer-offline', '--no-audit', '--no-fund', '--loglevel=error']
  await runStep('The installation', 'npm', ['ci', ...options])
}
