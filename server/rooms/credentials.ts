import { timingSafeEqual } from 'node:crypto'
import type { KeyedHash } from '../keyed-hash.ts'
import type { Seat } from './room.ts'

type Secured = Pick<Seat, 'code' | 'id' | 'version'>

/** A seat's secret. It is the same for every device of the seat, and none of it is stored. */
export function seatToken(hash: KeyedHash, { code, id, version }: Secured): string {
  return `${id}.${hash('seat', `${code} ${id} ${version}`)}`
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
