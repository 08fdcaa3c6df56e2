/*
 * Puts carried goods into a property, takes stored ones out, or asks for leave to do so. The
 * caller owns the choice: direction, lot, quantity, purse and donation arrive in `move` and go
 * back through onChange, while only a typed weight is kept here. From these and the ledger the
 * form works out who carries the goods, whether that character is present and whether an approval
 * fits, and the command sends the result.
 */
import { weightRange } from '#party/items/item-form.ts'
import { numberOrRefuse } from '#model/base/money/read-number.ts'
import { useState } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { PropertySite, StorageWithdrawal } from '#model/records/estates/property-site.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { findById } from '#model/base/index-of-id.ts'
import { refuse } from '#model/base/refusal.ts'
import { lotNames } from '#model/rules/items/lot-names.ts'
import { toldWeight } from '#model/rules/items/told-holding.ts'
import { isAtProperty } from '#model/rules/estates/property-storage.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { NumberField, NumberText } from '#ui/controls/number-input.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { PurseField } from '../operations/purse-field.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { useCurrentSeatId } from '../operations/use-current-seat-id.ts'

export interface GoodsMove {
  direction: 'deposit' | 'withdraw'
  /**
   * Undefined means that nothing was picked yet, and PropertyStorage then fills in the first
   * available lot. An empty string means that nothing is chosen, and stays until somebody picks.
   * Changing the direction goes back to undefined, since the other list has other lots.
   */
  lotId?: string | undefined
  quantity: number
  /** Who carries the goods. */
  purseId?: string
  /** The property's owner gets them, for work that is shared. */
  donate: boolean
}

interface MoveGoodsFormProps {
  holding: Holding
  site: PropertySite
  withdrawals: readonly StorageWithdrawal[]
  /**
   * What the current direction can move: carried lots for a deposit, unreserved stored ones for a
   * withdrawal.
   */
  available: readonly Holding[]
  /** Who may carry them. */
  purses: readonly Purse[]
  move: GoodsMove
  onChange: (changes: Partial<GoodsMove>) => void
  /** The DM lets it happen from afar. */
  override: boolean
}

export function MoveGoodsForm(props: MoveGoodsFormProps) {
  const { holding, site, withdrawals, available, purses, move, onChange, override } = props
  const { direction, quantity, donate } = move
  // Kept as text, so an empty field stays distinct from a weight of 0 until the command reads it.
  const [typedWeight, setWeight] = useState('')
  const { role } = useSeat()
  const isDm = role === 'dm'
  const seatId = useCurrentSeatId()
  // These are all purses, not just those the seat may choose, because a lot's owner can be
  // somebody else and is still named in the list.
  const owners = useLedgerValue((table) => table.purses) ?? []
  const nameOf = lotNames(available)
  // If somebody took the lot meanwhile, nothing is found although `move` still names it, and the
  // command refuses instead of moving another one.
  const lot = findById(available, move.lotId ?? '')
  const lotId = move.lotId ?? ''
  // Only a deposit into limited room needs the weight. The limit is compared with null, so a
  // capacity of 0 counts as a limit too.
  const asksWeight =
    direction === 'deposit' && site.capacityWeight !== null && lot !== undefined && toldWeight(lot) === undefined
  // Goods that several people store together come out for whom they belong to.
  const owner = findById(purses, lot?.purseId ?? '')
  // The fallback is the lot's owner if that purse is among those to choose from, and otherwise the
  // property's own purse. For Ben's ale in somebody else's mill it is Ben, provided the seat may
  // choose him.
  const purseId = chosenOrOnly(purses, move.purseId, owner?.id ?? holding.purseId)?.id ?? ''
  // While the ledger has no answer the character counts as absent, which keeps the button disabled
  // unless there is an override.
  const isHere = useLedgerValue((table) => isAtProperty(table, holding, purseId)) ?? false
  // An approval covers exactly what was asked for: one for 5 isn't found while the quantity says
  // 4, nor for another purse or another requester. The label then goes back to asking.
  const approval = withdrawals.find(
    (request) =>
      direction === 'withdraw' &&
      request.propertyId === holding.id &&
      request.holdingId === lotId &&
      request.purseId === purseId &&
      request.quantity === quantity &&
      request.requestedBy === seatId &&
      request.status === 'approved',
  )
  const asksFirst = direction === 'withdraw' && !isDm && site.withdrawalApproval === true
  const label = asksFirst ? (approval ? 'Collect approved withdrawal' : 'Request withdrawal') : 'Withdraw items'
  // A lot of 3 moved whole clears the choice; moving 2 of it keeps the lot chosen. The donation
  // tick survives a change of direction in `move`, so the command masks it for withdrawals.
  return (
    <PropertyCommandForm
      title="Move stored goods"
      label={direction === 'deposit' ? 'Deposit items' : label}
      disabled={!site.enabled}
      edit={null}
      // What went as a whole can't go again, and a second press must not move what nobody chose.
      onAccepted={() => lot && quantity >= lot.quantity && onChange({ lotId: '' })}
      submitDisabled={purseId !== '' && !isHere && !override}
      command={() => ({
        kind: 'estate-storage',
        propertyId: holding.id,
        holdingId: lot?.id ?? refuse('Choose available physical items; reserved materials cannot be moved.'),
        quantity,
        direction,
        purseId,
        override,
        donate: direction === 'deposit' && donate,
        ...(asksWeight && { weight: numberOrRefuse(typedWeight, weightRange) }),
        ...(approval && { approvalId: approval.id }),
      })}
    >
      <SelectField
        label="Storage action"
        options={{ deposit: 'Deposit carried items', withdraw: 'Withdraw stored items' }}
        value={direction}
        onChange={(direction) => onChange({ direction, lotId: undefined })}
      />
      <SearchSelectField
        label="Item lot"
        value={lotId}
        options={
          available.length > 0
            ? available.map((lot) => ({
                value: lot.id,
                label: `${nameOf(lot)} · ${lot.quantity} available`,
                detail: findById(owners, lot.purseId)?.name ?? '',
              }))
            : [{ value: '', label: 'No available goods' }]
        }
        onChange={(id) => {
          // The quantity is cut to what the new lot holds: 5 becomes 3 for a lot of 3, while 2
          // stays 2. An id that isn't found leaves it as it is.
          const most = findById(available, id)?.quantity ?? quantity
          // What was typed belonged to the former lot, and would otherwise be sent as the weight
          // of this one.
          setWeight('')
          onChange({ lotId: id, quantity: Math.min(quantity, most) })
        }}
      />
      {asksWeight && (
        <FormField
          label="Weight per item"
          hint={`Nobody has said yet what one ${lot.name} weighs, and room is limited here.`}
        >
          <NumberText required {...weightRange} value={typedWeight} onChange={setWeight} />
        </FormField>
      )}
      {direction === 'deposit' && (
        <CheckboxRow
          label="Donate deposited goods to the property owner for shared work"
          checked={donate}
          onChange={(next) => onChange({ donate: next })}
        />
      )}
      <div className="work-pair work-pair--short">
        <NumberField
          label="Item quantity"
          min={1}
          max={100_000}
          value={quantity}
          onChange={(next) => onChange({ quantity: next })}
        />
        <PurseField
          label="Acting / receiving character"
          value={purseId}
          purses={purses}
          onChange={(id) => onChange({ purseId: id })}
        />
      </div>
      {purseId !== '' && !isHere && !override && (
        <p className="small hint">{findById(owners, purseId)?.name ?? 'Nobody'} isn’t at this property.</p>
      )}
    </PropertyCommandForm>
  )
}
