import { installWhatIsMissing } from './lib/install.mjs'
import { run } from './lib/run.mjs'

await installWhatIsMissing()

const checks = [
  ['The types of the model', 'tsc', ['-p', 'src/model', '--pretty']],
  ['The types', 'tsc', ['-p', '.', '--pretty']],
  ['The lint', 'oxlint', []],
  ['The format (npm run format mends it)', 'oxfmt', ['--check']],
]
const results = await Promise.all(checks.map(([, command, parameters]) => run(command, parameters, { output: 'pipe' })))
for (const [index, [what]] of checks.entries()) {
  const { code, text } = results[index]
  if (code === 0) continue
  console.error(`${text.trim()}\n\n${String(what)}: not in order.\n`)
  process.exitCode = 1
}
if (!process.exitCode) console.log('Types, lint and format are in order.')
