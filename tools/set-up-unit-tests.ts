import { readFileSync } from 'node:fs'
import { afterAll, expect, vi } from 'vitest'

// Files share their modules. Those that another file has loaded wouldn't see a mock, and those that have seen one would
// take it along to the next file.
const { testPath = '' } = expect.getState()
const mocksModules = readFileSync(testPath, 'utf8').includes('vi.mock(')
if (mocksModules) vi.resetModules()

// Nothing is drawn here, so nobody waits for it.
globalThis.requestAnimationFrame ??= (done) => Number(setTimeout(done, 0, performance.now()))

afterAll(() => {
  // The next file's modules load before its first test: a stubbed `window` still standing would catch the globals they define.
  vi.unstubAllGlobals()
  if (mocksModules) vi.resetModules()
})
