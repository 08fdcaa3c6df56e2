import { LRUCache } from 'lru-cache'
import { FewAtATime } from '../few-at-a-time.ts'
import { reportFault } from '../report-fault.ts'
import type { Patience } from '../thread-time.ts'
import type { PassedAnswer, PassedRequest } from './worker.ts'
import type { WorkerProcess } from './worker-process.ts'

/** A process in which work was ended may keep half of something for ever, so it is replaced; but not again and again. */
const betweenReplacements = 60_000

/** So many rooms are ready in a process that takes the place of another. */
const mostReady = 30

/** Gives a request when its turn comes, or refuses. */
export type TakeRequest = () => Omit<PassedRequest, 'id'>

/** A worker, whichever process does its work at the moment. */
export class LastingWorker {
  readonly #start: (rooms: readonly string[]) => WorkerProcess
  readonly #turns: FewAtATime
  /** Who was quick: most of them are rooms. */
  readonly #quick = new LRUCache<string, true>({ max: mostReady })
  #process: WorkerProcess | undefined
  #replacedAt = -Infinity

  constructor({ atMost }: Patience, start: (rooms: readonly string[]) => WorkerProcess) {
    this.#start = start
    this.#turns = new FewAtATime(1, { mostWaiting: Infinity, longestTurn: 2 * atMost })
  }

  /** Has a process ready before anybody waits for it, with these rooms. */
  begin(rooms: readonly string[] = []): WorkerProcess {
    if (!this.#process || this.#process.isRetired) this.#process = this.#start(rooms)
    return this.#process
  }

  /**
   * Answers whoever is quick beside all others, and the rest one after the other: however many they are, a table that
   * plays waits for one of them. Gives nothing when the process ended over it.
   */
  ask(sender: string, take: TakeRequest, isQuick = false): Promise<PassedAnswer | undefined> {
    const work = async () => {
      const answer = await this.begin().ask(take())
      if (answer?.isUnfinished)
        this.#replace().catch((error: unknown) => reportFault('A worker could not be replaced', error))
      return answer
    }
    if (!isQuick) return this.#turns.run(sender, work)
    this.#quick.set(sender, true)
    return work()
  }

  async #replace(): Promise<void> {
    if (performance.now() < this.#replacedAt + betweenReplacements) return
    this.#replacedAt = performance.now()
    const next = this.#start([...this.#quick.keys()])
    await next.begun
    if (next.isRetired) return
    void this.retire()
    this.#process = next
  }

  /** Ends its process once it has answered what it was asked. Whoever asks next has another one begin. */
  async retire(): Promise<void> {
    await this.#process?.retire()
  }
}
