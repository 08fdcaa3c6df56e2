/*
 * Draws the card on which a token's move is approved or denied, and sends the answer. The request
 * is found by the row's id; map and token are looked up from it and may be gone by now, so every
 * text has a fallback.
 */
import { answerTo } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { answerRequest } from '#shell/review/answer-request.ts'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { squareName } from '../tokens/token-look.ts'

/**
 * Accepts a missing table too, and then finds nothing.
 */
const requestOf = (table: CampaignTable | undefined, id: string) =>
  findById(table?.journal.world?.moveRequests ?? [], id)

/** A token that its player wants elsewhere. */
export function MoveReview(props: ReviewCardProps) {
  const { table, row, decided } = props
  const request = requestOf(table, row.id)
  // A request that is no longer pending stays visible only if it was decided here, so that the
  // card can still show its receipt.
  if (!request || (request.status !== 'pending' && !decided)) return null
  const { id: requestId, mapId, tokenId, after, toMapId } = request
  const { maps } = readWorld(table.journal.world)
  const map = findById(maps, mapId)
  const token = findById(map?.tokens ?? [], tokenId)
  // An empty reason is falsy and spreads to nothing, so the command carries no `reason` at all.
  const answer = (approve: boolean, reason = '') =>
    answerRequest(
      answerTo(requestId, {
        kind: 'map-move-request-review',
        requestId,
        approve,
        ...(reason && { reason }),
      }),
      {
        text: approve ? `${token?.label ?? 'The token'} moved.` : 'Move denied.',
        // Looks the request up again in the table as it is by then: if it ended as cancelled
        // instead, its own reason is given.
        reason: (now) => {
          const ended = requestOf(now, requestId)
          return ended?.status === 'cancelled' ? ended.reason : undefined
        },
      },
    )
  return (
    <ReviewDecisionCard
      {...props}
      label="Token move"
      what={
        <>
          Move {token ? <strong>{token.label}</strong> : 'a token'}{' '}
          {toMapId === undefined
            ? `on ${map?.name ?? 'a map'} to ${squareName(after)}`
            : `from ${map?.name ?? 'a map'} to ${findById(maps, toMapId)?.name ?? 'another map'}`}
        </>
      }
      approveLabel="Approve move"
      onApprove={() => answer(true)}
      denyReason="optional"
      onDeny={(reason) => answer(false, reason)}
      receiptHref={map ? `/maps?map=${encodeURIComponent(toMapId ?? mapId)}` : '/maps'}
      receiptLabel="Open the map"
    />
  )
}
