/*
 * Sells part or all of a listing's stock to one of the given purses. Payer and quantity text are
 * local state; each render derives from them the unit count, the negotiated price and whether the
 * purchase can go through. The same price feeds the button, the sum below it and the explanation.
 * Sending hands payer, units and command id to `onBuy`, and a success renews the id.
 */
import { useState } from 'react'
import { PriceWhy } from '#market/price-why.tsx'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useFinanceReadiness } from '#ledger/use-finance-readiness.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import type { ImportedSheet } from '#model/records/characters/imported-sheet.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Listing } from '#model/records/trade/listing.ts'
import { listingPriceBreakdown } from '#model/rules/prices/listing-price.ts'
import { negotiatorFor } from '#model/rules/prices/negotiator.ts'
import type { CommandOutcome } from '#rooms/command-outcome.ts'
import { FinanceReadinessNotice } from '#shell/finance-readiness-notice.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { NumberText } from '#ui/controls/number-input.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { Select } from '#ui/controls/select.tsx'

interface ListingBuyFormProps {
  listing: Listing
  /** Those that can pay. */
  purses: readonly Purse[]
  sheets: readonly ImportedSheet[]
  onBuy: (purseId: string, quantity: number, commandId: string) => Promise<CommandOutcome>
}

/** Buys some of what is listed, at the price that the payer's Charisma makes. */
export function ListingBuyForm({ listing, purses, sheets, onBuy }: ListingBuyFormProps) {
  // `left` is the stock: null means that it never runs out.
  const { name, copper, quantity: left } = listing
  const isDm = useSeat().role === 'dm'
  const { locked } = useFinanceReadiness()
  const [chosen, setChosen] = useState('')
  // Kept as text so that half-typed input can stand in the field. Starting at 1 lets a single
  // piece be bought although its quantity field is hidden.
  const [text, setText] = useState('1')
  const payer = chosenOrOnly(purses, chosen)
  // Built from both payer and quantity, the two things that make one order differ from another
  // here.
  const { commandId, renew } = useCommandId(`${payer?.id} ${text}`)
  const { isBusy, error, notice, run, hush } = useCommandForm({
    done: 'Purchase recorded.',
    failed: 'Purchase failed.',
  })
  // This return has to stay below the hooks: purses may come or go between renders, and React
  // needs the same hooks called each time.
  if (purses.length === 0) return <p className="small hint listing-buy">None of your characters can pay here.</p>

  // Undefined for anything that is no whole number of at least one, such as "2.5". The price is
  // still worked out then, so the button keeps showing an amount while it is disabled.
  const units = readNumber(text, { min: 1 }).number
  const negotiator = negotiatorFor(payer, sheets)
  const price = listingPriceBreakdown(copper, negotiator?.cha ?? null, units, { negotiator })
  // Undefined as long as no payer is settled.
  const funds = payer && coinsToCopper(payer.coins)
  // Unknown funds do not block here, so that a missing payer isn't taken for a poor one; sending
  // checks the payer separately. For example, 2 units at 940 cost 1880, which passes with 3000
  // copper in the purse and 3 pieces left, while 4 units fail on both counts.
  const canBuy =
    units !== undefined && (funds === undefined || price.total <= funds) && (left === null || left >= units)
  return (
    <Form
      className="listing-buy"
      onSend={() => payer && canBuy && !locked && run(() => onBuy(payer.id, units, commandId), renew)}
    >
      <div className="listing-order">
        <Select
          required
          aria-label={`Pay for ${name} from`}
          options={purses}
          value={payer?.id}
          onChange={(id) => {
            hush()
            setChosen(id)
          }}
        />
        {left !== 1 && (
          <NumberText
            min={1}
            aria-label={`Quantity of ${name}`}
            className="input--count"
            value={text}
            onChange={(next) => {
              hush()
              setText(next)
            }}
          />
        )}
        <Button type="submit" variant="secondary" disabled={isBusy || locked || !canBuy}>
          Buy {formatCopper(price.total)}
        </Button>
      </div>
      <p className="small figure">
        {units === undefined
          ? 'Choose a whole quantity of at least one.'
          : `${units} × ${formatCopper(price.unit)} = ${formatCopper(price.total)}.${funds === undefined ? '' : ` Available ${formatCopper(funds)}; afterward ${formatCopper(funds - price.total)}.`}`}
      </p>
      <PriceWhy breakdown={price} dm={isDm} />
      <FinanceReadinessNotice />
      <ErrorLine>{error}</ErrorLine>
      {notice && (
        <p role="status" className="small">
          {notice} <TextLink href="/party?section=funds">Open inventory &amp; ledger</TextLink>
        </p>
      )}
      {negotiator && negotiator.percent > 0 && (
        <p className="small hint">
          Charisma {Math.floor(negotiator.cha ?? 0)} takes {negotiator.percent}% off.
        </p>
      )}
    </Form>
  )
}
