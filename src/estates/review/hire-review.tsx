/*
 * Puts a proposed employee before the DM with wage, authority and notes, and turns approval or
 * denial into one ledger command. The price is taken off the row and the wage per period is
 * written into the card's headline instead.
 */
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { answerTo } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { periodText } from '#model/base/text.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { reviewLink } from '#model/rules/review/review-queue.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { managerTerms } from '../staff/manager-terms.ts'

/** Somebody whom a player wants to hire for a property, in every list of requests. */
export function HireReview({ table, row: { copper: _, ...row }, ...props }: ReviewCardProps) {
  const { command } = useLedgerActions()
  const staff = findById(readPropertyOperations(table.journal.propertyOperations).staff, row.id)
  // A row whose employee isn't in the operations draws nothing.
  if (!staff) return null
  const { id, wageCopper, periodDays, notes } = staff
  // Both answers send the same record with another status, so wage, duties and notes stay as
  // proposed. answerTo binds the command to the employee's id.
  const decide = (status: 'active' | 'denied') =>
    command(answerTo(id, { kind: 'estate-staff', before: staff, staff: { ...staff, status } }))
  // Falls back to the list of properties where the row has no link of its own.
  const link = reviewLink(row) ?? '/features/properties'
  const authority = managerTerms(staff)
  return (
    <ReviewDecisionCard
      {...props}
      row={row}
      label="Hire"
      what={`${row.what} · ${formatCopper(wageCopper)} per ${periodText(periodDays)}`}
      approveLabel="Approve hire"
      denyLabel="Deny hire"
      onApprove={() => decide('active')}
      onDeny={() => decide('denied')}
      receiptLabel="View staff"
    >
      {authority && <p>{authority}</p>}
      {notes && <p className="say">{notes}</p>}
      <TextLink href={link}>Review this property's staff and manager permissions</TextLink>
    </ReviewDecisionCard>
  )
}
