import { HttpRefusal } from './http-refusal.ts'

/** Lets through what takes much memory: a few at a time, and one for each sender. */
export class FewAtATime {
  readonly #most: number
  readonly #senders = new Set<string>()

  constructor(most: number) {
    this.#most = most
  }

  async run<T>(sender: string, work: () => Promise<T>): Promise<T> {
    if (this.#senders.size >= this.#most || this.#senders.has(sender))
      throw new HttpRefusal(429, 'The campaign is busy. Try again in a moment.')
    this.#senders.add(sender)
    try {
      return await work()
    } finally {
      this.#senders.delete(sender)
    }
  }
}
