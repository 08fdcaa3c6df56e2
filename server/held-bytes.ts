import { refuseBusy } from './http-refusal.ts'

/** So many bytes a millisecond are the least, on average while we are patient: the slowest phone has more. */
const leastPace = 2
const defaultPatience = 20_000

/** What lies still for so long may give way to others of its own network. */
const stillTime = 1000

interface Limits {
  /** The most that one network has here at once. */
  ofOne: number
  ofAll: number
}

/** Whoever has no more than this is let in, whatever others have here. */
const little = 16_000_000

/** New campaigns, and the pictures of several whole tables. */
const ofMembers: Limits = { ofOne: 128_000_000, ofAll: 256_000_000 }

interface Holding {
  network: string
  bytes: number
  movedAt: number
  pace: NodeJS.Timeout
  /** Tells whoever waits for it; nothing while we work with it. */
  giveWay?: (() => void) | undefined
}

/** Something that lies in memory for somebody. */
export interface Held {
  /** Says how much it is by now. It refuses more than there is room for. */
  resize: (bytes: number) => void
  /** Says that some bytes moved on. */
  move: (bytes: number) => void
  /** It is all here and waits for its turn. */
  rest: () => void
  /** From now on we work with it, and it can't give way. */
  keep: () => void
  end: () => void
}

/**
 * Counts what the server has in memory for others: what arrived of their requests, and answers until they are taken. What
 * moves too slowly ends. Where there is no room left, the network that has most lets go of what lies there for longest.
 */
export class HeldBytes {
  readonly #limits: Limits
  readonly #patience: number
  readonly #holdings = new Set<Holding>()
  readonly #sums = new Map<string, number>()
  #sum = 0

  constructor(limits = ofMembers, patience = defaultPatience) {
    this.#limits = limits
    this.#patience = patience
  }

  hold(network: string, giveWay: () => void): Held {
    let moved = 0
    const pace = setInterval(() => {
      if (moved < leastPace * this.#patience) this.#letGo(holding)
      moved = 0
    }, this.#patience)
    const holding: Holding = { network, bytes: 0, movedAt: performance.now(), pace: pace.unref(), giveWay }
    this.#holdings.add(holding)
    return {
      resize: (bytes) => {
        if (!this.#holdings.has(holding)) return
        const more = bytes - holding.bytes
        this.#count(holding, more)
        if (more > 0) this.#makeRoom(network)
      },
      move(bytes) {
        moved += bytes
        holding.movedAt = performance.now()
      },
      rest: () => clearInterval(pace),
      keep() {
        holding.giveWay = undefined
      },
      end: () => this.#end(holding),
    }
  }

  #count(holding: Holding, more: number): void {
    const { network } = holding
    holding.bytes += more
    this.#sum += more
    const sum = (this.#sums.get(network) ?? 0) + more
    if (sum > 0) this.#sums.set(network, sum)
    else this.#sums.delete(network)
  }

  #end(holding: Holding): void {
    clearInterval(holding.pace)
    if (this.#holdings.delete(holding)) this.#count(holding, -holding.bytes)
  }

  #letGo(holding: Holding): void {
    this.#end(holding)
    holding.giveWay?.()
  }

  #makeRoom(network: string): void {
    const { ofOne, ofAll } = this.#limits
    for (;;) {
      const isOwn = (this.#sums.get(network) ?? 0) > ofOne
      if (!isOwn && this.#sum <= ofAll) return
      const [fullest] = isOwn ? [network] : [...this.#sums].reduce((most, each) => (each[1] > most[1] ? each : most))
      const idle = this.#longestIdle(fullest, fullest === network ? stillTime : 0)
      if (idle) this.#letGo(idle)
      else if (!isOwn && (this.#sums.get(network) ?? 0) <= little) return
      else refuseBusy()
    }
  }

  /** What takes the most room for the longest time. */
  #longestIdle(network: string, leastTime: number): Holding | undefined {
    const now = performance.now()
    let longest: Holding | undefined
    let most = 0
    for (const holding of this.#holdings) {
      const time = now - holding.movedAt
      if (holding.network !== network || !holding.giveWay || time < leastTime || holding.bytes * time <= most) continue
      longest = holding
      most = holding.bytes * time
    }
    return longest
  }
}
