import { type ChildProcess, fork } from 'node:child_process'
import { availableParallelism } from 'node:os'

/** How many processes play campaigns: one for every three processors. */
export const playingWorkers = Math.ceil(availableParallelism() / 3)

const begun: ChildProcess[] = []

/** With Node's own size for what is new, opening a campaign takes half as long again and a third more memory. */
const execArgv = [...process.execArgv, '--max-semi-space-size=16']

function forkWorker(): ChildProcess {
  const worker = fork(new URL('worker.ts', import.meta.url), { serialization: 'advanced', execArgv })
  // One that can't begin or be asked any longer ends, too.
  return worker.on('error', () => {})
}

export function workerProcess(): ChildProcess {
  const ready = begun.shift()
  return ready?.connected && ready.exitCode === null && ready.signalCode === null ? ready : forkWorker()
}

/** The server and its workers read the same code, which takes each of them a second: so they do it side by side. */
export function beginFirstWorkers(): void {
  while (begun.length < playingWorkers) begun.push(forkWorker())
}
