import { type ChildProcess, fork } from 'node:child_process'

let begun: ChildProcess | undefined

export function workerProcess(): ChildProcess {
  const ready = begun?.connected ? begun : undefined
  begun = undefined
  return ready ?? fork(new URL('worker.ts', import.meta.url), { serialization: 'advanced' })
}

/** The server and its worker read the same code, which takes each of them a second: so they do it side by side. */
export function beginFirstWorker(): void {
  begun = workerProcess()
}
