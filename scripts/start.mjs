import { buildWhatIsStale } from './lib/build.mjs'
import { installWhatIsMissing } from './lib/install.mjs'
import { projectNode } from './lib/paths.mjs'
import { run } from './lib/run.mjs'

// Runs on any Node.js from 20 on, before anything is installed.
await installWhatIsMissing()
await buildWhatIsStale()
const { code } = await run(projectNode(), ['server/main.ts'])
process.exitCode = code
