import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import type { RulesFault } from '../monitor/components.ts'
import { workerProcess } from './first-worker.ts'
import type { PassedAnswer, PassedRequest, Starting } from './worker.ts'

/** What a worker that ended left without an answer. */
export class WorkerEnded extends Error {}

interface Waiting {
  answered: (answer: PassedAnswer) => void
  failed: (error: WorkerEnded) => void
}

/** A worker as the server sees it. */
export class WorkerProcess {
  readonly #process: ChildProcess
  readonly #waiting = new Map<number, Waiting>()
  #heard: (() => void)[] = []
  #isRetired = false
  #hasEnded = false
  #last = 0

  constructor(starting: Starting, noteRules: (fault?: RulesFault) => void) {
    this.#process = workerProcess()
    this.#process.on('message', (message) => {
      if (message === 'ping') return this.#heard.splice(0).forEach((heard) => heard())
      const answer = message as PassedAnswer | { rulesFault?: RulesFault }
      if (!('id' in answer)) return noteRules(answer.rulesFault)
      this.#waiting.get(answer.id)?.answered(answer)
    })
    this.#process.once('exit', () => {
      this.#isRetired = true
      this.#hasEnded = true
      for (const heard of this.#heard.splice(0)) heard()
      for (const { failed } of this.#waiting.values()) failed(new WorkerEnded())
    })
    this.#process.send(starting)
  }

  /** Whether it takes no more requests. */
  get isRetired(): boolean {
    return this.#isRetired
  }

  get isIdle(): boolean {
    return this.#waiting.size === 0
  }

  async ask(request: Omit<PassedRequest, 'id'>): Promise<PassedAnswer> {
    if (this.#hasEnded) throw new WorkerEnded()
    const id = (this.#last += 1)
    try {
      return await new Promise<PassedAnswer>((answered, failed) => {
        this.#waiting.set(id, { answered, failed })
        this.#process.send({ ...request, id } satisfies PassedRequest)
      })
    } finally {
      this.#waiting.delete(id)
      if (this.#isRetired && this.isIdle) this.#process.kill()
    }
  }

  /** Waits until it could begin with something, or has ended. */
  responds(): Promise<void> {
    return new Promise((heard) => {
      this.#heard.push(heard)
      this.#process.send('ping')
    })
  }

  /** Ends it once it has answered what it was asked. */
  async retire(): Promise<void> {
    this.#isRetired = true
    if (this.#process.exitCode !== null || this.#process.signalCode !== null) return
    const ended = once(this.#process, 'exit')
    if (this.isIdle) this.#process.kill()
    await ended
  }

  /** Ends it where it is. */
  kill(): void {
    this.#isRetired = true
    this.#process.kill('SIGKILL')
  }
}
