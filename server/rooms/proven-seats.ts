import type { Context, MiddlewareHandler } from 'hono'
import { LRUCache } from 'lru-cache'
import { seatHeader } from '#contract/call-server.ts'
import type { SeatCredential } from '#contract/rooms/room-answers.ts'
import type { KeyedHash } from '../keyed-hash.ts'
import { signedVersion } from './credentials.ts'

/** Whoever was refused for their seat counts for their network for so long: that may have been for a while only. */
const lostTime = 10 * 60_000

/** Of those about whom something is remembered, the latest: however many come, memory has room for them. */
export const mostRemembered = 10_000

/** The seat that a request shows in its headers. */
export function shownSeat({ req }: Context): SeatCredential | undefined {
  const [token, code = req.param('code')] = req.header(seatHeader)?.split(' ').toReversed() ?? []
  return code === undefined || token === undefined ? undefined : { code, token }
}

/**
 * Tells which requests come from a room, by this server's own signature: without the database, and before anything of
 * them has arrived. Whatever is asked without it can't be at the room's cost.
 */
export class ProvenSeats {
  readonly #hash: KeyedHash
  /** What was given to those who have lost their seat since is signed all the same. */
  readonly #lost = new LRUCache<string, true>({ max: mostRemembered, ttl: lostTime })

  constructor(hash: KeyedHash) {
    this.#hash = hash
  }

  /** The room that a request speaks for; nothing where it proves none. */
  roomOf(context: Context): string | undefined {
    const seat = shownSeat(context)
    return seat && !this.#lost.has(seat.token) && signedVersion(this.#hash, seat) !== undefined ? seat.code : undefined
  }

  /** Hears how rooms answer: with 403 only to whoever has no seat there any more. */
  readonly watch: MiddlewareHandler = async (context, next) => {
    await next()
    if (context.res.status !== 403 || this.roomOf(context) === undefined) return
    const { token = '' } = shownSeat(context) ?? {}
    this.#lost.set(token, true)
  }
}
