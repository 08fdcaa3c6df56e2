/*
 * Swaps a number of one kind of coin for another within a purse. The count and the two coins are
 * local state, and from them exchangeCoins works out a plan at each render. That plan feeds the
 * preview, decides whether the button is enabled and supplies the coins that submit sends.
 */
import { useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { type Coin, coinNames, coinsToCopper } from '#model/base/money/coins.ts'
import { exchangeCoins } from '#model/base/money/exchange-coins.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { CoinCountInput } from '#ui/money/money-input.tsx'
import { coinLabels } from './coin-labels.ts'

/**
 * toReversed makes a new array, so the shared coinNames keeps its order.
 */
const choices = coinNames.toReversed()

/** Exchanges coins inside one purse. What it is worth never changes. */
export function MakeChangeForm({ purse }: { purse: Purse }) {
  const { coins } = purse
  const [count, setCount] = useState(1)
  const [from, setFrom] = useState<Coin>('gp')
  const [to, setTo] = useState<Coin>('sp')
  // Names the exchange by all that defines it. A finished exchange leaves the worth as it was and
  // so wouldn't change this key; that is why submit has to call renew before the same exchange can
  // be made a second time.
  const { commandId, renew } = useCommandId([purse.id, from, count, to, coinsToCopper(coins)].join(':'))
  const { makeChange } = useLedgerActions()
  // Comes out empty when nothing can be exchanged; previewText then tells the reason.
  const plan = exchangeCoins(coins, from, count, to)

  const submit = async () => {
    // Sends the coins the plan started from together with the result. The id is renewed on success
    // alone, so a further try after a failure still counts as the same command.
    if (plan && (await makeChange(purse.id, coins, plan.after, { commandId }))) renew()
  }
  // The count field is keyed by the coin, so another coin gets a fresh input, while the number
  // itself lives in this component and carries over.
  return (
    <Form aria-label={`Make change for ${purse.name}`} className="grid gap-2" onSend={submit}>
      <h4 className="font-semibold">Make change</h4>
      <p className="small hint">
        Book rates: 10 cp = 1 sp, 5 sp = 1 ep, 10 sp = 1 gp, 10 gp = 1 pp. The worth never changes.
      </p>
      <div className="grid grid-cols-[minmax(3rem,5rem)_minmax(7rem,1fr)] gap-2">
        <FormField label="Coins">
          <CoinCountInput
            key={from}
            aria-label="Coins to exchange"
            className="input--count w-full"
            coin={from}
            value={count}
            onChange={setCount}
          />
        </FormField>
        <SelectField
          label="From"
          aria-label="Exchange from"
          options={choices.map((coin) => ({ value: coin, label: `${coinLabels[coin]} (${coin}) · ${coins[coin]}` }))}
          value={from}
          onChange={setFrom}
        />
        <div className="col-start-2">
          <SelectField
            label="For"
            aria-label="Exchange for"
            options={choices.map((coin) => ({ value: coin, label: `${coinLabels[coin]} (${coin})` }))}
            value={to}
            onChange={setTo}
          />
        </div>
      </div>
      <p role="status" className="small">
        {previewText()}
      </p>
      <Button type="submit" variant="secondary" disabled={!plan} className="justify-self-start">
        Exchange
      </Button>
    </Form>
  )

  // A function declaration is hoisted, so the markup above can call it.
  function previewText(): string {
    if (plan) {
      const { used, got } = plan
      // Coins that don't fill a whole one stay: 25 cp for silver uses 20, gets 2 sp, and the text
      // adds that 5 cp stay.
      const rest =
        used < count
          ? ` (${count - used} ${from} ${count - used === 1 ? 'stays' : 'stay'}: not enough for a whole coin)`
          : ''
      return `Gives ${used} ${from}, gets ${got} ${to}${rest}.`
    }
    // The order matters from here on: once equal coins and too large a count are ruled out, what
    // remains is too little for one coin, such as 7 cp for silver.
    if (from === to) return 'Choose two different coins.'
    if (count > coins[from]) return `Only ${coins[from]} ${from} in this purse.`
    return `Not enough ${from} for a whole ${to}.`
  }
}
