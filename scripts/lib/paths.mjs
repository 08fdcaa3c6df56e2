import { spawnSync } from 'node:child_process'
import { accessSync, constants, existsSync } from 'node:fs'
import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { Fault } from './script.mjs'

export const project = fileURLToPath(new URL('../..', import.meta.url))

const ownNode = resolve(project, 'node_modules/node/bin', process.platform === 'win32' ? 'node.exe' : 'node')

/** The Node.js that the project runs on: its own, or, where that can't run, as on Alpine Linux, this one if it is new enough. */
export function projectNode() {
  if (spawnSync(ownNode, ['--version']).status === 0) return ownNode
  if (Number(process.versions.node.split('.')[0]) >= 24) return process.execPath
  throw new Fault(
    'There is no Node.js 24 for this machine in the npm registry. Install Node.js 24 or newer and try again.',
  )
}

/** Says who has to install or build, where a server runs as a user who only reads the program. */
export function assertMayWrite(folder) {
  const path = resolve(project, folder)
  try {
    accessSync(existsSync(path) ? path : project, constants.W_OK)
  } catch {
    throw new Fault(
      `Coinreckoner was changed since it was built, or built with other VITE_ settings, and this user may not write in ${path}. Run npm run build as the user whom it belongs to, with the settings that this one has.`,
    )
  }
}
