/*
 * Shows one planned property job in a review list and turns the reviewer's choice into a ledger
 * command. The row gives only the job's id: the job is read from the table's property operations
 * and then quoted for days, copper and materials. Those figures fill the list of terms, while
 * useChecks supplies both the checks to show and the approvedChecks that go into the answer. The
 * functions below the component read the table and return plain text for single lines.
 */
import { removedPurse } from '#model/records/characters/purse.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { answerTo } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { PropertyJob } from '#model/records/estates/property-job.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { jobQuote } from '#model/rules/estates/job-quote.ts'
import { standstill } from '#model/rules/estates/operating-readiness.ts'
import { materialsRemedy } from '#model/rules/estates/remedies.ts'
import { storedMaterial } from '#model/rules/estates/stage-materials.ts'
import { movement } from '#model/rules/review/review-rule.ts'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { PropertyJobCard } from '../work/property-job-card.tsx'
import { useChecks } from './use-checks.tsx'

/** Work that a player planned at a property, in every list of requests. */
export function WorkReview(props: ReviewCardProps) {
  const { command } = useLedgerActions()
  const { table, row } = props
  const job = findById(readPropertyOperations(table.journal.propertyOperations).jobs, row.id)
  // Called before the return for a missing job, because React needs the same hooks in the same
  // order on each render. So it has to accept an undefined job.
  const { checks, approvedChecks } = useChecks(job)
  // The row can name a job that the operations don't hold; nothing is drawn for it.
  if (!job) return null
  const quote = jobQuote(job)
  const pause = productionPause(table, job)
  // The stored amount is used twice: in the line of the material, and for the remedy below the
  // list, which appears as soon as one material falls short, as with 4 stored of 10 needed.
  const materials = quote.materials.map((needed) => ({
    ...needed,
    stored: storedMaterial(table, job, needed.materialKey),
  }))
  // The job as shown goes along as `before`, next to a copy with the new status. A denial carries
  // the approved checks too.
  const decide = (status: 'active' | 'denied') =>
    command(answerTo(job.id, { kind: 'estate-job', before: job, job: { ...job, status, approvedChecks } }))
  return (
    <ReviewDecisionCard
      {...props}
      row={{ ...row, ...movement(table, job.purseId, quote.copper, 'out') }}
      label="Property"
      approveLabel="Approve work"
      denyLabel="Deny work"
      onApprove={() => decide('active')}
      onDeny={() => decide('denied')}
      receiptLabel="View property"
    >
      <ul className="lines small work-terms">
        <li>
          <span>Time</span>
          <span>{timeText(table, job, quote.days)}</span>
        </li>
        <li>
          <span>Payer</span>
          <span>
            {findById(table.purses, job.purseId)?.name ?? removedPurse}
            {quote.copper > 0 ? ', as the work goes on' : ', with nothing to pay'}
          </span>
        </li>
        {materials.map(({ materialKey, quantity, stored }) => (
          <li key={materialKey}>
            <span>{materialName(table, materialKey)}</span>
            <span>
              {quantity} needed, {stored} stored
            </span>
          </li>
        ))}
        {pause && (
          <li>
            <span>Production</span>
            <span>Stands still, since {pause}</span>
          </li>
        )}
      </ul>
      {materials.some(({ quantity, stored }) => stored < quantity) && <p className="small hint">{materialsRemedy}</p>}
      {checks}
      <PropertyJobCard job={job} review />
    </ReviewDecisionCard>
  )
}

/** "4 days: 2 hired workers, Ana 50%". */
function timeText({ purses }: CampaignTable, { paidWorkers, assignments }: PropertyJob, days?: number): string {
  // Compared with undefined, so that a quote of 0 days is still written as a figure.
  if (days === undefined) return 'Nobody is planned to work on it'
  // Hired workers come first and are left out at 0. An assignment whose purse is gone keeps its
  // share, under "Somebody".
  const workers = [
    ...(paidWorkers > 0 ? [countOf(paidWorkers, 'hired worker')] : []),
    ...assignments.map(({ purseId, share }) => `${findById(purses, purseId)?.name ?? 'Somebody'} ${share}%`),
  ]
  return `${countOf(days, 'day')}: ${workers.join(', ')}`
}

/** Why days would pass without a stroke of work, however many come to do it. */
function productionPause(
  { holdings, journal }: CampaignTable,
  { propertyId, recipe }: PropertyJob,
): string | undefined {
  const operations = readPropertyOperations(journal.propertyOperations)
  const site = operations.sites.find((each) => each.propertyId === propertyId)
  // A recipe without output, or a property without a site, has no production to pause, so the line
  // is left out.
  if (!recipe.output || !site) return undefined
  return standstill(operations, journal.finance?.rules ?? [], site, findById(holdings, propertyId))
}

/**
 * Falls back to the key, so that a material missing from the list can still be told apart.
 */
function materialName({ journal }: CampaignTable, materialKey: string): string {
  const { materials } = readPropertyOperations(journal.propertyOperations)
  return materials.find(({ key }) => key === materialKey)?.name ?? materialKey
}
