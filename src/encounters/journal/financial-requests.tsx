/*
 * Chooses one of three views of the same requests by the seat's role and, for the DM, by
 * reviewOnly. Each view takes its rows from requestsIn, works out which one the address leads to,
 * and hands them to RequestList. The DM's full view also keeps the cards to decide on above the
 * history and can open the payment form in a sheet; a player's view has the form standing below
 * the list.
 */
import { Plus } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { useChanged } from '#platform/use-changed.ts'
import { GroupMoves } from '#party/groups/group-moves.tsx'
import { accountsToChoose } from '#shell/accounts-to-choose.ts'
import { FinanceReadinessNotice } from '#shell/finance-readiness-notice.tsx'
import { loanRequestAnchorId } from '#shell/links/anchors.ts'
import { ReviewList } from '#shell/review/review-list.tsx'
import { useReviews } from '#shell/review/use-reviews.ts'
import { JourneyRequests } from '#tabletop/travel/journey-requests.tsx'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { RowsWithSheet } from '#ui/lists/rows-with-sheet.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { paymentFormId, PaymentRequestForm } from './payment-request-form.tsx'
import { RequestList, requestsIn, useLinkedRequest } from './request-list.tsx'

interface FinancialRequestsProps {
  /** Beside a list of all that waits: only what was decided. */
  reviewOnly?: boolean
  /** The requests of other parts of the application. */
  children?: ReactNode
}

/** The payments and loans that players ask for: the DM decides them, players follow theirs. */
export function FinancialRequests({ reviewOnly = false, children }: FinancialRequestsProps) {
  const table = useTable()
  const { role } = useSeat()
  if (!table) return null
  // The role is asked before reviewOnly, so a player gets their own requests whatever that flag
  // says. Without a table nothing is drawn at all.
  if (role !== 'dm') return <OwnRequests table={table}>{children}</OwnRequests>
  return reviewOnly ? (
    <DecidedRequests table={table}>{children}</DecidedRequests>
  ) : (
    <WaitingRequests table={table}>{children}</WaitingRequests>
  )
}

interface RequestsProps {
  table: CampaignTable
  children: ReactNode
}

/**
 * The DM's section and the player's fold share this anchor, so one link serves both seats. Only
 * one of the two is ever rendered here, which keeps the id unique.
 */
const inboxId = 'review-inbox'

/** What the DM reads about requests. */
export const approvalText =
  'Review character spending requests and loan applications. Approving a payment deducts the requested coins from that character’s purse; approving a loan fills it. Permitted shop purchases use Buy in the Market.'

/** What waits for the DM, and folded below it all that was ever asked. */
function WaitingRequests({ table, children }: RequestsProps) {
  const seat = useSeat()
  // The DM sees the requests of every purse, so nothing is held back here.
  const all = requestsIn(table, () => true)
  const pending = all.filter(({ status }) => status === 'pending').length
  // What is decided here stays until the screen is left.
  const reviews = useReviews(table, ({ key }) => all.some((request) => request.key === key))
  // These keys do two jobs. RequestList leaves the anchor off its copies of them, since the same
  // id would otherwise stand twice in the page; and the history stays folded for a linked request
  // that can already be seen above.
  const above = reviews.rows.map(({ key }) => key)
  const linked = useLinkedRequest(all)
  // Only loans can be linked one by one, so a loan's anchor is the only one needed.
  useAddressed(linked && loanRequestAnchorId(linked.id))
  useAddressed(inboxId)
  const timesAsked = useAddressed(paymentFormId)
  // Both the button and a link to the form open the sheet. The link does so when timesAsked
  // changes to something truthy, not on every render in which it is, so a sheet that was closed
  // stays closed while the address still leads to it.
  const [isQueuing, setQueuing] = useState(false)
  if (useChanged(timesAsked, false) && timesAsked) setQueuing(true)
  const titleId = useId()
  return (
    <section id={inboxId} aria-labelledby={titleId} className="scroll-mt-24">
      <header className="section-head pb-1">
        <h2 id={titleId} className="heading">
          Payments &amp; loans awaiting approval
        </h2>
        <span className="small hint">{pending} pending</span>
        <Button variant="ghost" onClick={() => setQueuing(true)}>
          <Plus className="ico" aria-hidden />
          Queue a payment
        </Button>
      </header>
      <RowsWithSheet>
        {isQueuing && <PaymentRequestForm purses={accountsToChoose(table)} onClose={() => setQueuing(false)} />}
        <div className="rows-narrowed grid gap-4">
          <JourneyRequests table={table} seat={seat} />
          <GroupMoves table={table} />
          {children}
          {above.length > 0 && <ReviewList {...reviews} />}
          {pending === 0 && <p className="hint py-2">No payments or loans need approval.</p>}
        </div>
      </RowsWithSheet>
      {all.length > 0 && (
        <FoldSection
          look="plain"
          title="Request history"
          hint={`${all.length - pending} decided`}
          reveal={linked !== undefined && !above.includes(linked.key)}
        >
          <RequestList requests={all} table={table} dm above={above} />
        </FoldSection>
      )}
    </section>
  )
}

/** What the DM has decided, below a list of all that waits. */
function DecidedRequests({ table, children }: RequestsProps) {
  const requests = requestsIn(table, () => true)
  // The title tells how many wait although the list below leaves them out. That is why the whole
  // set is passed on and RequestList itself drops the pending ones.
  const pending = requests.filter(({ status }) => status === 'pending').length
  const linked = useLinkedRequest(requests)
  useAddressed(linked && loanRequestAnchorId(linked.id))
  return (
    <FoldSection
      title={`Payment & loan history · ${pending} pending`}
      anchorId="review-history"
      defaultOpen
      reveal={linked !== undefined}
    >
      <div className="grid gap-4">
        <h2 className="read-aloud">Payment & loan history</h2>
        <p className="small hint">{approvalText}</p>
        <FinanceReadinessNotice />
        {children}
        <RequestList requests={requests} table={table} dm reviewOnly />
      </div>
    </FoldSection>
  )
}

/** What a player asked for, and the form to ask for more. */
function OwnRequests({ table, children }: RequestsProps) {
  const seat = useSeat()
  const isOwn = (purseId: string) => seat.purseIds.includes(purseId)
  // The test is tried on the purse that pays and on the customer. A payment from Ben's purse that
  // Ana asked for therefore shows for Ana as well, even though she can't spend from it.
  const requests = requestsIn(table, isOwn)
  const pending = requests.filter(({ status }) => status === 'pending').length
  const linked = useLinkedRequest(requests)
  useAddressed(linked && loanRequestAnchorId(linked.id))
  // The form gets no onClose here, and by that it knows that it speaks to a player. Its purses are
  // the ones this seat may choose from, not those of the whole party.
  return (
    <FoldSection
      title={`My payment and loan requests · ${pending} pending`}
      anchorId={inboxId}
      defaultOpen
      reveal={linked !== undefined}
    >
      <div className="grid gap-4">
        <h2 className="read-aloud">My payment and loan requests</h2>
        <p className="small hint">
          Ask the DM to approve spending from your character’s purse. Coins are deducted when the DM approves your
          payment. Your loan applications and their original decisions remain in this history. Permitted shop purchases
          use Buy in the Market.
        </p>
        <JourneyRequests table={table} seat={seat} />
        <GroupMoves table={table} />
        {children}
        <RequestList requests={requests} table={table} dm={false} />
        <PaymentRequestForm purses={pursesToChoose(table, seat)} />
      </div>
    </FoldSection>
  )
}
