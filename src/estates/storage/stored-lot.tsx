/*
 * Draws one lot as a list item with its art, quantity, name, owner and weight for each piece. The
 * review form follows only if a state is given; without one the lot is shown for reading alone.
 */
import { clsx } from 'clsx'
import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { LotArt } from './lot-art.tsx'
import { MaterialReviewForm } from './material-review-form.tsx'

interface StoredLotProps {
  lot: Holding
  owner: string
  /** For the DM, who reviews what it is and weighs. */
  state: PropertyOperationsState | undefined
}

export function StoredLot({ lot, owner, state }: StoredLotProps) {
  // A weight of 0 is known and printed as 0; only undefined reads 'unknown' and marks the item.
  const { name, quantity, reservedFor, weight } = lot
  return (
    <li className={clsx('stored-lot', weight === undefined && 'is-unknown')}>
      <LotArt lot={lot} />
      <div>
        <strong className="work-name">
          {quantity} × {name}
        </strong>
        <p className="work-meta">
          Owned by {owner}
          {reservedFor && ' · reserved for a project'} · weight {weight ?? <strong>unknown</strong>} each
        </p>
      </div>
      {state && <MaterialReviewForm item={lot} state={state} />}
    </li>
  )
}
