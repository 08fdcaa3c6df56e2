/*
 * Builds the review card for a request to go to another map than the rest of the party. The
 * request is looked up by the id of the review row, and its mode decides what the card says: the
 * tally and time left of a vote, or a wait until the session ends. Both buttons go through one
 * answer function, which sends a resolve command for that request.
 */
import { answerTo } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ZoneRequest } from '#model/records/party/zone-request.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { placeKeyName } from '#model/rules/world/place-keys.ts'
import { zoneVoteTally } from '#model/rules/world/zone-votes.ts'
import { useTimely } from '#platform/while-seen.ts'
import { answerRequest } from '#shell/review/answer-request.ts'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { campaignNow } from '#storage/state/room-link.ts'

const requestOf = (table: CampaignTable | undefined, id: string) =>
  findById(table?.journal.world?.zoneRequests ?? [], id)

/** Somebody who wants to go where the others aren't. */
export function PartySplitReview(props: ReviewCardProps) {
  const { table, row, decided } = props
  const request = requestOf(table, row.id)
  // Runs before the early return, as hooks must, so it has to cope with a missing request. An
  // empty text stands for a request without a vote; isVote relies on that, and voteText never
  // returns an empty one.
  const vote = useTimely(() => (request?.mode === 'vote' ? voteText(request) : ''))
  if (!request || (request.status !== 'open' && !decided)) return null
  const { id: requestId, toMapId } = request
  const isVote = vote !== ''
  const { who } = row
  const destination = findById(readWorld(table.journal.world).maps, toMapId)?.name ?? 'another map'
  const answer = (action: 'approve' | 'reject' | 'decline') =>
    answerRequest(answerTo(requestId, { kind: 'zone-request-resolve', requestId, action }), {
      text: action === 'approve' ? `${who} split off to ${destination}.` : `${who} stays with the party.`,
      // Looks the request up again in the table it is given, since the request may have ended in
      // the meantime. Only a cancelled or unneeded one supplies its stored reason.
      reason: (now) => {
        const ended = requestOf(now, requestId)
        return ended?.status === 'cancelled' || ended?.status === 'not-needed' ? ended.reason : undefined
      },
    })
  return (
    <ReviewDecisionCard
      {...props}
      label="Party split"
      what={
        <>
          <strong>
            {who} <span className="arrow">→</span> {destination}
          </strong>{' '}
          <small>
            {isVote ? vote : `Wait until end of session · leaving ${placeKeyName(table, request.fromZone)}`}
          </small>
        </>
      }
      approveLabel={isVote ? 'Approve' : 'Apply'}
      onApprove={() => answer('approve')}
      denyLabel={isVote ? 'Reject' : 'Deny'}
      onDeny={() => answer(isVote ? 'reject' : 'decline')}
      receiptLabel="View groups"
    />
  )
}

function voteText(request: ZoneRequest): string {
  const { yes, no, waiting } = zoneVoteTally(request)
  const { deadline } = request
  // Rounds to the nearest minute: 90 seconds left give 2, and 20 seconds give 0. A deadline that
  // has passed gives 0 as well, not a negative number.
  const minutes = deadline === undefined ? 0 : Math.max(0, Math.round((deadline - campaignNow()) / 60_000))
  const until = deadline === undefined ? 'until the session ends' : `${minutes} min left`
  return `Party vote · ${yes} yes, ${no} no, ${waiting} waiting · ${until}`
}
