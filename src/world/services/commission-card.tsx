import { type CSSProperties, useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { campaignTimeLabel } from '#model/base/campaign-time-text.ts'
import { answerTo } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper, formatTenths } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { isOpenOrder, type ServiceOrder } from '#model/records/places/service-order.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { isHeldLetter } from '#model/rules/services/letters.ts'
import { canCollect } from '#model/rules/services/presence.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { type CommandForm, useCommandForm } from '#shell/use-command-form.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useTextDraft } from '#shell/drafts/use-draft.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import './services.css'

/** An order that takes its time once it is paid: something made, or a letter on its way. */
export function isCommission({ status, terms }: ServiceOrder): boolean {
  return terms.workDays > 0 && status !== 'requested'
}

function madeOf({ terms: { offer } }: ServiceOrder): { name: string; unitCopper?: number } {
  return offer.output.kind === 'holding' ? offer.output : offer
}

interface CommissionCardProps {
  order: ServiceOrder
  table: CampaignTable
  dm: boolean
}

/** How far a commission has come, and what can be done about it. */
export function CommissionCard({ order, table, dm }: CommissionCardProps) {
  const { id, status, terms, purseId, progressDays, orderedDay, orderedMinute, paidDay, message } = order
  const { letter, workDays, units, priceCopper, npcName, shopName, placeName } = terms
  const form = useCommandForm({ done: 'Recorded.', failed: "That didn't work. Nothing changed." })
  const title = letter ? `Letter to ${letter.recipientName}` : `${madeOf(order).name}${units > 1 ? ` ×${units}` : ''}`
  const payer = findById(table.purses, purseId)?.name ?? 'the paying character'
  const percent = workDays > 0 ? Math.round((progressDays * 100) / workDays) : 100
  const time = campaignTimeLabel(orderedDay, orderedMinute)
  return (
    <article aria-label={`Commission ${title}`} className="service-commission">
      <h4 className="name">
        {title} <Badge tone={status === 'ready' ? 'strong' : 'neutral'}>{status}</Badge>
      </h4>
      <div
        role="progressbar"
        aria-label={`${title} progress`}
        aria-valuemin={0}
        aria-valuemax={workDays}
        aria-valuenow={progressDays}
        className="progress"
        data-state={status}
        style={{ '--at': `${percent}%` } as CSSProperties}
      >
        <i />
      </div>
      <p className="flex flex-wrap justify-between gap-x-4 small">
        <span>
          {progressDays}/{countOf(workDays, 'approved downtime day')}
        </span>
        <span>
          {payer}
          {paidDay !== undefined && ` · paid ${formatCopper(priceCopper)}`}
        </span>
      </p>
      <p className="small hint">
        {letter
          ? `Sent ${time} from ${shopName} to ${letter.placeName} (${formatTenths(letter.deciMiles)} mi).`
          : `Ordered ${time} · ${npcName} · pickup at ${shopName}, ${placeName}.`}
      </p>
      {message && <p className="small">{message}</p>}
      <Disclosure summary="Commission terms & provenance" variant="inline">
        <p className="small hint">{termsText(order, payer, time)}</p>
      </Disclosure>
      {status === 'ready' &&
        (canCollect(table, order) ? (
          <Button
            className="justify-self-start"
            disabled={form.isBusy}
            onClick={() =>
              void form.send(() => ({
                kind: 'service-claim',
                orderId: id,
                before: order,
              }))
            }
          >
            Collect {title}
          </Button>
        ) : (
          <p className="small hint">
            Return to {shopName} in {placeName} with {payer} to collect.
          </p>
        ))}
      {dm && isOpenOrder(order) && (
        <CommissionControls key={`${status}${isHeldLetter(order)}`} order={order} form={form} />
      )}
      <FormMessages error={form.error} notice={form.notice} />
    </article>
  )
}

function termsText(order: ServiceOrder, payer: string, time: string): string {
  const { units, workDays, npcName, shopName, components } = order.terms
  const { name, unitCopper } = madeOf(order)
  const value = unitCopper === undefined ? '' : `, value ${formatCopper(unitCopper)} each`
  const parts = components.map(({ quantity, label, supplied }) => {
    return `${quantity} × ${label} ${supplied === 'party' ? `brought by ${payer}` : 'supplied'}`
  })
  const materials = parts.length > 0 ? `${parts.join(', ')}. ` : ''
  return `Terms fixed ${time}: ${units} × ${name}${value}, ${countOf(workDays, 'day')}, by ${npcName} at ${shopName}. ${materials}`.trimEnd()
}

/** A letter that nobody could be handed, among what waits for the DM. */
export function HeldLetterReview(props: ReviewCardProps) {
  const form = useCommandForm({ done: '', failed: "That didn't work. Nothing changed." })
  const order = useLedgerValue(({ journal }) => findById(readServices(journal.services).orders, props.row.id))
  if (!order) return null
  const { letter, shopId } = order.terms
  return (
    <ReviewDecisionCard
      {...props}
      label="Letter"
      receiptHref={`/shop/${encodeURIComponent(shopId)}#services`}
      receiptLabel="Open the shop's services"
    >
      <p>“{letter?.text}”</p>
      <CommissionControls order={order} form={form} />
      <FormMessages error={form.error} notice={form.notice} />
    </ReviewDecisionCard>
  )
}

const actionLabels = {
  deliver: 'Deliver anyway',
  return: 'Return to sender · no refund',
  pause: 'Pause work',
  resume: 'Resume work',
  cancel: 'Cancel · refund or salvage separately',
}
type Action = keyof typeof actionLabels

function actionsFor(order: ServiceOrder): [Action, ...Action[]] {
  if (isHeldLetter(order)) return ['deliver', 'return', 'cancel']
  if (order.status === 'active') return ['pause', 'cancel']
  return order.status === 'paused' ? ['resume', 'cancel'] : ['cancel']
}

/** What the DM does about work that was ordered. No money moves. */
function CommissionControls({ order, form }: { order: ServiceOrder; form: CommandForm }) {
  const actions = actionsFor(order)
  const [action, setAction] = useState(actions[0])
  const edit = useTextDraft({ form: `service-commission/${order.id}`, subject: 'commission control' })
  const { text: reason } = edit
  const record = () =>
    form.send(
      () =>
        answerTo(order.id, {
          kind: 'service-control',
          orderId: order.id,
          before: order,
          action,
          reason: reason.trim(),
        }),
      edit.settle,
    )
  return (
    <div className="service-control">
      <SelectField
        label="Commission control"
        options={actions.map((each) => ({ value: each, label: actionLabels[each] }))}
        value={action}
        onChange={setAction}
      />
      <LongTextField
        label="Reason for commission control"
        hint="A reason must be given, and its player reads it. A cancel never refunds automatically."
        rows={1}
        maxLength={1000}
        value={reason}
        onChange={edit.write}
      />
      <DraftNotice of={edit} />
      <Button variant="secondary" disabled={form.isBusy || reason.trim() === ''} onClick={() => void record()}>
        Record commission control
      </Button>
    </div>
  )
}
