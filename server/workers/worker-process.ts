import type { ChildProcess } from 'node:child_process'
import { refuseBusy } from '../http-refusal.ts'
import type { RulesFault } from '../monitor/components.ts'
import { workerProcess } from './first-workers.ts'
import type { FromWorker, PassedAnswer, PassedRequest, Starting } from './worker.ts'

/** A worker that can't begin with anything else for so many milliseconds does what nothing ends. */
const longestSilence = 30_000

/** What a process does to itself, such as to run out of memory, has other signals. */
const fromOutside = ['SIGHUP', 'SIGINT', 'SIGKILL', 'SIGTERM']

/** A worker as the server sees it. */
export class WorkerProcess {
  /** Whether it takes no more requests. */
  isRetired = false
  /**
   * Whether it isn't the fault of what it was asked that it ended: somebody stopped it, such as the system, or it never
   * began, as while an update is being installed.
   */
  #wasStopped = false
  readonly begun: Promise<void>
  readonly #ended: Promise<void>
  readonly #process: ChildProcess = workerProcess()
  /** Who waits for its answers. They get none when it ends. */
  readonly #waiting = new Map<number, (answer?: PassedAnswer) => void>()
  #last = 0

  constructor(starting: Starting, noteRules: (fault?: RulesFault) => void) {
    const begun = Promise.withResolvers<void>()
    const ended = Promise.withResolvers<void>()
    this.begun = Promise.race([begun.promise, ended.promise])
    this.#ended = ended.promise
    // On a busy machine, reading its code alone may take longer than any answer.
    let [hasBegun, isSilent, hangs] = [false, true, false]
    const looks = setInterval(() => {
      hangs = hasBegun && isSilent
      // One that was halted hears no other signal, and Windows knows few.
      if (hangs) this.#process.kill('SIGKILL')
      isSilent = true
      this.#process.send('ping')
    }, longestSilence).unref()
    this.#process.on('message', (message: FromWorker) => {
      isSilent = false
      if (message === 'pong') {
        hasBegun = true
        begun.resolve()
      } else if ('id' in message) this.#waiting.get(message.id)?.(message)
      else noteRules(message.rulesFault)
    })
    this.#process.once('exit', (_, signal) => {
      clearInterval(looks)
      this.#wasStopped = !hasBegun || (!hangs && fromOutside.includes(signal ?? ''))
      this.isRetired = true
      ended.resolve()
      for (const answered of this.#waiting.values()) answered()
    })
    this.#process.send(starting)
    this.#process.send('ping')
  }

  /** Gives nothing when it ended over what it was asked. */
  async ask(request: Omit<PassedRequest, 'id'>): Promise<PassedAnswer | undefined> {
    const id = (this.#last += 1)
    const answer = await new Promise<PassedAnswer | undefined>((answered) => {
      this.#waiting.set(id, answered)
      if (this.#process.connected) this.#process.send({ ...request, id } satisfies PassedRequest)
      // Only then it is known why.
      else void this.#ended.then(() => answered(undefined))
    })
    this.#waiting.delete(id)
    if (!answer && this.#wasStopped) refuseBusy()
    if (this.isRetired) void this.retire()
    return answer
  }

  /** Ends it once it has answered what it was asked. */
  async retire(): Promise<void> {
    this.isRetired = true
    if (this.#waiting.size === 0) this.#process.kill()
    await this.#ended
  }
}
