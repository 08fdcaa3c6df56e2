import { useState } from 'react'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { type Coin, type Coins, coinsToCopper, sameCoins } from '#model/base/money/coins.ts'
import { consolidateCoins } from '#model/base/money/exchange-coins.ts'
import { coinNote, formatCopper } from '#model/base/money/money-text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import { Button } from '#ui/controls/button.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { CoinCountInput } from '#ui/money/money-input.tsx'
import { CoinDisc } from '#ui/money/coin-disc.tsx'
import { coinLabels } from './coin-labels.ts'

const fields: readonly [coin: Coin, hint?: string][] = [
  ['gp'],
  ['sp'],
  ['cp'],
  ['pp', '10 gp each'],
  ['ep', '5 sp, half a gold'],
]

/** Counts typed but not yet saved, and the coins that were there when the typing began. */
interface Draft {
  coins: Coins
  began: Coins
}

/** The coins of a purse, counted anew. */
export function CoinFields({ purse }: { purse: Purse }) {
  const stored = purse.coins
  const [draft, setDraft] = useState<Draft>()
  const { setPurseCoins, makeChange } = useLedgerActions()
  const current = draft && !sameCoins(draft.coins, stored) ? draft : undefined
  // Counts that are stored by now are no draft any more, not even after the next payment.
  if (draft && !current) setDraft(undefined)
  const coins = current?.coins ?? stored
  useDraftGuard(current !== undefined, 'coin')
  // Of the stored ones: a line that comes while somebody types would move the field away.
  const note = coinNote(stored)

  const type = (coin: Coin, count: number) =>
    setDraft({ coins: { ...coins, [coin]: count }, began: current?.began ?? stored })
  // A payment that came in meanwhile is no part of what the user counted: the save is refused, and nothing is lost.
  const save = async (next: Coins) => {
    if (await setPurseCoins(purse.id, current?.began ?? stored, next)) setDraft(undefined)
  }
  const convert = (target: 'sp' | 'gp' | 'pp') => {
    const converted = consolidateCoins(coins, target)
    if (current) {
      setDraft({ coins: converted, began: current.began })
      void save(converted)
    } else void makeChange(purse.id, stored, converted)
  }

  return (
    <form
      className="grid gap-3"
      onSubmit={(event) => {
        event.preventDefault()
        void save(coins)
      }}
    >
      <p className="small">
        Worth <strong>{formatCopper(coinsToCopper(coins))}</strong>
        {note && <span className="hint block">{note}</span>}
      </p>
      <div className="coin-fields">
        {fields.map(([coin, hint]) => (
          <FormField
            key={coin}
            hint={hint}
            label={
              <span className="flex items-center gap-1.5">
                <CoinDisc coin={coin} /> {coinLabels[coin]}
              </span>
            }
          >
            <CoinCountInput
              aria-label={coinLabels[coin]}
              className="input--count"
              coin={coin}
              value={coins[coin]}
              onChange={(count) => type(coin, count)}
            />
          </FormField>
        ))}
      </div>
      <div className="flex flex-wrap gap-2">
        <Button type="submit" disabled={!current}>
          Set coins
        </Button>
        {(['sp', 'gp', 'pp'] as const)
          .filter((target) => !sameCoins(consolidateCoins(coins, target), coins))
          .map((target) => (
            <Button
              key={target}
              variant="secondary"
              onClick={({ currentTarget }) => currentTarget.form?.reportValidity() && convert(target)}
            >
              Convert to {coinLabels[target].toLowerCase()}
            </Button>
          ))}
      </div>
    </form>
  )
}
