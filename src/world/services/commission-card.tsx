/*
 * Draws an order that takes working days as a card with its progress, terms and actions, and draws
 * a letter that nobody could be handed as a card for a decision. CommissionCard and
 * HeldLetterReview each create one command form and pass it to ServiceControl, so their buttons
 * share a busy state and their messages appear in one place. The order is sent along as `before`
 * with both the claim and the control command. Names, days and prices are read from the order's
 * own terms, while the table supplies the payer's name and decides whether the order can be
 * collected here.
 */
import type { CSSProperties } from 'react'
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
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { CommissionControl, workControls } from './commission-control.tsx'
import './services.css'

/** An order that takes its time once it is paid: something made, or a letter on its way. */
export function isCommission({ status, terms }: ServiceOrder): boolean {
  // Zero work days rules an order out whatever its status. An order of 3 days counts as soon as
  // its status is no longer 'requested', and this says nothing about whether it is still open: the
  // card asks isOpenOrder for that.
  return terms.workDays > 0 && status !== 'requested'
}

/**
 * An output of kind 'holding' brings its own name and perhaps a value per unit; for other outputs
 * the offer itself gives the name.
 */
function madeOf({ terms: { offer } }: ServiceOrder): { name: string; unitCopper?: number } {
  return offer.output.kind === 'holding' ? offer.output : offer
}

interface CommissionCardProps {
  order: ServiceOrder
  table: CampaignTable
  /**
   * Adds the controls while the order is open. Collecting doesn't depend on it.
   */
  dm: boolean
}

/** How far a commission has come, and what can be done about it. */
export function CommissionCard({ order, table, dm }: CommissionCardProps) {
  const { id, status, terms, purseId, progressDays, orderedDay, orderedMinute, paidDay, message } = order
  const { letter, workDays, units, priceCopper, npcName, shopName, placeName } = terms
  const form = useCommandForm({ failed: "That didn't work. Nothing changed." })
  // Three units of "Rope" read "Rope ×3" and a single one just "Rope"; a letter never shows its
  // units. The same text labels the article, the progress bar and the Collect button.
  const title = letter ? `Letter to ${letter.recipientName}` : `${madeOf(order).name}${units > 1 ? ` ×${units}` : ''}`
  // The fallback has to fit inside a sentence, because the terms say "brought by" this name and
  // the collect hint says "with" it.
  const payer = findById(table.purses, purseId)?.name ?? 'the paying character'
  // The check avoids a division by zero and shows a full bar instead. 2 of 3 days gives 67. This
  // number feeds the style alone; the aria values carry the days themselves.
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
      {dm && isOpenOrder(order) && <ServiceControl order={order} form={form} />}
      <FormMessages error={form.error} notice={form.notice} />
    </article>
  )
}

function termsText(order: ServiceOrder, payer: string, time: string): string {
  const { units, workDays, npcName, shopName, components } = order.terms
  const { name, unitCopper } = madeOf(order)
  // Tests for undefined and not for falsy, so a value of 0 copper is still written out.
  const value = unitCopper === undefined ? '' : `, value ${formatCopper(unitCopper)} each`
  // Gives, for example, "2 × Iron brought by Mira" when the party supplies it; any other source
  // reads "2 × Iron supplied".
  const parts = components.map(({ quantity, label, supplied }) => {
    return `${quantity} × ${label} ${supplied === 'party' ? `brought by ${payer}` : 'supplied'}`
  })
  const materials = parts.length > 0 ? `${parts.join(', ')}. ` : ''
  // The template leaves a space at the end with or without materials, and trimEnd takes it off.
  return `Terms fixed ${time}: ${units} × ${name}${value}, ${countOf(workDays, 'day')}, by ${npcName} at ${shopName}. ${materials}`.trimEnd()
}

/** A letter that nobody could be handed, among what waits for the DM. */
export function HeldLetterReview(props: ReviewCardProps) {
  const form = useCommandForm({ done: '', failed: "That didn't work. Nothing changed." })
  const order = findById(readServices(props.table.journal.services).orders, props.row.id)
  // A row whose order can't be found leaves nothing to decide. The return comes after the hook,
  // since React needs the same hooks in the same order on each render.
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
      <ServiceControl order={order} form={form} />
      <FormMessages error={form.error} notice={form.notice} />
    </ReviewDecisionCard>
  )
}

/** What the DM does about work that was ordered, or a letter that nobody could be handed. */
function ServiceControl({ order, form }: { order: ServiceOrder; form: CommandForm }) {
  const { id: orderId, status } = order
  // Decides three things below: the key, whether the letter actions come first, and whether pause
  // and resume are left out. A held letter passes no status on, so workControls adds just the
  // cancel.
  const isHeld = isHeldLetter(order)
  // CommissionControl picks its first action when it mounts and not again. The key, such as
  // "activefalse", changes with the status and remounts it; otherwise 'pause' could stay chosen
  // for an order that is already paused. The draft is named after the order alone, so its name
  // survives the remount.
  return (
    <CommissionControl
      key={`${status}${isHeld}`}
      actions={[
        ...(isHeld ? heldLetterControls : []),
        ...workControls(isHeld ? '' : status, 'Cancel · refund or salvage separately'),
      ]}
      form={form}
      draft={`service-commission/${orderId}`}
      commandFor={(action, reason) =>
        answerTo(orderId, { kind: 'service-control', orderId, before: order, action, reason })
      }
    />
  )
}

/**
 * The first entry is what a held letter's control starts on. `as const` keeps the values as
 * literal types, so the command gets a known action and not just a string.
 */
const heldLetterControls = [
  { value: 'deliver', label: 'Deliver anyway' },
  { value: 'return', label: 'Return to sender · no refund' },
] as const
