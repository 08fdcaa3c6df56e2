import { basename } from 'node:path'
import { projectNode } from './paths.mjs'
import { run } from './run.mjs'
import { script } from './script.mjs'

/*
 * Runs the command of server/commands/ that was called, on the project's own Node.js and in its folder, as the server is.
 * Any Node.js can read those files: they have no types, and package.json there doesn't call them modules.
 */
await script(async () => {
  const [, command, ...parameters] = process.argv
  const { code } = await run(projectNode(), ['server/administer.ts', basename(command, '.ts'), ...parameters])
  return code
})
