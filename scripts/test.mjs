import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { availableParallelism, tmpdir } from 'node:os'
import { join } from 'node:path'
import { findChromium, findOtherBrowsers } from './lib/browsers.mjs'
import { buildWhatIsStale } from './lib/build.mjs'
import { installWhatIsMissing } from './lib/install.mjs'
import { projectNode } from './lib/paths.mjs'
import { run, runStep } from './lib/run.mjs'
import { Fault, script } from './lib/script.mjs'

// Tests start dozens of servers and their helpers: each finds compiled what the first one had to read.
process.env.NODE_COMPILE_CACHE ??= join(tmpdir(), 'coinreckoner-compiled')

const totals = { passed: 0, failed: 0 }
const faults = []

async function runTests(what, projects, env = {}) {
  console.log(`${what} begin.`)
  const folder = mkdtempSync(join(tmpdir(), 'coinreckoner-test-'))
  const report = join(folder, 'report.json')
  const choice = projects.flatMap((name) => ['--project', name])
  // One for each core: a journey's browser computes on several threads, and twice as many would take a sixth longer.
  const workers = `--maxWorkers=${availableParallelism()}`
  const reporters = ['--reporter=./tools/progress-reporter.ts', '--reporter=json', `--outputFile.json=${report}`]
  const { code } = await run(
    projectNode(),
    // A quarter of the usual room for what is soon gone: eight threads with more of it each slow the memory down.
    ['--max-semi-space-size=16', 'node_modules/vitest/vitest.mjs', 'run', ...choice, workers, ...reporters],
    { env },
  )
  const counted = existsSync(report) ? JSON.parse(readFileSync(report, 'utf8')) : {}
  rmSync(folder, { recursive: true })
  totals.passed += counted.numPassedTests ?? 0
  // What breaks outside any test, such as a file that can't be loaded, counts as one.
  totals.failed += Math.max(counted.numFailedTests ?? 0, code === 0 ? 0 : 1)
}

/** Every step runs, whatever the others found: one run tells all that is wrong. */
async function attempt(step) {
  try {
    return await step()
  } catch (error) {
    if (!(error instanceof Fault)) throw error
    faults.push(error.message)
  }
}

async function prepareJourneys() {
  // One after the other: only one may install at a time.
  const findBrowsers = async () => ({ CHROMIUM: await findChromium(), ...(await findOtherBrowsers()) })
  const [browsers] = await Promise.all([findBrowsers(), buildWhatIsStale()])
  console.log('The application is built.')
  return browsers
}

await script(async () => {
  await installWhatIsMissing()
  const [browsers] = await Promise.all([
    attempt(prepareJourneys),
    attempt(() => runStep('The check of types, lint and format', process.execPath, ['scripts/check.mjs'])),
    runTests('The tests of rules, server and screens', ['unit', 'screens']),
  ])
  if (browsers) await runTests('The journeys in a browser', ['journeys'], browsers)
  console.log(['', ...faults, `${totals.passed} passed, ${totals.failed} failed`].join('\n'))
  return faults.length + totals.failed > 0 ? 1 : 0
})
