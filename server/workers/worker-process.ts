import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { readFile } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'
import type { RulesFault } from '../monitor/components.ts'
import { workerProcess } from './first-workers.ts'
import type { PassedAnswer, PassedRequest, Starting } from './worker.ts'

/** What a process does to itself, such as to run out of memory, has other signals. */
const fromOutside: ReadonlySet<string> = new Set(['SIGHUP', 'SIGINT', 'SIGKILL', 'SIGTERM'])

/** What a worker that ended left without an answer. */
export class WorkerEnded extends Error {
  /** Whether somebody else ended it, such as the system: then it isn't the fault of what it did. */
  readonly isFromOutside: boolean

  constructor(isFromOutside: boolean) {
    super()
    this.isFromOutside = isFromOutside
  }
}

/** How often a worker is looked after, in milliseconds. */
const betweenLooks = 500

/** How long a process has worked, in milliseconds. Where the system doesn't tell, the clock on the wall has to do. */
async function workedTime(pid = 0): Promise<number> {
  try {
    // Its name, before, may have anything in it.
    const fields = (await readFile(`/proc/${pid}/stat`, 'utf8')).split(') ').at(-1)?.split(' ') ?? []
    return 10 * (Number(fields[11]) + Number(fields[12]))
  } catch {
    return performance.now()
  }
}

interface Waiting {
  answered: (answer: PassedAnswer) => void
  failed: (error: WorkerEnded) => void
}

/** A worker as the server sees it. */
export class WorkerProcess {
  readonly #process: ChildProcess
  readonly #waiting = new Map<number, Waiting>()
  #heard: (() => void)[] = []
  #resting: (() => void)[] = []
  #hasBegun = false
  #isRetired = false
  #ended: WorkerEnded | undefined
  #last = 0

  constructor(starting: Starting, noteRules: (fault?: RulesFault) => void) {
    this.#process = workerProcess()
    this.#process.on('message', (message) => {
      if (message === 'ping') return this.#heard.splice(0).forEach((heard) => heard())
      const answer = message as PassedAnswer | { rulesFault?: RulesFault }
      if (!('id' in answer)) return noteRules(answer.rulesFault)
      this.#waiting.get(answer.id)?.answered(answer)
    })
    this.#process.once('exit', (_, signal) => {
      const ended = new WorkerEnded(signal !== null && fromOutside.has(signal) && !this.#isRetired)
      this.#isRetired = true
      this.#ended = ended
      for (const heard of this.#heard.splice(0)) heard()
      for (const { failed } of this.#waiting.values()) failed(ended)
    })
    this.#process.send(starting)
    void this.#watch(starting.patience)
  }

  /** Whether it can answer already: on a busy machine, reading its code alone may take longer than any answer. */
  get hasBegun(): boolean {
    return this.#hasBegun
  }

  /** Whether it takes no more requests. */
  get isRetired(): boolean {
    return this.#isRetired
  }

  get isIdle(): boolean {
    return this.#waiting.size === 0
  }

  async ask(request: Omit<PassedRequest, 'id'>): Promise<PassedAnswer> {
    if (this.#ended) throw this.#ended
    const id = (this.#last += 1)
    try {
      return await new Promise<PassedAnswer>((answered, failed) => {
        this.#waiting.set(id, { answered, failed })
        this.#process.send({ ...request, id } satisfies PassedRequest)
      })
    } finally {
      this.#waiting.delete(id)
      if (this.isIdle) for (const rest of this.#resting.splice(0)) rest()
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

  /** Waits until it has answered everybody. */
  async rests(): Promise<void> {
    if (!this.isIdle) await new Promise<void>((rest) => this.#resting.push(rest))
  }

  /** Ends it once it has answered what it was asked. */
  async retire(): Promise<void> {
    this.#isRetired = true
    if (this.#process.exitCode !== null || this.#process.signalCode !== null) return
    const ended = once(this.#process, 'exit')
    if (this.isIdle) this.#process.kill()
    await ended
  }

  async #watch({ hangs }: Starting['patience']): Promise<void> {
    await this.responds()
    this.#hasBegun = !this.#ended
    const { pid } = this.#process
    let isFree = true
    let since = 0
    while (!this.#ended) {
      await pause(betweenLooks, undefined, { ref: false })
      if (isFree && !this.isIdle) {
        isFree = false
        since = await workedTime(pid)
        void this.responds().then(() => (isFree = true))
      } else if (!isFree && (await workedTime(pid)) - since > hangs) {
        this.#isRetired = true
        this.#process.kill('SIGKILL')
      }
    }
  }
}
