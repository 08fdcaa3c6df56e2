import { refuseBusy } from '../../http-refusal.ts'

/** How many writes of a room wait for the one that is under way, and how many more for each seat of a large table. */
const mostWaiting = 20
const waitingOfSeat = 5

/**
 * Lets one write of a room at a time to the database: otherwise those that wait for one busy room would take every
 * connection from the others.
 */
export class OneAtATime {
  readonly #queues = new Map<string, { length: number; last: Promise<unknown> }>()
  readonly #seatsOf: (code: string) => number

  constructor(seatsOf: (code: string) => number = () => 0) {
    this.#seatsOf = seatsOf
  }

  async run<T>(code: string, write: () => Promise<T>): Promise<T> {
    const queue = this.#queues.get(code) ?? { length: 0, last: Promise.resolve() }
    if (queue.length > Math.max(mostWaiting, waitingOfSeat * this.#seatsOf(code))) refuseBusy()
    this.#queues.set(code, queue)
    queue.length += 1
    const turn = queue.last.then(write)
    queue.last = turn.catch(() => {})
    try {
      return await turn
    } finally {
      queue.length -= 1
      if (queue.length === 0) this.#queues.delete(code)
    }
  }
}
