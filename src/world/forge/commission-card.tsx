/*
 * Shows one smith's order as a card: its progress, price and place of pickup, and what the viewer
 * may do with it. Collecting and the DM's control both go out as commands through one command
 * form, so they share its busy state and its messages at the foot of the card. Each command
 * carries the order as drawn here in its before field. Which actions appear depends on the order's
 * status, on canCollect and on the dm flag.
 */
import type { CSSProperties } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { isOpenOrder } from '#model/records/places/service-order.ts'
import type { SmithOrder } from '#model/records/smithing/smith-order.ts'
import { canCollect } from '#model/rules/services/presence.ts'
import { campaignDayText, commissionNotes } from '#model/rules/smithing/commission.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { CommissionControl, workControls } from '../services/commission-control.tsx'
import './forge.css'

interface SmithCommissionCardProps {
  order: SmithOrder
  table: CampaignTable
  /**
   * Opens the commission control; collecting doesn't depend on it.
   */
  dm: boolean
}

/** Something that is being made, or was: how far it is, and what can be done about it. */
export function SmithCommissionCard({ order, table, dm }: SmithCommissionCardProps) {
  // Name, price, work days and maker are read from the order's own terms. The card doesn't look at
  // the forge's present profile, so changing a forge's prices doesn't rewrite what was agreed.
  const { id, purseId, terms, status, progressDays, completedDay, message } = order
  const { name } = terms.design
  const place = locationLabel(readMarket(table.journal.market), terms.locationId)
  // May find nobody, if the purse is no longer in the table; the sentence about who paid is then
  // left out.
  const payer = findById(table.purses, purseId)
  const form = useCommandForm({ failed: "That didn't work. Nothing changed." })
  // The bar is filled by the share of work done: 3 of 4 days give 100 × 3 / 4 = 75%. It is hidden
  // from screen readers because the same figures stand in the text above it, and it goes away once
  // an order is claimed or cancelled. The notes replace the description when completedDay is set;
  // comparing with undefined lets a day 0 count. The status as key gives the control a fresh start
  // whenever the status changes, since its actions are chosen by status.
  return (
    <article aria-label={`Commission ${name}`} className="forge-commission">
      <FantasyIcon entry={{ name, category: terms.kind }} />
      <div>
        <h3 className="font-semibold">
          {name} · {status}
        </h3>
        <p className="small">
          {progressDays}/{countOf(terms.workDays, 'approved downtime day')} · paid {formatCopper(terms.costCopper)} ·{' '}
          {terms.makerName}, {terms.skill}
        </p>
        {status !== 'claimed' && status !== 'cancelled' && (
          <span
            className="forge-progress"
            aria-hidden
            style={{ '--done': `${(100 * progressDays) / terms.workDays}%` } as CSSProperties}
          />
        )}
        <p className="small hint">
          Ordered {campaignDayText(order.orderedDay, order.orderedMinute)} · pickup at {place}.
          {payer && ` Paid by ${payer.name}.`}
        </p>
        <p className="small">{message}</p>
        {status === 'ready' &&
          (canCollect(table, order) ? (
            <Button
              variant="secondary"
              className="justify-self-start"
              disabled={form.isBusy}
              onClick={() => void form.send(() => ({ kind: 'smith-claim', orderId: id, before: order }))}
            >
              Collect crafted item
            </Button>
          ) : (
            <p className="small">Return to the original forge with the character who ordered it.</p>
          ))}
        <div className="forge-more">
          <Disclosure variant="inline" summary="Commission specifications & provenance">
            <p className="say whitespace-pre-line wrap-anywhere">
              {completedDay === undefined ? terms.description : commissionNotes(order)}
            </p>
          </Disclosure>
          {dm && isOpenOrder(order) && (
            <Disclosure variant="inline" summary="Commission control">
              <CommissionControl
                key={status}
                actions={workControls(status, 'Cancel · refund/salvage separately')}
                form={form}
                draft={`commission/${id}`}
                commandFor={(action, reason) => ({ kind: 'smith-control', orderId: id, before: order, action, reason })}
              />
            </Disclosure>
          )}
        </div>
        <FormMessages error={form.error} notice={form.notice} />
      </div>
    </article>
  )
}
