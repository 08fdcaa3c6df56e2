/*
 * Checks types, lint, styles and format at once, and reports them together. The route tree is made
 * first, and where that fails, its code is returned and no check starts. Each check's standard
 * output is held back until all have ended, so that their messages don't mix and repeated ones can
 * be dropped.
 */
import { installWhatIsMissing } from './lib/install.mjs'
import { run } from './lib/run.mjs'
import { script } from './lib/script.mjs'

/**
 * The checks write into a pipe, where tsc can't see the terminal itself.
 */
const pretty = ['--pretty', String(Boolean(process.stdout.isTTY))]
const checks = [
  ['The types of the model', 'tsc', ['-p', 'src/model', ...pretty]],
  ['The types of what runs in browsers', 'tsc', ['-p', 'src', ...pretty]],
  ['The types', 'tsc', ['-p', '.', ...pretty]],
  ['The lint', 'oxlint', []],
  ['The selectors of the styles', 'node', ['tools/check-selectors.ts']],
  ['What each style sheet speaks of', 'node', ['tools/check-sheets.ts']],
  ['Who reads each field of a record', 'node', ['tools/check-fields.ts']],
  ['The format (npm run format mends it)', 'oxfmt', ['--check']],
]

await script(async () => {
  await installWhatIsMissing()
  const { code } = await run('node', ['tools/make-route-tree.ts'])
  if (code !== 0) return code
  const results = await Promise.all(
    checks.map(async ([what, command, parameters]) => ({
      what,
      ...(await run(command, parameters, { output: 'pipe' })),
    })),
  )
  const faults = results.filter(({ code }) => code !== 0)
  if (faults.length === 0) {
    console.log('Types, lint and format are in order.')
    return 0
  }
  // All three type checks read the model, and tell the same of it.
  const told = new Set(faults.flatMap(({ text }) => text.trim().split(/\n(?=\S.* error TS)/)))
  // A check that was killed leaves a code such as 137 (128 + 9) and perhaps no text.
  console.error([...told].join('\n').trim())
  for (const { what, text } of faults)
    console.error(
      `\n${what}: ${text.trim() ? 'not in order' : 'broken off, for want of memory if nothing above says why'}.`,
    )
  return 1
})
