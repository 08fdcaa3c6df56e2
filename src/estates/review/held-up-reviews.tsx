/*
 * Cards on which the DM answers what has come to a stop at a property: goods, standing orders,
 * letters, work, dues and setup. A card finds its record in the table by what the review row
 * names, and wraps it in a ReviewDecisionCard. Answers become ledger commands: shipments and
 * letters are named by id, while orders, jobs and rentals are sent whole, as they were read
 * (before) and as they should become. Setup sends nothing from here and leaves the answer to its
 * prompt.
 */
import { useState } from 'react'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { PropertyJob } from '#model/records/estates/property-job.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import { readTradeEconomy } from '#model/records/trade/trade-economy.ts'
import { setupAwaitedBy } from '#model/rules/estates/properties-awaiting-setup.ts'
import { withRemedy } from '#model/rules/estates/remedies.ts'
import { reviewLink } from '#model/rules/review/review-queue.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { spendsMoney } from '../letters/order-text.ts'
import { OrderWords } from '../letters/order-words.tsx'
import { resumedOrder } from '../managers.ts'
import { PropertyArrears } from '../operations/property-arrears.tsx'
import { PropertySetupPrompt } from '../operations/property-setup-prompt.tsx'
import { ShipArrearsForm } from '../ships/ship-expenses.tsx'
import { PropertyJobCard } from '../work/property-job-card.tsx'
import { useChecks } from './use-checks.tsx'

/** Goods that nobody could take in: they come again, or the DM gives them to their owner. */
export function DeliveryReview(props: ReviewCardProps) {
  const { command } = useLedgerActions()
  const shipment = findById(readPropertyOperations(props.table.journal.propertyOperations).shipments, props.row.id)
  // Without a shipment of that id there is nothing to answer, so no card is drawn. The hook stands
  // above this return, since React needs the same hooks in the same order at each rendering.
  if (!shipment) return null
  const { id: shipmentId, message } = shipment
  // Called while rendering, this gives back the click handler, so nothing is sent before a click.
  // A retry goes out with override false, a return of the goods with override true.
  const end = (action: 'retry' | 'return') => () =>
    command({ kind: 'estate-shipment', shipmentId, action, override: action === 'return' })
  return (
    <ReviewDecisionCard
      {...props}
      label="Delivery"
      endsAs="resolved"
      approveLabel="Retry delivery"
      onApprove={end('retry')}
      otherAnswers={[{ label: 'Retrieve goods', onAnswer: end('return') }]}
      receiptLabel="View deliveries"
    >
      <p>{withRemedy(message)}</p>
    </ReviewDecisionCard>
  )
}

/** What a manager was to do again and again, and couldn't. */
export function OrderReview(props: ReviewCardProps) {
  const { command } = useLedgerActions()
  const names = orderNames(props.table)
  const order = findById(names.operations.standingOrders, props.row.id)
  // Undefined until the DM changes the field, so the order's stored cap shows through until then,
  // even if it changes meanwhile. A cap of 0 counts as an answer, since ?? passes over undefined
  // and null alone: with 5 stored, 900 gives 900 and 0 gives 0.
  const [cap, setCap] = useState<number>()
  if (!order) return null
  const budgetCopper = cap ?? order.budgetCopper
  // The order as it would go on, possibly under another manager. The card words this one, so the
  // DM reads what approving will send. The cap is laid over it last, and so the field has the
  // final say.
  const resumed = { ...resumedOrder(names.operations, order), budgetCopper }
  // Both answers keep the cap from the field. Leaving it paused builds on the stored order, not on
  // the resumed one, so a manager picked for resuming isn't written then.
  const end = (active: boolean) => () =>
    command({ kind: 'estate-order', before: order, order: active ? resumed : { ...order, budgetCopper, active } })
  return (
    <ReviewDecisionCard
      {...props}
      label="Standing order"
      endsAs="resolved"
      approveLabel="Resume order"
      onApprove={end(true)}
      otherAnswers={[{ label: 'Leave it paused', onAnswer: end(false) }]}
      receiptLabel="View orders"
    >
      <OrderWords of={resumed} names={names} />
      <p>{withRemedy(order.receipt)}</p>
      {spendsMoney(order.order) && (
        <div className="max-w-60 pt-2">
          <CoinAmountField label="Order spending cap (copper)" value={budgetCopper} onChange={setCap} />
        </div>
      )}
    </ReviewDecisionCard>
  )
}

