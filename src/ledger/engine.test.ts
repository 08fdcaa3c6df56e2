/*
 * Checks the waiting message around loadEngine: two calls made while the engine module is held
 * back bring up one toast, which is gone once both are answered.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { toast } from '#platform/toasts.ts'
import { loadEngine } from './engine.ts'

/**
 * Hoisted, since vi.mock runs before the imports and its factory needs this promise.
 */
const { promise: arrived, resolve: arrive } = vi.hoisted(() => Promise.withResolvers<void>())
vi.mock('./engine-parts.ts', async () => {
  await arrived
  return { isHere: true }
})

test('whoever acts before the rules are there is told once to wait, until they are', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const presses = [loadEngine(), loadEngine()]
  expect(toast.getToasts()).toEqual([])
  vi.advanceTimersByTime(1000)
  expect(toast.getToasts()).toMatchObject([{ type: 'loading' }])
  arrive()
  expect(await Promise.all(presses)).toMatchObject([{ isHere: true }, { isHere: true }])
  expect(toast.getToasts()).toEqual([])
})
