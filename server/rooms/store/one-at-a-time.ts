import { refuseBusy } from '../../http-refusal.ts'

/** How many writes of one room wait for the one that is under way. */
const mostWaiting = 20

/**
 * Lets one write of a room at a time to the database: otherwise those that wait for one busy room would take every
 * connection from the others.
 */
export class OneAtATime {
  readonly #queues = new Map<string, { length: number; last: Promise<unknown> }>()

  async run<T>(code: string, write: () => Promise<T>): Promise<T> {
    const queue = this.#queues.get(code) ?? { length: 0, last: Promise.resolve() }
    if (queue.length > mostWaiting) refuseBusy()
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
