import { refuseBusy } from './http-refusal.ts'

/** New campaigns, the pictures of several whole tables: a small server has as much to spare. */
const mostInAll = 256_000_000

/** Something that lies here for somebody. */
export interface Held {
  /** Says how much it is by now. It refuses more than there is room for. */
  resize: (bytes: number) => void
  end: () => void
}

interface Holder {
  bytes: number
  /** How to let go of each thing, the oldest first. */
  things: Set<() => void>
}

/**
 * Counts what the server has here for others: what arrived of their requests, and answers until they are taken. Where there
 * is no room left, whoever has most lets go of what has been here for longest.
 */
export class HeldBytes {
  readonly #most: number
  readonly #holders = new Map<string, Holder>()
  #sum = 0

  constructor(most = mostInAll) {
    this.#most = most
  }

  /** `giveWay` frees it, and tells whoever waits for it. */
  hold(name: string, giveWay: () => void): Held {
    const holder = this.#holders.get(name) ?? { bytes: 0, things: new Set() }
    this.#holders.set(name, holder)
    let held = 0
    const count = (bytes: number) => {
      holder.bytes += bytes - held
      this.#sum += bytes - held
      held = bytes
    }
    const end = () => {
      if (!holder.things.delete(letGo)) return
      count(0)
      if (holder.things.size === 0) this.#holders.delete(name)
    }
    const letGo = () => {
      end()
      giveWay()
    }
    holder.things.add(letGo)
    const resize = (bytes: number) => {
      if (!holder.things.has(letGo)) return
      count(bytes)
      while (this.#sum > this.#most) {
        const fullest = [...this.#holders.values()].reduce((most, each) => (each.bytes > most.bytes ? each : most))
        const [letGoOfOldest] = fullest.things
        if (!letGoOfOldest || letGoOfOldest === letGo) refuseBusy()
        letGoOfOldest()
      }
    }
    return { resize, end }
  }
}
