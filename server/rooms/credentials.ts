import { timingSafeEqual } from 'node:crypto'
import type { SeatCredential } from '#contract/rooms/room-answers.ts'
import type { KeyedHash } from '../keyed-hash.ts'
import type { Seat } from './room.ts'

type Secured = Pick<Seat, 'code' | 'id' | 'version'>

/** A seat's secret. It is the same for every device of the seat, and none of it is stored. */
export function seatToken(hash: KeyedHash, { code, id, version }: Secured): string {
  return `${id}.${hash('seat', `${code} ${id} ${version}`)}`
}

/** A seat's secret is renewed when somebody leaves it or comes back. Beyond so many times it counts as a stranger's. */
const mostVersions = 15

/** Which secret of the seat it claims this server gave for a token; undefined where it gave none. */
export function signedVersion(hash: KeyedHash, { code, token }: SeatCredential): number | undefined {
  const id = claimedSeatId(token)
  for (let version = 1; version <= mostVersions; version += 1)
    if (sameSecret(token, seatToken(hash, { code, id, version }))) return version
  return undefined
}

/** Lets somebody who was sent away come back, once: whoever uses it raises the seat's version. */
export function invitationTo(hash: KeyedHash, { code, id, version }: Secured): string {
  return `${id}.${hash('invitation', `${code} ${id} ${version}`)}`
}

/** The seat that a token or an invitation claims to be for. */
export function claimedSeatId(token: string): string {
  return token.slice(0, Math.max(0, token.lastIndexOf('.')))
}

export function sameSecret(given: string, expected: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(expected)]
  return a.length === b.length && timingSafeEqual(a, b)
}
