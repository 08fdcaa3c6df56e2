import { HttpRefusal } from './http-refusal.ts'

/**
 * Lets through what takes much of the server: a few at a time, and one for each sender. The others wait, and senders take
 * turns: whoever asks for much waits for themselves.
 */
export class FewAtATime {
  readonly #most: number
  readonly #mostWaiting: number
  readonly #busy = new Set<string>()
  /** Who waits, in the order of their turns. */
  readonly #lines = new Map<string, (() => void)[]>()

  constructor(most: number, mostWaiting = 20) {
    this.#most = most
    this.#mostWaiting = mostWaiting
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
    for (const [sender, line] of this.#lines) {
      if (this.#busy.size >= this.#most) return
      if (this.#busy.has(sender)) continue
      this.#busy.add(sender)
      // The next turn of this sender comes after everybody else's.
      this.#lines.delete(sender)
      const [begin, ...others] = line
      if (others.length > 0) this.#lines.set(sender, others)
      begin?.()
    }
  }
}
