import type { Context } from 'hono'
import { seatHeader } from '#contract/call-server.ts'
import type { SeatCredential } from '#contract/rooms/room-answers.ts'
import { seat as seatSchema } from '#contract/rooms/room-inputs.ts'
import { parseOrRefuse } from '#model/base/refusal.ts'
import type { KeyedHash } from '../keyed-hash.ts'
import { signedVersion } from './credentials.ts'

/** The seat that a request shows in its headers. One that can't be any is refused before anything is worked out from it. */
export function shownSeat({ req }: Context): SeatCredential | undefined {
  const [token, code = req.param('code')] = req.header(seatHeader)?.split(' ').toReversed() ?? []
  return code === undefined || token === undefined ? undefined : parseOrRefuse(seatSchema, { code, token })
}

/**
 * The seat that a request speaks for, by this server's own signature: without the database, and before anything of it has
 * arrived. Whatever is asked without it can't be at its room's cost. Whoever has lost their seat since still proves it, and
 * waits for themselves in that seat's line.
 */
export function provenSeat(hash: KeyedHash, context: Context): SeatCredential | undefined {
  const seat = shownSeat(context)
  return seat && signedVersion(hash, seat) !== undefined ? seat : undefined
}
