import { must } from '#model/base/refusal.ts'
import type { Seat } from './room.ts'

const hour = 60 * 60_000
const mostAnHour = 1_000_000

/**
 * Counts by how much players make their campaigns grow, in memory. The ledger and the messages of an evening have no
 * share for each, but nobody fills within a minute what the whole table needs for it.
 */
export class GrowthMeter {
  readonly #grown = new Map<string, number>()
  #endsAt = 0

  assertSlow(seat: Seat): void {
    must(
      Date.now() >= this.#endsAt || (this.#grown.get(keyOf(seat)) ?? 0) < mostAnHour,
      'You wrote more than a shared campaign takes from one player in an hour. Go on later; nothing was changed.',
    )
  }

  count(seat: Seat, bytes: number): void {
    const now = Date.now()
    if (now >= this.#endsAt) {
      this.#grown.clear()
      this.#endsAt = now + hour
    }
    this.#grown.set(keyOf(seat), (this.#grown.get(keyOf(seat)) ?? 0) + Math.max(0, bytes))
  }
}

/** Who leaves and joins again is still the same. */
const keyOf = ({ code, purseId }: Seat) => `${code} ${purseId}`
