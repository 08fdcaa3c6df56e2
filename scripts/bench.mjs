/*
 * Runs the benchmarks of bench/ in order of name, once packages and build are up to date. Chromium
 * is looked up once, and each run gets its path through the environment. A run that ends with
 * another code than 0 is noted, and the next one still starts; a single miss makes the whole end
 * with 1.
 */
import { readdirSync } from 'node:fs'
import { resolve } from 'node:path'
import { buildWhatIsStale } from './lib/build.mjs'
import { findChromium } from './lib/browsers.mjs'
import { installWhatIsMissing } from './lib/install.mjs'
import { project, projectNode } from './lib/paths.mjs'
import { run } from './lib/run.mjs'
import { script } from './lib/script.mjs'

await script(async () => {
  await installWhatIsMissing()
  await buildWhatIsStale()
  // Part of a file name chooses: `load` would run `page-load.bench.ts`.
  const wanted = process.argv[2] ?? ''
  const benches = readdirSync(resolve(project, 'bench')).filter(
    (name) => name.endsWith('.bench.ts') && name.includes(wanted),
  )
  const chromium = await findChromium()
  const missed = []
  // One after another, each alone in its process: they would slow each other down.
  for (const name of benches.toSorted()) {
    console.log(`\n${name.replace('.bench.ts', '')}`)
    const { code } = await run(projectNode(), ['bench/run.ts', name], { env: { CHROMIUM: chromium } })
    if (code !== 0) missed.push(name.replace('.bench.ts', ''))
  }
  console.log(missed.length > 0 ? `\nMissed a promise, or broke: ${missed.join(', ')}` : '\nEvery promise is kept.')
  return missed.length > 0 ? 1 : 0
})
