/*
 * Checks in which order a `LastingWorker` passes on requests, and that it survives a failed
 * replacement. Plain objects with nothing but `ask` take the place of processes: their `isRetired`
 * is undefined, so the worker keeps using the one it has.
 */
import { expect, test } from 'vitest'
import { LastingWorker } from './lasting-worker.ts'
import type { PassedAnswer, PassedRequest } from './worker.ts'
import type { WorkerProcess } from './worker-process.ts'

const patience = { atMost: 250, copies: Infinity }
const answered: PassedAnswer = {
  id: 1,
  status: 200,
  headers: [],
  body: Buffer.of(),
  time: 1,
  isUnfinished: false,
}

test('however many may be slow, a table that plays waits for one of them, and newcomers take turns', async () => {
  const begun: string[] = []
  const first = Promise.withResolvers<PassedAnswer>()
  const process = {
    ask({ path }: PassedRequest) {
      begun.push(path)
      return begun.length === 1 ? first.promise : Promise.resolve(answered)
    },
  }
  const worker = new LastingWorker(patience, () => process as unknown as WorkerProcess)
  const ask = (sender: string, isQuick = false) =>
    worker.ask(sender, () => ({ method: 'GET', path: sender, headers: [], address: '' }), isQuick)
  const slow = [ask('ann')]
  await expect.poll(() => begun).toEqual(['ann'])
  // These wait while the first answer is held back, but the quick ones below go past them.
  // Afterwards cleo comes before the second request of ben, who has just had a turn.
  slow.push(...['ben', 'ben', 'cleo'].map((name) => ask(name)))
  await Promise.all([ask('table', true), ask('table', true)])
  first.resolve(answered)
  await Promise.all(slow)
  expect(begun).toEqual(['ann', 'table', 'table', 'ben', 'cleo', 'ben'])
})

test('a worker that has no successor, as the system has no more processes, goes on', async () => {
  const process = { ask: async () => ({ ...answered, isUnfinished: true }) }
  let started = 0
  const worker = new LastingWorker(patience, () => {
    started += 1
    if (started > 1) throw new Error('EAGAIN')
    return process as unknown as WorkerProcess
  })
  const ask = () => worker.ask('ann', () => ({ method: 'GET', path: '', headers: [], address: '' }), true)
  await ask()
  // The first answer already tried a replacement, which threw. This one is unfinished as well, but
  // comes within the minute between replacements, so `started` stays at 2.
  await expect(ask()).resolves.toMatchObject({ status: 200 })
  expect(started).toBe(2)
})
