/*
 * Shows one shipment with its goods, its dates and its latest message, and gives the DM the means
 * to move it on. The goods are looked up in the ledger by holding id, and the record still reads
 * sensibly without them. The status decides the rest: travel progress, a remedy next to the
 * message, and the action buttons.
 */
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { Shipment } from '#model/records/estates/estate-post.ts'
import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import { withRemedy } from '#model/rules/estates/remedies.ts'
import { LedgerArt } from '#party/ledger-art.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { OnTheRoad } from '../on-the-road.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { WorkState } from '../operations/work-state.tsx'
import { MaterialReviewForm } from '../storage/material-review-form.tsx'

interface ShipmentRecordProps {
  shipment: Shipment
  /** The campaign's day. */
  day: number
  state: PropertyOperationsState
}

/**
 * Each entry becomes its own one-button form. `action` and `override` go into the
 * `estate-shipment` command unchanged, and `action` also forms the title, as in "retry delivery".
 */
const actions = [
  { action: 'retry', label: 'Retry on approved downtime', override: false },
  { action: 'return', label: 'DM retrieve goods', override: true },
] as const

/** Goods bought for a property, on the road or at the end of it. */
export function ShipmentRecord({ shipment, day, state }: ShipmentRecordProps) {
  const isDm = useSeat().role === 'dm'
  // Undefined once the holding is gone. The record then shows a wagon and a general name, and
  // leaves out quantity and material review.
  const goods = useLedgerValue(({ holdings }) => findById(holdings, shipment.holdingId))
  const { id, status, sentDay, dueDay, message } = shipment
  // Open shipments show their quantity and offer the DM both actions. Any other status offers
  // neither.
  const isOpen = status === 'in-transit' || status === 'blocked'
  const name = goods?.name ?? 'Material shipment'
  // The review form's key includes material and weight, so a change to either one mounts a fresh
  // form instead of leaving old values in its fields.
  return (
    <article className="work-record" aria-label={name}>
      <span className="shipped">
        {goods ? <LedgerArt holding={goods} /> : <FantasyIcon ui="Wagon" size={40} />}
        {isOpen && goods && <b>× {goods.quantity}</b>}
      </span>
      <div className="work-record-body">
        <h5 className="work-name">
          {name}
          <WorkState state={status} />
        </h5>
        {status === 'in-transit' && <OnTheRoad icon="Wagon" of={shipment} day={day} />}
        <p className="work-meta">
          Sent day {sentDay} · due day {dueDay} · {status === 'blocked' ? withRemedy(message) : message}
        </p>
        {isDm && isOpen && (
          <div className="work-acts">
            {actions.map(({ action, label, override }) => (
              <PropertyCommandForm
                key={action}
                title={`${action} delivery`}
                label={label}
                look="action"
                command={() => ({ kind: 'estate-shipment', shipmentId: id, action, override })}
              />
            ))}
          </div>
        )}
        {isDm && goods && (
          <div className="work-more">
            <MaterialReviewForm key={`${goods.id} ${goods.materialKey} ${goods.weight}`} item={goods} state={state} />
          </div>
        )}
      </div>
    </article>
  )
}
