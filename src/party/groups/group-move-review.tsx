/*
 * Shows a request to move a group as a review card, and sends the answer as a ledger command. The
 * row only names the request: the request itself is looked up in the journal at each drawing, so
 * the card follows the table.
 */
import { useState } from 'react'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { answerTo } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { placePath } from '#model/rules/party/group-summaries.ts'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { GroupBadge } from './group-marks.tsx'

/** A group that its players want elsewhere. */
export function GroupMoveReview(props: ReviewCardProps) {
  const { command } = useLedgerActions()
  // Starts ticked, and goes out only with a denial, next to the reason. An approval carries
  // neither.
  const [showToPlayer, setShowToPlayer] = useState(true)
  const { table, row } = props
  const request = findById(table.journal.world?.groupRequests ?? [], row.id)
  // A row whose request is no longer in the journal draws nothing. The hooks stand above this
  // return because React needs the same ones at each drawing.
  if (!request) return null
  const group = groupBadge(table, request.groupId)
  // Both answers spread this and add approve, so they can't come to name different requests.
  const review = { kind: 'party-group-request-review', requestId: request.id } as const
  return (
    <ReviewDecisionCard
      {...props}
      label="Group move"
      what={
        <>
          <GroupBadge {...group} /> Move <strong>{group.name}</strong> to{' '}
          {placePath(table, request.locationId) || 'a place'}
        </>
      }
      approveLabel="Approve move"
      onApprove={() => command(answerTo(request.id, { ...review, approve: true }))}
      denyLabel="Deny request"
      denyReason="optional"
      denyExtra={
        <CheckboxRow label="Show the reason to the player" checked={showToPlayer} onChange={setShowToPlayer} />
      }
      onDeny={(text) => command(answerTo(request.id, { ...review, approve: false, reason: { text, showToPlayer } }))}
      receiptLabel="View groups"
    >
      {request.message && <p>“{request.message}”</p>}
    </ReviewDecisionCard>
  )
}
