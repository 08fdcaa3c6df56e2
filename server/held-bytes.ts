import type { HttpBindings } from '@hono/node-server'
import type { MiddlewareHandler } from 'hono'
import { networkAt, type TrustedProxies } from './client-address.ts'
import { refuseBusy } from './http-refusal.ts'
import { inPieces } from './send-answer.ts'

/** New campaigns, the pictures of several whole tables: a small server has as much to spare. */
const mostInAll = 256_000_000

/** What a request takes with its headers, before anything else of it has arrived. */
const leastOfRequest = 50_000

/** Whoever sends no more than that for so long has lost the line, or wants to keep others from theirs. */
export const longestPause = 3000

/** So much is here at a time of a file, and of whatever else is sent while it is read. */
const mostInPieces = 3_000_000

/** What lies here for a request, from its beginning until its answer is taken. */
export interface Held {
  /** What has arrived of it, until somebody takes it or it has to make room. */
  body?: Buffer<ArrayBuffer>[]
  /** Says how much it is by now, and whether more is to come. It refuses more than there is room for. */
  resize: (bytes: number, isArriving?: boolean) => void
  end: () => void
}

interface Holder {
  bytes: number
  /** How to let go of each thing, the oldest first, and how much that gives back. */
  things: Map<() => void, number>
}

/**
 * Counts what the server has here for others. Where there is no room left, what has stopped arriving goes first. Then
 * whoever has most lets go of what has been here for longest, but not of what hardly takes room: somebody else behind the
 * same address may only be waiting for the next turn.
 */
export class HeldBytes {
  readonly #most: number
  readonly #least: number
  readonly #holders = new Map<string, Holder>()
  /** What is still arriving, and since when it hasn't grown: what stands still for longest comes first. */
  readonly #arriving = new Map<() => void, number>()
  #sum = 0

  constructor(most = mostInAll, least = leastOfRequest) {
    this.#most = most
    this.#least = least
  }

  /** `giveWay` tells whoever waits for it. */
  hold(name: string, giveWay: () => void): Held {
    const holder = this.#holders.get(name) ?? { bytes: 0, things: new Map() }
    this.#holders.set(name, holder)
    let [counted, noted] = [0, 0]
    const count = (bytes: number) => {
      holder.bytes += bytes - counted
      this.#sum += bytes - counted
      counted = bytes
      if (holder.things.has(letGo)) holder.things.set(letGo, bytes)
    }
    const end = () => {
      if (!holder.things.delete(letGo)) return
      this.#arriving.delete(letGo)
      count(0)
      if (holder.things.size === 0) this.#holders.delete(name)
    }
    const letGo = () => {
      end()
      delete held.body
      giveWay()
    }
    holder.things.set(letGo, 0)
    const resize = (bytes: number, isArriving = false) => {
      if (!holder.things.has(letGo)) return
      if (!isArriving) this.#arriving.delete(letGo)
      else if (!this.#arriving.has(letGo) || bytes >= noted + this.#least) {
        noted = bytes
        this.#arriving.delete(letGo)
        this.#arriving.set(letGo, performance.now())
      }
      const before = counted
      count(this.#least + bytes)
      while (this.#sum > this.#most) {
        const next = this.#nextToGo()
        if (next === letGo) {
          count(before)
          refuseBusy()
        }
        next()
      }
    }
    const held: Held = { resize, end }
    return held
  }

  #nextToGo(): () => void {
    const [[still, since] = []] = this.#arriving
    if (still && since !== undefined && performance.now() - since > longestPause) return still
    const fullest = [...this.#holders.values()].reduce((most, each) => (each.bytes > most.bytes ? each : most))
    const usual = fullest.bytes / fullest.things.size
    const [oldest = refuseBusy] = fullest.things.entries().find(([, bytes]) => bytes >= usual) ?? []
    return oldest
  }
}

/**
 * Counts each request for its network, with what arrives of it and with its answer until that is taken: beginning one costs
 * nothing, and neither does asking for much and taking nothing of it.
 */
export function holdRequests(heldBytes: HeldBytes, trustedProxies: TrustedProxies): MiddlewareHandler {
  return async (context, next) => {
    const { outgoing } = (context.env ?? {}) as Partial<HttpBindings>
    const held = heldBytes.hold(networkAt(context, trustedProxies), () => outgoing?.req.socket.destroy())
    context.set('held', held)
    try {
      held.resize(0)
      await next()
    } finally {
      // Whoever hangs up may have sent something that still waits here for its turn.
      if (!outgoing || outgoing.destroyed) held.end()
      else outgoing.once('close', held.end)
    }
    const { headers } = context.res
    const length = Number(headers.get('content-length') ?? 0)
    held.resize(headers.has(inPieces) ? Math.min(length || mostInPieces, mostInPieces) : length)
    headers.delete(inPieces)
  }
}

declare module 'hono' {
  interface ContextVariableMap {
    held: Held
  }
}
