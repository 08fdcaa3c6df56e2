import { type SubmitEvent, useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { parseCoinText } from '#model/base/money/money-text.ts'
import { Button } from '#ui/controls/button.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { DialogFoot } from '#ui/dialogs/themed-dialog.tsx'
import { PurseSelect } from '#ui/controls/purse-select.tsx'
import { AmountField, unreadableAmount } from './amount-field.tsx'
import type { PartyActionProps } from './party-actions.ts'

/** Money that a purse pays to the world, or gets from it. */
export function PartyPaymentForm({ purses, purseId }: PartyActionProps) {
  const [chosen, setChosen] = useState(purseId ?? '')
  const [amount, setAmount] = useState('')
  const [note, setNote] = useState('')
  const [isBusy, setBusy] = useState(false)
  const { post } = useLedgerActions()
  const purse = chosenOrOnly(purses, chosen)
  const inputs = [purse?.id, amount.trim(), note.trim()].join('|')
  // The same amount out and back in are two payments.
  const paying = useCommandId(`pay|${inputs}`)
  const receiving = useCommandId(`receive|${inputs}`)
  const copper = parseCoinText(amount)

  const send = async (sign: 1 | -1) => {
    if (isBusy || !purse || !copper || !note.trim()) return
    const { commandId, renew } = sign < 0 ? paying : receiving
    setBusy(true)
    if (await post(purse.id, copper * sign, note, { commandId })) {
      renew()
      setAmount('')
      setNote('')
    }
    setBusy(false)
  }
  const isReady = Boolean(copper && note.trim())
  const pay = (event: SubmitEvent) => {
    event.preventDefault()
    void send(-1)
  }
  return (
    <form className="grid gap-3" onSubmit={pay}>
      <FormField label="Account">
        <PurseSelect aria-label="Funds for the payment" purses={purses} value={purse?.id} onChange={setChosen} />
      </FormField>
      <AmountField
        label="Amount"
        aria-label="Payment amount"
        placeholder="Amount, 5 gp"
        data-autofocus
        fault={amount.trim() !== '' && !copper && unreadableAmount}
        value={amount}
        onText={setAmount}
      />
      <FormField label="Note">
        <TextInput
          aria-label="Payment note"
          placeholder="What it was for"
          maxLength={500}
          value={note}
          onChange={({ currentTarget }) => setNote(currentTarget.value)}
        />
      </FormField>
      <DialogFoot>
        <Button
          variant="secondary"
          disabled={isBusy || !isReady}
          onClick={({ currentTarget }) => currentTarget.form?.reportValidity() && void send(1)}
        >
          Receive funds
        </Button>
        <Button type="submit" disabled={isBusy || !isReady}>
          Pay funds
        </Button>
      </DialogFoot>
    </form>
  )
}
