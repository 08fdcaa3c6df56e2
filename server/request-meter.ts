import { HttpRefusal } from './http-refusal.ts'

const countedTogether = 10_000

/** Counts what each sender asks for, in memory: a guard against floods, not against guessing. */
export class RequestMeter {
  readonly #most: number
  readonly #counts = new Map<string, number>()
  #endsAt = 0

  constructor(mostASecond: number) {
    this.#most = (mostASecond * countedTogether) / 1000
  }

  count(sender: string): void {
    const now = Date.now()
    if (now >= this.#endsAt) {
      this.#counts.clear()
      this.#endsAt = now + countedTogether
    }
    const count = (this.#counts.get(sender) ?? 0) + 1
    this.#counts.set(sender, count)
    if (count > this.#most)
      throw new HttpRefusal(429, 'Too many requests came from here. Wait a few seconds and try again.')
  }
}
