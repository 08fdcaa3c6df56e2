/*
 * Shows what a ship costs by the day in each state and what is still owed, and takes the payment
 * of the debt. The amounts come from the vessel that is passed in, and the payment form is mounted
 * only while arrears are above zero, so it goes away once they are settled. The form keeps nothing
 * but the chosen purse and hands its payment as a command to PropertyCommandForm.
 */
import { useState } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { PurseField } from '../operations/purse-field.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { BerthFeeLine } from './berth-fee-line.tsx'
import type { ShipProps } from './ship-management.tsx'
import './ships.css'

/** What a ship costs by the day, and what of it is still owed. */
export function ShipExpenses(props: ShipProps) {
  const { sailingCopper, dockedCopper, storedCopper, arrearsCopper, facilityId, mode } = props.vessel
  return (
    <>
      <div className="work-records">
        <p>
          Sailing: {formatCopper(sailingCopper)}/day · docked: {formatCopper(dockedCopper)}/day · dry/yard storage:{' '}
          {formatCopper(storedCopper)}/day. <span className="hint">Facility fees and staff wages are separate.</span>
        </p>
        <BerthFeeLine ship={props.holding} facilityId={facilityId} mode={mode} />
        <p>
          <strong className={arrearsCopper > 0 ? 'loss' : undefined}>
            Unpaid ship expenses: {formatCopper(arrearsCopper)}.
          </strong>{' '}
          <span className="hint">Rates settle only through approved campaign time.</span>
        </p>
      </div>
      {arrearsCopper > 0 && <ShipArrearsForm {...props} />}
    </>
  )
}

/** Pays the whole of it. */
export function ShipArrearsForm({ holding, vessel }: ShipProps) {
  const seat = useSeat()
  // Until the ledger gives an answer the list is empty, which also keeps the submit button
  // disabled.
  const payers = useLedgerValue((table) => pursesToChoose(table, seat)) ?? []
  const [chosen, choose] = useState('')
  // Only the id is kept as state. The purse is looked up among the current payers at each render,
  // so the field and the command name the same one.
  const payer = chosenOrOnly(payers, chosen, holding.purseId)
  // The amount is the vessel's whole arrears, with no field to pay a part.
  return (
    <PropertyCommandForm
      title="Pay ship arrears"
      edit={null}
      submitDisabled={payers.length === 0}
      command={() => ({
        kind: 'ship-arrears',
        propertyId: holding.id,
        payerId: payer?.id ?? '',
        copper: vessel.arrearsCopper,
      })}
    >
      <PurseField label="Ship arrears payer" value={payer?.id ?? ''} purses={payers} onChange={choose} />
    </PropertyCommandForm>
  )
}
