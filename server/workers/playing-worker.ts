import { setTimeout as pause } from 'node:timers/promises'
import { LRUCache } from 'lru-cache'
import { FewAtATime } from '../few-at-a-time.ts'
import { reportFault } from '../report-fault.ts'
import type { PassedAnswer, PassedRequest } from './worker.ts'
import type { WorkerProcess } from './worker-process.ts'

/** An answer that takes longer may wait for something else, such as another service: it lets the next one begin. */
export const longestTurn = 500

/** A worker in which something was ended may keep half of it for ever, so it is replaced; but not again and again. */
const betweenReplacements = 60_000

/** So many rooms are ready in a new worker from its beginning. */
const mostPlayed = 30

/** Gives a request when its turn comes, unless nobody waits for the answer any more: then it refuses. */
export type TakeRequest = () => Omit<PassedRequest, 'id'>

/** The worker that some of the rooms and accounts always have, and whichever process does its work at the moment. */
export class PlayingWorker {
  readonly #start: (rooms: readonly string[]) => WorkerProcess
  readonly #turns = new FewAtATime(1, Infinity, longestTurn)
  /** The rooms that were quick. */
  readonly #played = new LRUCache<string, true>({ max: mostPlayed })
  #process: WorkerProcess | undefined
  #isReplacing = false

  constructor(start: (rooms: readonly string[]) => WorkerProcess) {
    this.#start = start
  }

  /** Has a process ready before anybody waits for it. */
  begin(): WorkerProcess {
    if (this.#process && !this.#process.isRetired) return this.#process
    // Everybody waits for it while it reads the latest room. One that never began may have ended over that.
    const rooms = [...this.#played.keys()].slice(0, this.#process?.hasBegun === false ? 0 : 1)
    return (this.#process = this.#start(rooms))
  }

  notePlayed(room: string): void {
    this.#played.set(room, true)
  }

  /**
   * Answers whoever is quick beside all others, and the rest one after the other: however many they are, a table that
   * plays waits for one of them. Gives nothing when the process ended.
   */
  ask(sender: string, take: TakeRequest, isQuick: boolean): Promise<PassedAnswer | undefined> {
    const work = async () => {
      const process = this.begin()
      const answer = await process.ask(take())
      if (answer?.tookTooLong && !this.#isReplacing) void this.#replace(process)
      return answer
    }
    return isQuick ? work() : this.#turns.run(sender, work)
  }

  async #replace(process: WorkerProcess): Promise<void> {
    this.#isReplacing = true
    try {
      const next = this.#start([...this.#played.keys()])
      await next.begun
      const isNeeded = !process.isRetired && !next.isRetired
      if (isNeeded) this.#process = next
      void (isNeeded ? process : next).retire()
    } catch (error) {
      // The system may have no room for another process: this one goes on.
      reportFault('A worker could not be replaced', error)
    }
    await pause(betweenReplacements, undefined, { ref: false })
    this.#isReplacing = false
  }

  async close(): Promise<void> {
    await this.#process?.retire()
  }
}
