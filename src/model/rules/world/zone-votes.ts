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

/** What the others' votes come to by now; a party that nobody else plays in has nothing against it. */
export function zoneVoteOutcome(
  { seatId, votes = [], majority, deadline }: Pick<ZoneRequest, 'seatId' | 'votes' | 'majority' | 'deadline'>,
  now: number,
): 'pass' | 'fail' | 'open' {
  const others = votes.filter((entry) => entry.seatId !== seatId)
  const { yes, no, waiting } = zoneVoteTally({ votes: others })
  const isOver = waiting === 0 || (deadline !== undefined && now >= deadline)
  if (others.length === 0) return 'pass'
  if (majority === 'unanimous') {
    if (no > 0) return 'fail'
    if (waiting === 0) return 'pass'
    return isOver ? 'fail' : 'open'
  }
  if (yes > no + waiting) return 'pass'
  if (yes + waiting <= no) return 'fail'
  if (!isOver) return 'open'
  return yes > no ? 'pass' : 'fail'
}
