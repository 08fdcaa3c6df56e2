import { join } from 'node:path'
import { buildWhatIsStale } from './lib/build.mjs'
import { installWhatIsMissing } from './lib/install.mjs'
import { project, projectNode } from './lib/paths.mjs'
import { assertSpared, run } from './lib/run.mjs'
import { script } from './lib/script.mjs'

// Runs on any Node.js from 20 on, before anything is installed.
await script(async () => {
  await installWhatIsMissing()
  await buildWhatIsStale()
  // The server and its helpers begin a third sooner when what they read is compiled already.
  const { NODE_COMPILE_CACHE = join(project, 'node_modules/.cache/compiled') } = process.env
  const { code } = await run(projectNode(), ['server/main.ts'], { env: { NODE_COMPILE_CACHE } })
  assertSpared('The server', code, '500 MB')
  return code
})
