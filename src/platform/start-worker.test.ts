/*
 * Checks that of the workers started in turn one is taken and the others are terminated. With
 * `['', 'ready']`, the first stays silent, the second starts after 3000 ms and answers at 3100.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { startWorker } from './start-worker.ts'

afterEach(() => void vi.useRealTimers())

test.each([
  { says: ['ready'], taken: 0 },
  { says: ['', 'ready'], taken: 1 },
  { says: ['', '', 'ready'], taken: 2 },
  { says: ['fault'], taken: undefined },
  { says: ['', 'fault'], taken: undefined },
])('of workers that say $says, the one that runs is taken and the others end', async ({ says, taken }) => {
  vi.useFakeTimers()
  const started: { hasEnded: boolean }[] = []
  class Worker {
    hasEnded = false
    onmessage?: () => void
    onerror?: () => void
    constructor() {
      // `push` gives the new length, so the first worker gets word 0.
      const word = says[started.push(this) - 1]
      setTimeout(() => (word === 'ready' ? this.onmessage?.() : word === 'fault' && this.onerror?.()), 100)
    }
    terminate() {
      this.hasEnded = true
    }
  }
  vi.stubGlobal('Worker', Worker)
  const starting = startWorker('/worker.js').catch(() => undefined)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await starting).toBe(taken === undefined ? undefined : started[taken])
  // Equal lengths also prove that no worker starts after the outcome; an undefined `taken` matches
  // no index, so all must have ended.
  expect(started.map(({ hasEnded }) => hasEnded)).toEqual(says.map((_, index) => index !== taken))
})
