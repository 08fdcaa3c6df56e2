import { buildWhatIsStale } from './lib/build.mjs'
import { installWhatIsMissing } from './lib/install.mjs'
import { projectNode } from './lib/paths.mjs'
import { run } from './lib/run.mjs'
import { script } from './lib/script.mjs'

// Runs on any Node.js from 20 on, before anything is installed.
await script(async () => {
  await installWhatIsMissing()
  await buildWhatIsStale()
  const { code } = await run(projectNode(), ['server/main.ts'])
  return code
})
