/*
 * Edits the coin counts of one purse as a draft, with the worth of what is typed shown above.
 * Sending the form stores the draft, and it is settled once the ledger has taken it. The convert
 * buttons start from the draft as well: untouched counts are recorded as an exchange, changed ones
 * are stored as a new count in the converted form.
 */
import { useRef } from 'react'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { type Coin, type Coins, coinsToCopper, sameCoins } from '#model/base/money/coins.ts'
import { consolidateCoins } from '#model/base/money/exchange-coins.ts'
import { coinNote, formatCopper } from '#model/base/money/money-text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { CoinCountInput } from '#ui/money/money-input.tsx'
import { CoinDisc } from '#ui/money/coin-disc.tsx'
import { coinLabels } from './coin-labels.ts'

/**
 * In the order the fields appear: gold, silver and copper lead, and the two coins after them carry
 * a hint with their rate.
 */
const fields: readonly [coin: Coin, hint?: string][] = [
  ['gp'],
  ['sp'],
  ['cp'],
  ['pp', '10 gp each'],
  ['ep', '5 sp, half a gold'],
]

/** The coins of a purse, counted anew. */
export function CoinFields({ purse }: { purse: Purse }) {
  const stored = purse.coins
  // Several purses may be open, each with its own coins to save.
  const edit = useDraft<Coins>({ form: `coins/${purse.id}`, subject: `${purse.name} coin`, stored })
  const { draft: coins, base, isDirty } = edit
  const { setPurseCoins, makeChange } = useLedgerActions()
  // Of the stored ones: a line that comes while somebody types would move the field away.
  const note = coinNote(stored)
  // Points at the row of buttons, which the form scrolls into view on input.
  const buttons = useRef<HTMLDivElement>(null)

  // Takes the coins as an argument because convert calls it right after setDraft, when `coins` in
  // this render is still the old draft. If the ledger doesn't take them, the draft stays unsettled
  // and can be sent again.
  const save = async (next: Coins) => {
    if (await setPurseCoins(purse.id, base, next)) edit.settle(next)
  }
  // With untouched fields this merely swaps coins, so it goes to the ledger as making change. A
  // changed draft may also differ in worth, which an exchange can't express; it has to be saved as
  // a count.
  const convert = (target: 'sp' | 'gp' | 'pp') => {
    const converted = consolidateCoins(coins, target)
    if (isDirty) {
      edit.setDraft(converted)
      void save(converted)
    } else void makeChange(purse.id, stored, converted)
  }

  // A convert button appears just when it would alter the counts. Its click doesn't pass through
  // onSend, so it asks the browser to validate the fields before converting.
  return (
    <Form
      className="grid gap-3"
      // On a laptop, they lie below the sheet's edge.
      onInput={() => buttons.current?.scrollIntoView({ block: 'nearest' })}
      onSend={() => save(coins)}
    >
      <p className="small">
        Worth <strong>{formatCopper(coinsToCopper(coins))}</strong>
        {isDirty && ' · not set yet'}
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
            <CoinCountInput aria-label={coinLabels[coin]} className="input--count" coin={coin} {...edit.field(coin)} />
          </FormField>
        ))}
      </div>
      <DraftNotice of={edit} />
      <div ref={buttons} className="coin-buttons flex flex-wrap gap-2">
        <Button type="submit" disabled={!isDirty || edit.isClashing}>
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
    </Form>
  )
}
