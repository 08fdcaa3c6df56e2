import type { CSSProperties } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { refuse } from '#model/base/refusal.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { isOpenOrder } from '#model/records/places/service-order.ts'
import type { SmithOrder } from '#model/records/smithing/smith-order.ts'
import { canCollect } from '#model/rules/services/presence.ts'
import { campaignDayText, commissionNotes } from '#model/rules/smithing/commission.ts'
import { useTextDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionButton, WorldActionForm } from '#shell/world-action-form.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { useFirstChoice } from '#ui/controls/use-first-choice.ts'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { OfferedSelect } from './offered-select.tsx'
import './forge.css'

interface SmithCommissionCardProps {
  order: SmithOrder
  table: CampaignTable
  dm: boolean
}

/** Something that is being made, or was: how far it is, and what can be done about it. */
export function SmithCommissionCard({ order, table, dm }: SmithCommissionCardProps) {
  const { id, purseId, terms, status, progressDays, completedDay, message } = order
  const { name } = terms.design
  const place = locationLabel(readMarket(table.journal.market), terms.locationId)
  const payer = findById(table.purses, purseId)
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
            <WorldActionButton input={{ kind: 'smith-claim', orderId: id, before: order }}>
              Collect crafted item
            </WorldActionButton>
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
              <CommissionControl key={status} order={order} />
            </Disclosure>
          )}
        </div>
      </div>
    </article>
  )
}

const controls = [
  { value: 'pause', label: 'Pause work', from: ['active'] },
  { value: 'resume', label: 'Resume work', from: ['paused'] },
  { value: 'cancel', label: 'Cancel · refund/salvage separately', from: ['active', 'paused', 'ready'] },
] as const

function CommissionControl({ order }: { order: SmithOrder }) {
  const offered = controls.filter(({ from }) => from.some((status) => status === order.status))
  const [chosen, choose] = useFirstChoice<string>(offered[0]?.value)
  const edit = useTextDraft({ form: `commission/${order.id}`, subject: 'commission control' })
  return (
    <WorldActionForm
      label="Record commission control"
      edit={edit}
      submit={() => {
        const { value: action } = offered.find(({ value }) => value === chosen) ?? refuse('Choose again what to do.')
        return { kind: 'smith-control', orderId: order.id, before: order, action, reason: edit.text }
      }}
      onDone={() => choose('')}
      variant="secondary"
    >
      <OfferedSelect label="Commission control" value={chosen} options={offered} onChange={choose} />
      <LongTextField
        label="Reason for commission control"
        hint="Players read it."
        required
        rows={2}
        maxLength={1000}
        value={edit.text}
        onChange={edit.write}
      />
    </WorldActionForm>
  )
}
