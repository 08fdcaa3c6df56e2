import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { keepApplicationOffline } from './offline-worker.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

test('a device begins anew what the browser broke off, until it keeps the application', async () => {
  vi.stubEnv('PROD', true)
  vi.useFakeTimers()
  const workers: (EventTarget & { state?: string })[] = []
  const register = async () => ({ installing: workers[workers.push(new EventTarget()) - 1] })
  Object.defineProperty(navigator, 'serviceWorker', { configurable: true, value: { register } })
  onTestFinished(() => void Reflect.deleteProperty(navigator, 'serviceWorker'))
  const become = async (state: string) => {
    const worker = workers.at(-1)
    if (worker) Object.assign(worker, { state }).dispatchEvent(new Event('statechange'))
    // The first retry comes after 5000 ms, so a minute is enough to show the second worker, or
    // that none follows an activated one.
    await vi.advanceTimersByTimeAsync(60_000)
  }

  keepApplicationOffline()
  await vi.advanceTimersByTimeAsync(0)
  await become('redundant')
  expect(workers).toHaveLength(2)
  await become('activated')
  expect(workers).toHaveLength(2)
})
