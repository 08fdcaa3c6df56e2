import { type ChildProcess, fork } from 'node:child_process'

let begun: ChildProcess | undefined

export function workerProcess(): ChildProcess {
  const ready = begun?.connected && begun.exitCode === null && begun.signalCode === null ? begun : undefined
  begun = undefined
  if (ready) return ready
  const worker = fork(new URL('worker.ts', import.meta.url), { serialization: 'advanced' })
  // One that can't begin or be asked any longer ends, too.
  return worker.on('error', () => {})
}

/** The server and its worker read the same code, which takes each of them a second: so they do it side by side. */
export function beginFirstWorker(): void {
  begun = workerProcess()
}
