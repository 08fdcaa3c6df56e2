import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { answerTo } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf, roundFigures } from '#model/base/text.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import type { Voyage } from '#model/records/fleet/voyage.ts'
import { remedied, withRemedy } from '#model/rules/estates/remedies.ts'
import { voyageObstacle } from '#model/rules/fleet/voyage-readiness.ts'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { useVoyageTerms } from '../ships/voyages/voyage-terms.tsx'
import { voyageDays } from '../ships/voyages/voyage-days.ts'

const voyageOf = ({ table, row }: ReviewCardProps) => findById(readFleet(table.journal.fleet).voyages, row.id)

/** A voyage that a player proposed, in every list of requests. The ship departs with the DM's yes. */
export function VoyageReview(props: ReviewCardProps) {
  const voyage = voyageOf(props)
  return voyage && <Proposal {...props} voyage={voyage} />
}

function Proposal({ row: { copper: _, ...row }, voyage, ...props }: ReviewCardProps & { voyage: Voyage }) {
  const { command } = useLedgerActions()
  const { planned, field } = useVoyageTerms(voyage)
  const { id, budgetCopper, routeNotes } = voyage
  const decide = (decided: Voyage) => command(answerTo(id, { kind: 'ship-voyage', before: voyage, voyage: decided }))
  return (
    <ReviewDecisionCard
      {...props}
      row={row}
      label="Ships"
      what={`${row.what.replace(/^Voyage/, 'Proposed voyage')} · ${countOf(voyageDays(planned.durationMinutes), 'day')}`}
      approveLabel="Approve voyage"
      denyLabel="Deny voyage"
      onApprove={() => decide({ ...planned, status: 'active' })}
      onDeny={() => decide({ ...voyage, status: 'denied' })}
      receiptLabel="View ship"
    >
      <p>Budget {formatCopper(budgetCopper)}.</p>
      {field}
      {routeNotes && <p className="say">{routeNotes}</p>}
    </ReviewDecisionCard>
  )
}

/** What follows where a voyage doesn't go on by itself once its obstacle is gone. */
const nextAfter: ReadonlyMap<string, string> = new Map([
  // Whoever repairs a ship that can't sail takes it to a port, and the voyage ends there.
  [remedied('Repair disabled hull, helm or movement components first.'), ''],
  // A new captain has to be named.
  [remedied('An unattended voyage needs an active, paid captain with manager authority.'), ' Then resume the voyage.'],
])

/** A ship that stopped at sea. What only takes money goes on from here. */
export function HeldVoyageReview(props: ReviewCardProps) {
  const voyage = voyageOf(props)
  return voyage && <Stranded {...props} voyage={voyage} />
}

function Stranded({ voyage, ...props }: ReviewCardProps & { voyage: Voyage }) {
  const { command } = useLedgerActions()
  const { planned, field } = useVoyageTerms(voyage)
  const obstacle = useLedgerValue((table) => {
    const vessel = readFleet(table.journal.fleet).vessels.find(({ propertyId }) => propertyId === voyage.propertyId)
    return vessel && voyageObstacle(table, vessel, planned)
  })
  const next = obstacle && (nextAfter.get(obstacle) ?? ' The voyage then goes on by itself.')
  return (
    <ReviewDecisionCard
      {...props}
      label="Ships"
      approveLabel="Resume voyage"
      endsAs="resolved"
      onApprove={() => command({ kind: 'ship-voyage', before: voyage, voyage: { ...planned, status: 'active' } })}
      {...(obstacle && { approveBlocked: withRemedy(obstacle) + next })}
      receiptLabel="View ship"
    >
      <div className="grid gap-2">
        {!obstacle && <p>{roundFigures(voyage.message)}</p>}
        {field}
      </div>
    </ReviewDecisionCard>
  )
}
