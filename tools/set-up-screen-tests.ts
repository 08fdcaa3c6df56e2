import { BroadcastChannel } from 'node:worker_threads'
import { afterEach, expect, vi } from 'vitest'
import { builtinEnvironments } from 'vitest/runtime'

declare global {
  var closeLastWindow: (() => unknown) | undefined
}

/*
 * Each file has a window of its own, and modules as if the page had just been loaded. Only packages are shared, which takes
 * a third of the time that a worker for each file would.
 */
vi.useRealTimers()
vi.unstubAllGlobals()
vi.resetModules()
// Not as soon as its file ends: what a press began there may end a moment later, and React needs a window for it.
await globalThis.closeLastWindow?.()
const { teardown } = await builtinEnvironments['happy-dom'].setup(globalThis, {})
globalThis.closeLastWindow = () => teardown(globalThis)

// A channel reaches all threads: what another file's window tells is none of this one's business.
const { testPath } = expect.getState()
globalThis.BroadcastChannel = class extends BroadcastChannel {
  constructor(name: string) {
    super(`${name} ${testPath}`)
  }
} as unknown as typeof globalThis.BroadcastChannel

// Loaded with the first window: what it finds on the screen has to be in this one.
const { cleanup, configure, screen, within } = await import('@testing-library/react')
Object.assign(screen, within(document.body))

// Only what hangs fails for its time: a busy machine is no fault.
configure({ asyncUtilTimeout: 120_000 })

afterEach(cleanup)
