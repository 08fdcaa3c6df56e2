import { setTimeout as pause } from 'node:timers/promises'
import { refuseBusy } from './http-refusal.ts'

interface Turns {
  /** How many of each sender may wait. */
  mostWaiting?: number
  /** How many of each sender are let through at once. */
  ofEach?: number
  /** What takes longer than a turn may wait for something else, such as another service: it lets the next one begin. */
  longestTurn?: number
}

/**
 * Lets through what takes much of the server: a few at a time, and one for each sender. The others wait, and senders take
 * turns: whoever asks for much waits for themselves.
 */
export class FewAtATime {
  /** How many more may begin. */
  #free: number
  readonly #turns: Turns
  /** How many turns each sender has at the moment. */
  readonly #busy = new Map<string, number>()
  /** Who waits, in the order of their turns. */
  readonly #lines = new Map<string, (() => void)[]>()

  constructor(most: number, turns: Turns = {}) {
    this.#free = most
    this.#turns = turns
  }

  async run<T>(sender: string, work: () => Promise<T>): Promise<T> {
    const { mostWaiting = 100, longestTurn } = this.#turns
    const line = this.#lines.get(sender) ?? []
    if (line.length >= mostWaiting) refuseBusy()
    const turn = new Promise<void>((begin) => line.push(begin))
    this.#lines.set(sender, line)
    this.#beginNext()
    await turn
    const working = work()
    const ends: Promise<unknown>[] = [Promise.allSettled([working])]
    if (longestTurn !== undefined) ends.push(pause(longestTurn))
    void Promise.race(ends).then(() => {
      this.#count(sender, -1)
      this.#beginNext()
    })
    return working
  }

  #count(sender: string, more: 1 | -1): void {
    const count = (this.#busy.get(sender) ?? 0) + more
    this.#free -= more
    if (count > 0) this.#busy.set(sender, count)
    else this.#busy.delete(sender)
  }

  #beginNext(): void {
    if (this.#free <= 0) return
    const { ofEach = 1 } = this.#turns
    for (const [sender, [begin, ...others]] of this.#lines) {
      if ((this.#busy.get(sender) ?? 0) >= ofEach) continue
      this.#count(sender, 1)
      // The next turn of this sender comes after everybody else's.
      this.#lines.delete(sender)
      if (others.length > 0) this.#lines.set(sender, others)
      return begin?.()
    }
  }
}
