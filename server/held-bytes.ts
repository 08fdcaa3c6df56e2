import { refuseBusy } from './http-refusal.ts'

/** So many bytes a millisecond are the least, on average while we are patient: the slowest phone has more. */
const leastPace = 2
const defaultPatience = 20_000

/** What lay still for so long may give way to others of its own network. */
const stillTime = 1000

/** New campaigns, the pictures of several whole tables: a small server has as much to spare. */
const mostOfMembers = 256_000_000

/** Whoever has no more than this is let in, whatever others have here. */
const little = 16_000_000

/** What moves must have a pace, and gives way to others. What waits only gives way, and what we work with does neither. */
type State = 'moves' | 'waits' | 'works'

interface Holding {
  network: string
  bytes: number
  state: State
  movedAt: number
  pace: NodeJS.Timeout
  giveWay: () => void
}

/** Something that lies in memory for somebody. */
export interface Held {
  /** Says how much it is by now. It refuses more than there is room for. */
  resize: (bytes: number) => void
  become: (state: State) => void
  /** Says that some bytes moved on. */
  move: (bytes: number) => void
  end: () => void
}

/**
 * Counts what the server has in memory for others: what arrived of their requests, and answers until they are taken. What
 * moves too slowly ends. Where there is no room left, the network that has most lets go of what lies there for longest.
 */
export class HeldBytes {
  readonly #most: number
  readonly #patience: number
  readonly #holdings = new Set<Holding>()
  readonly #sums = new Map<string, number>()
  #sum = 0

  constructor(most = mostOfMembers, patience = defaultPatience) {
    this.#most = most
    this.#patience = patience
  }

  /** `giveWay` tells whoever waits for it. */
  hold(network: string, giveWay: () => void, state: State = 'moves'): Held {
    let moved = 0
    const pace = setInterval(() => {
      if (holding.state === 'moves' && moved < leastPace * this.#patience) this.#letGo(holding)
      moved = 0
    }, this.#patience).unref()
    const holding: Holding = { network, bytes: 0, state, movedAt: performance.now(), pace, giveWay }
    const move = (bytes: number) => {
      moved += bytes
      holding.movedAt = performance.now()
    }
    this.#holdings.add(holding)
    return {
      resize: (bytes) => {
        if (!this.#holdings.has(holding)) return
        const more = bytes - holding.bytes
        this.#count(holding, more)
        if (more > 0) this.#makeRoom(network)
      },
      become(next) {
        holding.state = next
        move(leastPace * defaultPatience)
      },
      move,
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
    holding.giveWay()
  }

  #makeRoom(network: string): void {
    while (this.#sum > this.#most) {
      const [fullest] = [...this.#sums].reduce((most, each) => (each[1] > most[1] ? each : most))
      const idle = this.#longestIdle(fullest, fullest === network ? stillTime : 0)
      if (idle) this.#letGo(idle)
      else if ((this.#sums.get(network) ?? 0) <= little) return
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
      const cost = holding.bytes * time
      if (holding.network !== network || holding.state === 'works' || time < leastTime || cost <= most) continue
      longest = holding
      most = cost
    }
    return longest
  }
}
