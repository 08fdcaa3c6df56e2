import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buildWhatIsStale } from './lib/build.mjs'
import { findChromium } from './lib/chromium.mjs'
import { installWhatIsMissing } from './lib/install.mjs'
import { projectNode } from './lib/paths.mjs'
import { run } from './lib/run.mjs'

await installWhatIsMissing()

const reports = mkdtempSync(join(tmpdir(), 'coinreckoner-test-'))
const totals = { passed: 0, failed: 0 }

async function vitest(projects, env = {}) {
  const report = join(reports, `${projects[0]}.json`)
  const { code } = await run(
    projectNode(),
    [
      'node_modules/vitest/vitest.mjs',
      'run',
      ...projects.flatMap((name) => ['--project', name]),
      '--reporter=dot',
      '--reporter=json',
      `--outputFile.json=${report}`,
    ],
    { env },
  )
  const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'))
  totals.passed += numPassedTests
  totals.failed += numFailedTests
  return code === 0
}

/** Each step needs the ones before it; a failed one ends the run. */
const steps = [
  async () => (await run(process.execPath, ['scripts/check.mjs'])).code === 0,
  () => vitest(['unit', 'screens']),
  async () => {
    await buildWhatIsStale()
    return vitest(['journeys'], { CHROMIUM: findChromium() })
  },
]
let sound = true
for (const step of steps) {
  sound = await step()
  if (!sound) break
}
rmSync(reports, { recursive: true, force: true })
console.log(`\n${totals.passed} passed, ${totals.failed} failed`)
if (!sound) process.exitCode = 1
