/*
 * Installs what is missing, then runs Vite with the arguments given here and returns its exit
 * code.
 */
import { installWhatIsMissing } from './lib/install.mjs'
import { projectNode } from './lib/paths.mjs'
import { run } from './lib/run.mjs'
import { script } from './lib/script.mjs'

await script(async () => {
  await installWhatIsMissing()
  const { code } = await run(projectNode(), ['node_modules/vite/bin/vite.js', ...process.argv.slice(2)])
  return code
})
