/*
 * Sorts the entries of a vote list by answer: null counts as waiting, and a missing list gives
 * three zeros.
 */
import type { ZoneRequest } from '../../records/party/zone-request.ts'

/** How a vote stands. */
export function zoneVoteTally({ votes = [] }: Pick<ZoneRequest, 'votes'>): {
  yes: number
  no: number
  waiting: number
} {
  const count = (vote: 'yes' | 'no' | null) => votes.filter((entry) => entry.vote === vote).length
  return { yes: count('yes'), no: count('no'), waiting: count(null) }
}