/** An order that came to nothing. Whoever wrote it writes another one. */
export function LetterReview(props: ReviewCardProps) {
  const { command } = useLedgerActions()
  const names = orderNames(props.table)
  const letter = findById(names.operations.letters, props.row.id)
  if (!letter) return null
  // A letter has nothing to resume, so there is one answer, which cancels it by its id.
  return (
    <ReviewDecisionCard
      {...props}
      label="Letter"
      endsAs="resolved"
      approveLabel="Close letter"
      onApprove={() => command({ kind: 'estate-letter-cancel', letterId: letter.id })}
      receiptLabel="View letters"
    >
      <OrderWords of={letter} names={names} />
      <p>{withRemedy(letter.receipt)}</p>
    </ReviewDecisionCard>
  )
}

/** Work that can't go on. It is tried again every day, unless the DM pauses it. */
export function HeldWorkReview(props: ReviewCardProps) {
  const { command } = useLedgerActions()
  const job = findById(readPropertyOperations(props.table.journal.propertyOperations).jobs, props.row.id)
  // Runs before the job is known to exist, as hooks must; useChecks accepts undefined and then
  // asks for no checks.
  const { checks, approvedChecks } = useChecks(job)
  if (!job) return null
  // Lays the decided fields over the job and leaves the rest as it was read. Resuming writes the
  // status and the answer about checks; pausing writes the status alone, so the box's tick is not
  // kept then.
  const goOn = (decided: Partial<PropertyJob>) => () =>
    command({ kind: 'estate-job', before: job, job: { ...job, ...decided } })
  return (
    <ReviewDecisionCard
      {...props}
      label="Work"
      endsAs="resolved"
      approveLabel="Resume work"
      onApprove={goOn({ status: 'active', approvedChecks })}
      otherAnswers={[{ label: 'Leave it paused', onAnswer: goOn({ status: 'paused' }) }]}
      receiptLabel="View work"
    >
      <div className="grid gap-2">
        <PropertyJobCard job={job} review />
        {checks}
        <PropertyLink {...props} />
      </div>
    </ReviewDecisionCard>
  )
}

/** What a property owes, and why its tenant pays nothing. */
export function DuesReview(props: ReviewCardProps) {
  const { command } = useLedgerActions()
  const { propertyId = '' } = props.row
  const { holdings, journal } = props.table
  // Vessels and rentals name their property by propertyId, while the holding is found by its own
  // id.
  const isHere = (one: { propertyId: string }) => one.propertyId === propertyId
  const holding = findById(holdings, propertyId)
  const vessel = readFleet(journal.fleet).vessels.find(isHere)
  const rental = readPropertyOperations(journal.propertyOperations).rentals.find(isHere)
  // Falsy without an active tenancy, and spreading that into the card adds no props, so no
  // approval is offered from here. With an active one, pausing it is what the DM approves.
  const pause = rental?.active && {
    approveLabel: 'Pause the tenancy',
    // Changes active alone, so the terms of the tenancy stay in the record.
    onApprove: () => command({ kind: 'estate-rent', before: rental, rental: { ...rental, active: false } }),
  }
  return (
    <ReviewDecisionCard {...props} {...pause} label="Upkeep" endsAs="resolved" receiptLabel="View property">
      <div className="grid justify-items-start gap-2">
        <PropertyArrears propertyId={propertyId} />
        {holding && vessel && vessel.arrearsCopper > 0 && <ShipArrearsForm holding={holding} vessel={vessel} />}
        <PropertyLink {...props} />
      </div>
    </ReviewDecisionCard>
  )
}

/** A bought property of which its owner reads that it awaits the DM. */
export function SetupReview(props: ReviewCardProps) {
  const { table, row } = props
  const holding = findById(table.holdings, row.id)
  // The row's id is the holding's own here. Without a holding, or with nothing awaited, the card
  // still stands, but without the prompt.
  const need = holding && setupAwaitedBy(table, holding)
  return (
    <ReviewDecisionCard {...props} label="Property" receiptLabel="View property">
      {need && <PropertySetupPrompt need={need} state={readPropertyOperations(table.journal.propertyOperations)} />}
    </ReviewDecisionCard>
  )
}

function PropertyLink({ row }: Pick<ReviewCardProps, 'row'>) {
  return <ArrowLink href={reviewLink(row) ?? ''}>Open {row.who}</ArrowLink>
}

/**
 * Gathers what OrderWords takes as names. The order and letter cards also look up their own record
 * in these operations, so the record and the names around it come from one reading of the journal.
 */
const orderNames = ({ journal, stock }: CampaignTable) => ({
  operations: readPropertyOperations(journal.propertyOperations),
  economy: readTradeEconomy(journal.tradeEconomy),
  stock,
})
