import { buildWhatIsStale } from './lib/build.mjs'
import { installWhatIsMissing } from './lib/install.mjs'
import { script } from './lib/script.mjs'

// For a server that runs as another user: to start one here would put other data behind the address that people know.
await script(async () => {
  await installWhatIsMissing()
  await buildWhatIsStale()
  return 0
})
