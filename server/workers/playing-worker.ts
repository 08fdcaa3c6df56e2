import { setTimeout as pause } from 'node:timers/promises'
import { FewAtATime } from '../few-at-a-time.ts'
import type { PassedAnswer, PassedRequest } from './worker.ts'
import { WorkerEnded, type WorkerProcess } from './worker-process.ts'

/**
 * Whoever has to wait for an answer under way, to the same sender or to those who are quick, begins after so long: it may
 * wait for something else, such as another service.
 */
export const longestWait = 500

/** So long may one of those who may be slow wait for another service before the next one begins. */
const longestSlowTurn = 2000

/** A worker in which something was ended may keep half of it for ever, so it is replaced; but not again and again. */
const betweenReplacements = 60_000

/** So many rooms are ready in a new worker from its beginning. */
const mostPlayed = 30

type Request = Omit<PassedRequest, 'id'>
/** Gives a request when its turn comes, unless nobody waits for the answer any more: then it refuses. */
export type TakeRequest = () => Request

/** The worker that some of the rooms and accounts always have, and whichever process does its work at the moment. */
export class PlayingWorker {
  readonly #start: (rooms: readonly string[], isAwaited: boolean) => WorkerProcess
  readonly #turns = new FewAtATime(1, Infinity, longestSlowTurn)
  /** The rooms that were quick, those asked for last at the end. */
  readonly #played = new Set<string>()
  #process: WorkerProcess | undefined
  #isReplacing = false
  #replacedAt = -betweenReplacements

  constructor(start: (rooms: readonly string[], isAwaited: boolean) => WorkerProcess) {
    this.#start = start
  }

  /** Has a process ready before anybody waits for it. */
  begin(): WorkerProcess {
    if (this.#process && !this.#process.isRetired) return this.#process
    // One that never began may have ended over what it read first.
    const rooms = this.#process?.hasBegun === false ? [] : [...this.#played].toReversed()
    return (this.#process = this.#start(rooms, true))
  }

  notePlayed(room: string): void {
    this.#played.delete(room)
    this.#played.add(room)
    const [first = ''] = this.#played
    if (this.#played.size > mostPlayed) this.#played.delete(first)
  }

  /**
   * Answers whoever is quick beside all others, and the rest one after the other: however many they are, a table that
   * plays waits for one of them. Gives nothing when the process ended, and nobody knows yet whose fault it was.
   */
  async ask(sender: string, take: TakeRequest, isQuick: boolean): Promise<PassedAnswer | undefined> {
    if (isQuick) return this.#ask(take())
    return this.#turns.run(sender, async () => {
      await Promise.race([this.#process?.rests(), pause(longestWait)])
      return this.#ask(take())
    })
  }

  async #ask(request: Request, isSecondTry = false): Promise<PassedAnswer | undefined> {
    const process = this.begin()
    try {
      const answer = await process.ask(request)
      if (answer.tookTooLong && !this.#isReplacing) void this.#replace(process)
      return answer
    } catch (error) {
      if (!(error instanceof WorkerEnded)) throw error
      // The system does so, too, when it lacks memory: whoever needs that much could end one after the other.
      return error.isFromOutside && !isSecondTry ? this.#ask(request, true) : undefined
    }
  }

  async #replace(process: WorkerProcess): Promise<void> {
    this.#isReplacing = true
    const wait = Math.max(0, this.#replacedAt + betweenReplacements - performance.now())
    await pause(wait, undefined, { ref: false })
    if (!process.isRetired) {
      const next = this.#start([...this.#played], false)
      await next.responds()
      if (process.isRetired) void next.retire()
      else if (!next.isRetired) {
        this.#process = next
        void process.retire()
      }
    }
    this.#replacedAt = performance.now()
    this.#isReplacing = false
  }

  async close(): Promise<void> {
    await this.#process?.retire()
  }
}
