/*
 * Takes an amount as text, reads it as copper with gp as the unit for a bare number, and adds it
 * to the chosen purse. The caller holds the list of received lines: a successful add reports its
 * line id through onReceived, and receivedIds feeds the sharing part below the fields. The fund is
 * looked up in the ledger on each render, so the choice of purse follows the current table.
 */
import { useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { readMoney } from '#model/base/money/read-money.ts'
import { defaultPartyFundId } from '#model/rules/party/party-funds.ts'
import { onePress } from '#platform/one-press.ts'
import { Button } from '#ui/controls/button.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { DialogFoot } from '#ui/dialogs/themed-dialog.tsx'
import { MoneyField } from '#ui/money/money-input.tsx'
import { ReceivedCoins } from '../split/received-coins.tsx'
import { orNewFund, useFoundCoins } from '../split/use-found-coins.ts'
import type { LinkedActionProps } from './party-actions.ts'

interface FoundCoinsFormProps extends LinkedActionProps {
  /** The ledger's lines of coins that have just come in. */
  receivedIds: readonly string[]
  onReceived: (lineId: string) => void
}

/**
 * It stands outside the component so that the ref stays the same function between renders; a new
 * one each time would pull focus back to the first input at every keystroke. React passes null
 * when the ref is dropped, hence the optional calls.
 */
const focusAmount = (form: HTMLFormElement | null) => form?.querySelector('input')?.focus()

/** Coins that the party found go into its fund, and can be shared from there at once. */
export function FoundCoinsForm({ purses, receivedIds, onReceived, onStart, onDone }: FoundCoinsFormProps) {
  const fundId = useLedgerValue((table) => defaultPartyFundId(table))
  const [chosen, setChosen] = useState('')
  const [amount, setAmount] = useState('')
  const purse = chosenOrOnly(purses, chosen, fundId)
  const { copper } = readMoney(amount, 'gp')
  const { isBusy, receive } = useFoundCoins(purse?.id ?? '', copper ?? 0)
  // Both unreadable text (undefined) and 0 stop here.
  const add = async () => {
    if (isBusy || !copper) return
    // Two presses must not make two funds.
    const lineId = await onePress(receive)
    // Without a line id nothing is reported, and the amount stays in the field for another try.
    if (lineId === undefined) return
    onReceived(lineId)
    // Who gets the next coins may be written down already.
    setAmount((now) => (now === amount ? '' : now))
  }
  return (
    <Form ref={receivedIds.length === 0 ? focusAmount : undefined} className="grid gap-4" onSend={add}>
      <MoneyField
        label="Amount"
        aria-label="Amount found"
        placeholder="1,234 gp 5 sp"
        required
        fault={copper === 0 && 'Enter at least 1 cp.'}
        value={amount}
        onChange={setAmount}
      />
      <SelectField
        label="Goes to"
        required
        options={purses}
        value={purse?.id}
        onChange={setChosen}
        {...(fundId === undefined && orNewFund)}
      />
      <ReceivedCoins lineIds={receivedIds} onStart={onStart} onDone={onDone} />
      <DialogFoot>
        <Button type="submit" disabled={isBusy}>
          {isBusy ? 'Adding…' : 'Add coins'}
        </Button>
      </DialogFoot>
    </Form>
  )
}
