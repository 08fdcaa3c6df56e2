import type { Journey } from '../../records/party/journey.ts'
import { decisionText, type Teller, toldReason } from './answer.ts'

const isDecided = ({ status }: { readonly status: string }) => status !== 'pending' && status !== 'withdrawn'

/** A proposal that ended without the DM's review was taken back. */
const isTakenBack = ({ status, frozen, reason }: Journey) => status === 'cancelled' && !frozen && !reason

export const journeyAnswers: Teller = ({ table, isOwn }) =>
  (table.journal.world?.journeys ?? [])
    .filter((journey) => isOwn(journey.requestedBy) && journey.status !== 'proposed' && !isTakenBack(journey))
    .map(({ id, requestedBy: purseId, status, reason }) => {
      const text = decisionText('journey', status, toldReason(reason))
      return { id, status, purseId, text, href: '/maps' }
    })

export const groupAnswers: Teller = ({ table, isOwn }) =>
  (table.journal.world?.groupRequests ?? [])
    .filter((request) => isOwn(request.purseId) && isDecided(request))
    .map(({ id, purseId, status, reason }) => {
      const text = decisionText('group’s move', status, toldReason(reason))
      return { id, status, purseId, text, href: '/party?section=characters' }
    })

/** Players ask for dozens of moves in an evening: of each token, only the last one still matters. */
export const moveAnswers: Teller = ({ table, isOwn }) => {
  const own = (table.journal.world?.moveRequests ?? []).filter(({ purseId }) => isOwn(purseId))
  const latest = new Map(own.map((request) => [`${request.mapId}:${request.tokenId}`, request]))
  return [...latest.values()].filter(isDecided).map(({ id, purseId, mapId, toMapId, status, reason }) => {
    // What ended it says itself that it was cancelled.
    const text = status === 'cancelled' && reason ? `Your move: ${reason}` : decisionText('move', status, reason)
    return { id, status, purseId, text, href: `/maps?map=${encodeURIComponent(toMapId ?? mapId)}` }
  })
}

/**
 * Leaving the party for another place: the DM decides, or the others' votes do. Reasons are written for everybody, as in
 * "Ana stays with the party: the vote tied.": whoever asked reads only why.
 */
export const zoneAnswers: Teller = ({ table, isOwn }) =>
  (table.journal.world?.zoneRequests ?? [])
    .filter(({ purseId, status }) => isOwn(purseId) && status !== 'open' && status !== 'withdrawn')
    .map(({ id, purseId, status, reason }) => {
      const why = reason?.replace(/^[^:]+: /, '')
      const said = status === 'applied' ? 'You went your own way' : 'You stay with the party'
      const text =
        status === 'cancelled' || status === 'not-needed'
          ? decisionText('request to leave the party', 'cancelled', why)
          : [said, why].filter(Boolean).join(': ')
      return { id, status, purseId, text, href: '/maps' }
    })
