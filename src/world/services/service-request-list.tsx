/*
 * Shows the service requests that still wait and the last few that were decided. Both come from
 * one filtered list of orders, narrowed to the viewer's own purses unless the viewer is the DM.
 * The DM gets review cards to decide with, while a player gets a card for each own request with a
 * button to withdraw it. With `decidedOnly` the waiting ones are left out and only the decided
 * lines remain.
 */
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { aroundNames } from '#model/base/text.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ServiceOrder } from '#model/records/places/service-order.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { ReviewList } from '#shell/review/review-list.tsx'
import { useReviews } from '#shell/review/use-reviews.ts'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { RequestFacts, requestTitle } from './service-request-review.tsx'
import './services.css'

/**
 * One wording for the section's label, its heading and the folded summary, so they can't drift
 * apart.
 */
const recently = 'Recently decided service requests'

/** The services that wait for the DM, and what became of the last ones: for a player, only the own. */
export function ServiceRequestList({ decidedOnly = false }: { decidedOnly?: boolean }) {
  // Both hooks must run before the early return below, since React needs the same hooks in the
  // same order on every render.
  const table = useTable()
  const { role, purseIds } = useSeat()
  const dm = role === 'dm'
  if (!table) return null
  // The history is searched, not the present status: an order that was once requested stays in the
  // list after its decision, and one that never had to ask stays out.
  const requests = readServices(table.journal.services).orders.filter(
    ({ history, purseId }) =>
      history.some(({ status }) => status === 'requested') && (dm || purseIds.includes(purseId)),
  )
  const pending = requests.filter(({ status }) => status === 'requested')
  // Decided means any status other than requested. The last five are taken in stored order and
  // then reversed: of A to G, this keeps C to G and shows G first. The order is that of the list,
  // not of the moment of deciding.
  const decided = requests
    .filter(({ status }) => status !== 'requested')
    .slice(-5)
    .toReversed()
  // With `decidedOnly`, requests that are still waiting don't keep the section alive; it needs at
  // least one decided line.
  if (requests.length === 0 || (decidedOnly && decided.length === 0)) return null
  const decidedLines = decided.map((order) => <DecidedRequest key={order.id} table={table} order={order} />)
  if (decidedOnly) {
    return (
      <section aria-label={recently}>
        <h3 className="caps">{recently}</h3>
        {decidedLines}
      </section>
    )
  }
  // Coach bookings count as pending in the heading, but the DM gets them as plain lines without
  // buttons, because the decision is made on the journey request. A player sees them as ordinary
  // requests.
  return (
    <section aria-label="Service requests" className="service-part">
      <h3 className="caps">Service requests · {pending.length} pending</h3>
      <p className="small hint">
        {dm
          ? 'Approving a service request reruns every check, charges the payer once and consumes any components. Denying moves nothing. Effects are recorded only: edit sheets yourself.'
          : 'Requests wait here for the DM. Nothing is charged until the DM approves.'}
      </p>
      {dm ? (
        <>
          <WaitingServices table={table} />
          {pending
            .filter(({ terms }) => terms.route)
            .map((order) => (
              <p key={order.id} className="small">
                {requestTitle(order)} · {payerOf(table, order)} · {formatCopper(order.terms.priceCopper)} · A coach
                booking is decided as a journey: approve or deny its journey request.
              </p>
            ))}
        </>
      ) : (
        pending.map((order) => <OwnRequest key={order.id} table={table} order={order} />)
      )}
      {decided.length > 0 && (
        <Disclosure summary={recently} variant="inline">
          {decidedLines}
        </Disclosure>
      )}
    </section>
  )
}

function WaitingServices({ table }: { table: CampaignTable }) {
  // The shared reviews are narrowed to services, so the cards here are the ones that other review
  // lists use. Without rows the component returns false, which React draws as nothing.
  const reviews = useReviews(table, ({ kind }) => kind === 'service')
  return reviews.rows.length > 0 && <ReviewList {...reviews} />
}

/** What a player asked for, and can still take back. */
function OwnRequest({ table, order }: { table: CampaignTable; order: ServiceOrder }) {
  const { id, terms } = order
  // Each request has its own command form, so withdrawing one disables only its own button and
  // shows a failure beside the request concerned.
  const { isBusy, error, notice, send } = useCommandForm({
    done: 'Request withdrawn.',
    failed: "That didn't work. Nothing changed.",
  })
  // The withdrawal sends the order along as `before`, which states what the player was looking at
  // when pressing the button.
  return (
    <article aria-label={`Service request ${terms.offer.name}`} className="service-commission">
      <h4 className="name">
        {aroundNames(requestTitle(order))} · {formatCopper(terms.priceCopper)}
      </h4>
      <RequestFacts table={table} order={order} />
      <p className="small hint">Waiting for the DM. Nothing has been charged.</p>
      <Button
        variant="secondary"
        className="justify-self-start"
        disabled={isBusy}
        onClick={() => void send(() => ({ kind: 'service-cancel', orderId: id, before: order }))}
      >
        Withdraw request
      </Button>
      <FormMessages error={error} notice={notice} />
    </article>
  )
}

/**
 * Takes the payer's present name from the table, so a renamed purse shows its new name on old
 * orders too.
 */
const payerOf = ({ purses }: CampaignTable, { purseId }: ServiceOrder) =>
  findById(purses, purseId)?.name ?? 'A character'

function DecidedRequest({ table, order }: { table: CampaignTable; order: ServiceOrder }) {
  // The line names the offer and the payer but not the item or the beneficiaries, which
  // `requestTitle` would add.
  const { status, terms, message } = order
  return (
    <p className="small">
      <Badge>{status}</Badge> {aroundNames(`${terms.offer.name} · ${payerOf(table, order)}`)} ·{' '}
      {formatCopper(terms.priceCopper)} · {message}
    </p>
  )
}
