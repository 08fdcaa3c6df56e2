/*
 * Turns a trade that awaits an answer into a review card with accept and decline. The row only
 * brings an id; the offer itself is read from the table's world on each render, and the answer
 * leaves as a ledger command.
 */
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { answerTo } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import { offerSummary } from '#model/rules/npcs/barter/trade-side.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { GoodsInTruth } from '#shell/review/goods-in-truth.tsx'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { participantName } from './participant-card.tsx'

/** An offer on the trading table that somebody of the world has to answer, in every list of requests. */
export function TradeReview(props: ReviewCardProps) {
  const { command } = useLedgerActions()
  const { table, row } = props
  const trade = findById(table.journal.world?.trades ?? [], row.id)
  // A trade that has left the world's list gets no card.
  if (!trade) return null
  const { id: tradeId, revision, left, right, awaitingId: actorId, note } = trade
  // The first side is the offerer's, so the awaited party holds the second: with the left purse
  // awaited, right is offered for left.
  const [own, other] = actorId === left.purseId ? [right, left] : [left, right]
  // The revision goes along with the answer, which ties the decision to the offer as it was read.
  const decide = (decision: 'accepted' | 'declined') =>
    command(answerTo(tradeId, { kind: 'trade-decision', tradeId, revision, actorId, decision }))
  return (
    <ReviewDecisionCard
      {...props}
      label="Barter"
      what={
        <>
          Offers {participantName(table, actorId)} <strong>{offerSummary(own)}</strong> for{' '}
          <strong>{offerSummary(other)}</strong>
        </>
      }
      approveLabel="Accept barter"
      onApprove={() => decide('accepted')}
      denyLabel="Decline offer"
      onDeny={() => decide('declined')}
      receiptLabel="Open Trading & Barter"
    >
      <GoodsInTruth sides={[own, other]} />
      {note && <p>“{note}”</p>}
      <ArrowLink href="/features/trading">Look at the goods, or make a counteroffer</ArrowLink>
    </ReviewDecisionCard>
  )
}
