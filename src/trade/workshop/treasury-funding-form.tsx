/*
 * Lets the DM set the balance of the purse behind an exchange. The purse is read live from the
 * ledger and its balance feeds the draft as the stored value, so a trade made while the form is
 * open shows up as a clash instead of being overwritten. Submitting sends the new amount together
 * with the balance that the draft was based on.
 */
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { TradeExchange } from '#model/records/trade/trade-exchange.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { ReasonField } from './economy-fields.tsx'

/** Sets what an exchange can pay with. Somebody who traded there meanwhile must not lose what they paid. */
export function TreasuryFundingForm({ exchange: { id, purseId } }: { exchange: TradeExchange }) {
  // The money lies in a purse that the exchange only names by id. If no such purse is found, the
  // balance counts as 0.
  const treasury = useLedgerValue(({ purses }) => findById(purses, purseId))
  const balance = treasury ? coinsToCopper(treasury.coins) : 0
  // The draft is kept under the exchange's id, so each exchange has its own. `stored` is computed
  // anew on each render: with 500 typed, a purchase that lifts the purse to 130 copper changes
  // `balance` but not the typed amount.
  const edit = useDraft({
    form: `exchange-treasury/${id}`,
    subject: 'exchange treasury',
    stored: { copper: balance, reason: 'DM treasury adjustment' },
  })
  const { copper, reason } = edit.draft
  return (
    <WorldActionForm
      label="Adjust exchange treasury"
      variant="secondary"
      edit={edit}
      clash={`Somebody traded meanwhile: the treasury is ${formatCopper(balance)} by now. Nothing was saved.`}
      submit={() => ({ kind: 'trade-funding', exchangeId: id, beforeCopper: edit.base.copper, copper, reason })}
    >
      <p className="small hint">
        Current treasury {formatCopper(balance)}. Player trades conserve money; this explicit DM adjustment is recorded
        in the ledger.
      </p>
      <div className="workshop-fields">
        <CoinAmountField label="Set treasury balance (cp)" {...edit.field('copper')} />
        <ReasonField label="Treasury adjustment reason" {...edit.field('reason')} />
      </div>
    </WorldActionForm>
  )
}
