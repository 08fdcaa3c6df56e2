import { HttpRefusal } from './http-refusal.ts'

/**
 * Lets through what takes much of the server: a few at a time, and one for each sender. The others wait, and senders take
 * turns: whoever asks for much waits for themselves. Where their costs are known, whoever cost least comes first.
 */
export class FewAtATime {
  readonly #most: number
  readonly #mostWaiting: number
  readonly #costOf: (sender: string) => number
  readonly #busy = new Set<string>()
  /** Who waits, in the order of their turns. */
  readonly #lines = new Map<string, (() => void)[]>()

  constructor(most: number, mostWaiting = 20, costOf: (sender: string) => number = () => 0) {
    this.#most = most
    this.#mostWaiting = mostWaiting
    this.#costOf = costOf
  }

  async run<T>(sender: string, work: () => Promise<T>): Promise<T> {
    const line = this.#lines.get(sender) ?? []
    if (line.length >= this.#mostWaiting) throw new HttpRefusal(429, 'The campaign is busy. Try again in a moment.')
    const turn = new Promise<void>((begin) => line.push(begin))
    this.#lines.set(sender, line)
    this.#beginNext()
    await turn
    try {
      return await work()
    } finally {
      this.#busy.delete(sender)
      this.#beginNext()
    }
  }

  #beginNext(): void {
    if (this.#busy.size >= this.#most) return
    let sender: string | undefined
    let least = 0
    for (const waiting of this.#lines.keys()) {
      if (this.#busy.has(waiting)) continue
      const cost = this.#costOf(waiting)
      if (sender === undefined || cost < least) [sender, least] = [waiting, cost]
      if (cost === 0) break
    }
    if (sender === undefined) return
    const [begin, ...others] = this.#lines.get(sender) ?? []
    this.#busy.add(sender)
    // The next turn of this sender comes after everybody else's.
    this.#lines.delete(sender)
    if (others.length > 0) this.#lines.set(sender, others)
    begin?.()
  }
}
