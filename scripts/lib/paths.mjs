import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { Fault } from './script.mjs'

export const project = fileURLToPath(new URL('../..', import.meta.url))

const ownNode = resolve(project, 'node_modules/node/bin', process.platform === 'win32' ? 'node.exe' : 'node')

/** The Node.js that the project runs on: its own, or this one where it is new enough. */
export function projectNode() {
  if (existsSync(ownNode)) return ownNode
  if (Number(process.versions.node.split('.')[0]) >= 24) return process.execPath
  throw new Fault(
    'There is no Node.js 24 for this machine in the npm registry. Install Node.js 24 or newer and try again.',
  )
}
