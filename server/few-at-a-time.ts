import { setTimeout as pause } from 'node:timers/promises'
import { refuseBusy } from './http-refusal.ts'

/**
 * Lets through what takes much of the server: a few at a time, and one for each sender. The others wait, and senders take
 * turns: whoever asks for much waits for themselves.
 */
export class FewAtATime {
  readonly #most: number
  readonly #mostWaiting: number
  readonly #longestTurn: number | undefined
  readonly #busy = new Set<string>()
  /** Who waits, in the order of their turns. */
  readonly #lines = new Map<string, (() => void)[]>()

  /** What takes longer than a turn may wait for something else, such as another service: it lets the next one begin. */
  constructor(most: number, mostWaiting = 100, longestTurn?: number) {
    this.#most = most
    this.#mostWaiting = mostWaiting
    this.#longestTurn = longestTurn
  }

  async run<T>(sender: string, work: () => Promise<T>): Promise<T> {
    const line = this.#lines.get(sender) ?? []
    if (line.length >= this.#mostWaiting) refuseBusy()
    const turn = new Promise<void>((begin) => line.push(begin))
    this.#lines.set(sender, line)
    this.#beginNext()
    await turn
    const working = work()
    const ends: Promise<unknown>[] = [Promise.allSettled([working])]
    if (this.#longestTurn !== undefined) ends.push(pause(this.#longestTurn))
    void Promise.race(ends).then(() => {
      this.#busy.delete(sender)
      this.#beginNext()
    })
    return working
  }

  #beginNext(): void {
    if (this.#busy.size >= this.#most) return
    for (const [sender, [begin, ...others]] of this.#lines) {
      if (this.#busy.has(sender)) continue
      this.#busy.add(sender)
      // The next turn of this sender comes after everybody else's.
      this.#lines.delete(sender)
      if (others.length > 0) this.#lines.set(sender, others)
      return begin?.()
    }
  }
}
