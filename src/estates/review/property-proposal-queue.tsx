import { useSeat, useTable } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { heldUpKinds } from '#model/rules/review/held-up.ts'
import { waitingReviews } from '#model/rules/review/review-queue.ts'
import type { ReviewKind } from '#model/rules/review/review-request.ts'
import { ReviewList } from '#shell/review/review-list.tsx'
import { useReviews } from '#shell/review/use-reviews.ts'

/** What waits for the DM at properties, in the order in which it is shown. */
const kinds: readonly ReviewKind[] = ['boarding', 'voyage', 'withdrawal', 'job', 'hire', ...heldUpKinds]

/** Everything that players ask for at the campaign's properties, for the DM to decide. */
export function PropertyProposalQueue() {
  const isDm = useSeat().role === 'dm'
  const table = useTable()
  return isDm && table ? <Proposals table={table} /> : null
}

function Proposals({ table }: { table: CampaignTable }) {
  const isProposal = ({ kind }: { kind: ReviewKind }) => kinds.includes(kind)
  const { rows, ...answers } = useReviews(table, isProposal)
  const ordered = rows.toSorted((a, b) => kinds.indexOf(a.item.kind) - kinds.indexOf(b.item.kind))
  return (
    <section className="grid gap-3" aria-labelledby="property-proposals">
      <h2 className="heading" id="property-proposals">
        Property proposals
      </h2>
      {!waitingReviews(table).some(isProposal) && (
        <p className="hint">No property work, hires or withdrawals awaiting review.</p>
      )}
      {rows.length > 0 && <ReviewList rows={ordered} {...answers} />}
    </section>
  )
}
