import { afterAll, vi } from 'vitest'

// The next file's modules load before its first test: a stubbed `window` still standing would catch the globals they define.
afterAll(() => {
  vi.unstubAllGlobals()
})
